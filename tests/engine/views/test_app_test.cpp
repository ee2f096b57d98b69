/*
 * Checks the test driver itself: its taps reach what lies open on the stage, and a step it can't
 * do throws after reporting why. One row holds a covered button, a disabled one, one with an
 * unusual space in its label and a long lazy list. Taps that work write their label into a list,
 * while complaint() catches the ones that fail and hands back their message.
 */
#include "tests/support/test_app.h"

#include <gmock/gmock.h>
#include <gtest/gtest-spi.h>

#include "engine/views/layout.h"
#include "engine/views/scroll.h"
#include "engine/views/tap.h"
#include "engine/views/text.h"

namespace {

// The message of a step that can't be done.
std::string complaint(const std::function<void()>& step) {
    // The reporter takes over this thread's failures as long as it lives, so the expected one
    // doesn't fail the test that provokes it.
    testing::TestPartResultArray results;
    testing::ScopedFakeTestPartResultReporter reporter{
        testing::ScopedFakeTestPartResultReporter::INTERCEPT_ONLY_CURRENT_THREAD, &results};
    EXPECT_THROW(step(), testing::AssertionException);
    return results.size() ? results.GetTestPartResult(0).message() : "";
}

View button(const QString& name, std::function<void()> onTap) {
    return Tap{.onTap = std::move(onTap), .child = Box{.padding = {8}, .child = Text{name}}};
}

}  // namespace

TEST(TestApp, TapsWhatAPersonCouldTap) {
    ManualClock clock;
    QStringList tapped;
    const auto note = [&](const QString& name) { return button(name, [&tapped, name] { tapped << name; }); };
    const View list =
        Scroll{.child = LazyColumn{.count = 300, .row = [&](int i) { return note(QString{"Ligne %1"}.arg(i)); }}};
    TestApp app{Row{.across = Across::Start,
                    .children = {Stack{{note("Vendre"), Pinned{0, 0, 0, 0, note("Voile")}}}, button("Acheter", nullptr),
                                 note("Payer 25\u202F000 F"), Expanded{list}}},
                {},
                {600, 300}};

    // A plain space finds the U+202F of the label, and “…” stands for the rest of it; a bare
    // “Payer”, below, finds nothing.
    app.tap("Payer 25 000 F");
    app.tap("Payer…");
    app.scrollTo("Ligne 250");
    app.tap("Ligne 250");
    EXPECT_EQ(tapped, (QStringList{"Payer 25\u202F000 F", "Payer 25\u202F000 F", "Ligne 250"}));
    app.patience = 0ms;
    EXPECT_THAT(complaint([&] { app.tap("Vendre"); }), testing::HasSubstr("“Vendre” is covered."));
    EXPECT_THAT(complaint([&] { app.tap("Acheter"); }), testing::HasSubstr("“Acheter” is disabled."));
    EXPECT_THAT(complaint([&] { app.tap("Payer"); }), testing::HasSubstr("“Payer” isn't there."));
    EXPECT_THAT(complaint([&] { app.tap("Payer"); }), testing::HasSubstr("\n  [Acheter] disabled\n"));
}
