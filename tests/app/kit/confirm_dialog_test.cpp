#include "app/kit/confirm_dialog.h"

#include "app/core/preferences.h"
#include "engine/views/layout.h"
#include "tests/app/kit/kit_app.h"

namespace {

// What a question is answered by.
std::optional<bool> answerTo(const Question& question, StyleInterface style, const std::function<void(TestApp&)>& act) {
    Context at;
    std::optional<bool> answer;
    Providers providers;
    providers.setData(interfaceStyleProvider, style);
    TestApp app{inWindow(Measured{[&](Context& context, QSizeF) { return at = context, Text{"Écran"}; }}), providers};
    start([](Context at, Question question, std::optional<bool>& answer) -> Task<void> {
        answer = co_await showConfirmDialog(at, question);
    }(at, question, answer));
    EXPECT_TRUE(app.shows(question.title));
    act(app);
    EXPECT_TRUE(app.waitUntil([&] { return answer.has_value(); }));
    return answer;
}

}  // namespace

TEST(ConfirmDialog, TakesOnlyAConfirmationForAYes) {
    const Question plain{"Envoyer ?", "Le client reçoit un message.", "Envoyer"};
    Question grave = plain;
    grave.isDestructive = true;
    const auto press = [](const char* keys) { return [keys](TestApp& app) { app.press(keys); }; };
    const auto tap = [](const char* label) { return [label](TestApp& app) { app.tap(label); }; };
    for (const StyleInterface style : {StyleInterface::tolvi, StyleInterface::ios}) {
        EXPECT_EQ(answerTo(plain, style, tap("Envoyer")), true);
        EXPECT_EQ(answerTo(plain, style, tap("Annuler")), false);
        EXPECT_EQ(answerTo(plain, style, press("Escape")), false);
        EXPECT_EQ(answerTo(plain, style, press("Return")), true);
        EXPECT_EQ(answerTo(grave, style, press("Return, Escape")), false) << "too grave for a stray Enter";
    }
}
