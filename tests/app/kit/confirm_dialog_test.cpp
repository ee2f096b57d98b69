/*
 * Puts one question at a time on a screen of its own, in two looks, and checks which taps and keys
 * count as a yes. answerTo opens the dialog in a coroutine, lets the test act on it and waits for
 * the answer. An ordinary question may be confirmed by Return, a destructive one asks for a
 * deliberate step.
 */
#include "app/kit/confirm_dialog.h"

#include "engine/views/layout.h"
#include "tests/app/kit/kit_app.h"

namespace {

// The answer that a question gets by `act`.
std::optional<bool> answerTo(const Question& question, Look look, const std::function<void(TestApp&)>& act) {
    Context at;
    // Empty until the dialog has answered, so a no can be told from no answer yet.
    std::optional<bool> answer;
    // The dialog needs a context from inside the overlay host, and there is one only while a view
    // is built, so it is picked up here.
    const View screen = Measured{[&](Context& context, QSizeF) { return at = context, Text{"Écran"}; }};
    TestApp app{withTheme(chooseTheme(false, false, {}, look), OverlayHost{screen})};
    // The lambda captures nothing and gets what it needs as parameters: those live on in the
    // coroutine, while captures would die with the lambda at the end of this statement. `answer`
    // goes by reference, which holds because the function waits for it before it returns.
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
    for (const Look look : {Look::Tolvi, Look::Ios}) {
        EXPECT_EQ(answerTo(plain, look, tap("Envoyer")), true);
        EXPECT_EQ(answerTo(plain, look, tap("Annuler")), false);
        EXPECT_EQ(answerTo(plain, look, press("Escape")), false);
        EXPECT_EQ(answerTo(plain, look, press("Return")), true);
        // If Return confirmed here, the answer would be true before Escape came.
        EXPECT_EQ(answerTo(grave, look, press("Return, Escape")), false) << "too grave for a stray Enter";
        // Left brings the focus to the confirming button, and from there Return is meant and
        // counts as a yes.
        EXPECT_EQ(answerTo(grave, look, press("Left, Return")), true) << "the last button";
    }
}
