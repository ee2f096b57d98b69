/*
 * Checks the choices kept in the key store: active shop, counter view, appearance and style.
 * Stored texts are read at the start, and what can't be understood falls back to a default. A new
 * choice holds in memory at once and is written when the key store allows. A locked store may
 * delay the start by two seconds, and its values still count if they come later.
 */
#include "app/core/preferences.h"
#include "tests/app/core/core_fixture.h"

using StoredChoicesTest = CoreTest;

TEST_F(StoredChoicesTest, ReadAsTheyWereLeft) {
    // The second row can't be understood: "abc" is no number and gives no shop, while "oui" gives
    // false and not an absent choice. Names must match to the letter, so "IOS" falls back to
    // tolvi.
    const struct {
        QString space, counterView, appearance, style;
        std::optional<qint64> readSpace;
        std::optional<bool> readCounterView;
        ModeTheme readAppearance;
        StyleInterface readStyle;
    } cases[]{
        {"12", "1", "sombre", "ios", 12, true, ModeTheme::sombre, StyleInterface::ios},
        {"abc", "oui", "dark", "IOS", std::nullopt, false, ModeTheme::clair, StyleInterface::tolvi},
    };
    for (const auto& stored : cases) {
        keyStore.texts = {{"tolvi_espace_actif", stored.space},
                          {"tolvi_vue_caisse", stored.counterView},
                          {"tolvi_apparence", stored.appearance},
                          {"tolvi_style", stored.style}};
        // New for each row, or values read in the row before would still hold.
        Providers run;
        resultOf(readStartupValues(run));
        EXPECT_EQ(run.read(activeSpaceIdProvider), stored.readSpace);
        EXPECT_EQ(run.read(counterViewChoiceProvider), stored.readCounterView);
        EXPECT_EQ(resultOf(run.load(themeModeProvider)), stored.readAppearance);
        EXPECT_EQ(resultOf(run.load(interfaceStyleProvider)), stored.readStyle);
    }
}

TEST_F(StoredChoicesTest, HoldAtOnceAndOutliveTheProgram) {
    // With the store locked, the values read below can only come from memory.
    keyStore.isLocked = true;
    setActiveSpace(providers, 7);
    setCounterViewChoice(providers, true);
    setThemeMode(providers, ModeTheme::sombre);
    setInterfaceStyle(providers, StyleInterface::ios);
    EXPECT_EQ(providers.read(activeSpaceIdProvider), 7);
    EXPECT_EQ(providers.read(counterViewChoiceProvider), true);
    EXPECT_EQ(*providers.read(themeModeProvider), ModeTheme::sombre);
    EXPECT_EQ(*providers.read(interfaceStyleProvider), StyleInterface::ios);
    keyStore.unlock();
    EXPECT_EQ(keyStore.texts, (std::map<QString, QString>{{"tolvi_apparence", "sombre"},
                                                          {"tolvi_espace_actif", "7"},
                                                          {"tolvi_style", "ios"},
                                                          {"tolvi_vue_caisse", "1"}}));
    // Choosing no shop removes the entry instead of storing an empty text.
    setActiveSpace(providers, std::nullopt);
    EXPECT_FALSE(keyStore.texts.contains("tolvi_espace_actif"));
}

TEST_F(StoredChoicesTest, HoldUpTheStartForTwoSecondsAtMost) {
    ManualClock clock;
    keyStore.texts["tolvi_espace_actif"] = "12";
    keyStore.isLocked = true;
    bool isOver = false;
    // The providers are passed as a parameter, which the coroutine keeps after the lambda is gone;
    // isOver lives in the test, which outlasts the waiting.
    start([](Providers providers, bool* isOver) -> Task<void> {
        co_await readStartupValues(providers);
        *isOver = true;
    }(providers, &isOver));
    // 1900 ms and 100 ms make up the two seconds exactly.
    clock.advance(1900ms);
    EXPECT_FALSE(isOver);
    clock.advance(100ms);
    EXPECT_TRUE(isOver);
    EXPECT_EQ(providers.read(activeSpaceIdProvider), std::nullopt);
    keyStore.unlock();
    // The start went on without a shop, but the read was not given up: the stored 12 arrives and
    // is taken.
    EXPECT_EQ(providers.read(activeSpaceIdProvider), 12);
}
