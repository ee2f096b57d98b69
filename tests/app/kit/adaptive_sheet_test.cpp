/*
 * Opens a form in an adaptive sheet and follows it from the first key to the answer. NameScreen
 * awaits showAdaptiveSheet, while NameDialog checks its fields, saves through its FormState and
 * closes the overlay with the name, which resumes the screen. The save hangs on the shared promise
 * `saved`, so each test decides when and how it ends. Around this, the tests check focus,
 * messages, theme, window form and the question that guards typed text.
 */
#include "app/kit/adaptive_sheet.h"

#include <QTest>

#include "app/kit/buttons.h"
#include "app/kit/form_sheet.h"
#include "app/kit/screen_state.h"
#include "app/kit/text_fields.h"
#include "engine/views/layout.h"
#include "tests/app/kit/kit_app.h"

namespace {

// Asks for a name in a dialog and shows what came back.
struct NameDialog {
    class State;
};
struct NameScreen {
    class State;
};

// Counts the saves that really began, so that a second Return during a save would show up as 2.
int saveCount = 0;
// What a running save waits for: resolve lets it succeed, reject makes it fail. It serves one
// save, so a test that saves twice puts in a fresh one before the second.
Promise<Nothing> saved;

class NameDialog::State : public ViewState<NameDialog> {
    Task<void> save() {
        // An empty message means that the field is fine. With a message, accepts returns false and
        // nothing is saved.
        if (!form_.accepts({{name_, name_.text().isEmpty() ? "Donnez un nom." : ""}})) co_return;
        // The result is false when the service refuses. The sheet then stays open with the text in
        // it, and FormState shows the reason.
        const bool isSaved = co_await form_.save([]() -> Task<void> {
            ++saveCount;
            co_await saved;
        });
        // The sheet may have gone while the save was awaited, and then there is nothing left to
        // close. The name given here is what showAdaptiveSheet returns to NameScreen.
        if (isSaved && isShown()) closeOverlay(context(), name_.text());
    }
    View build(Context&) override {
        return FormSheet{.title = "Nouveau client",
                         .fields = {LabelledTextField{.label = "Nom", .control = name_},
                                    LabelledTextField{.label = "Ville", .control = town_}},
                         .form = &form_,
                         .onSave = [this] { start(save()); }};
    }
    // Must stand before the fields, which are built from it: members are made in the order of
    // their declaration.
    FormState form_{[this] { rebuild(); }};
    // The keys "nom" and "ville" tie a field to the errors of the service, which come under the
    // same names.
    const FormText name_{form_, "nom"}, town_{form_, "ville"};
};

class NameScreen::State : public ViewState<NameScreen> {
    Task<void> ask() {
        const auto name = co_await showAdaptiveSheet<QString>(context(), NameDialog{});
        // There is no value when the sheet was closed without saving, so "rien" tells a dismissal
        // from a name.
        answer_ = name.value_or("rien");
        rebuild();
    }
    View build(Context&) override {
        return Column{
            .children = {AppButton{.label = "Ajouter", .onTap = [this] { start(ask()); }}, Text{"Reçu : " + answer_}}};
    }
    QString answer_;
};

class AdaptiveSheetTest : public testing::Test {
protected:
    // Both are shared by the whole program, so a count or a settled promise of one test would
    // otherwise reach the next.
    AdaptiveSheetTest() { saveCount = 0, saved = {}; }
};

}  // namespace

TEST_F(AdaptiveSheetTest, IsFilledInAndSavedByKeyboardAlone) {
    TestApp app{inWindow(NameScreen{})};
    app.press("Tab, Return");
    // The name is still empty, so this Return has to show the message instead of saving.
    app.press("Return");
    EXPECT_TRUE(app.shows("Donnez un nom."));
    app.type("Awa");
    app.press("Return");
    // Return leads from the first field to the next, and saves from the last one.
    EXPECT_TRUE(app.focusIsOn("Ville"));
    app.press("Return");
    EXPECT_TRUE(app.shows("Enregistrement…"));
    // A second Return while the save hangs must not start another. The count of 1 further down
    // proves it.
    app.press("Return");
    EXPECT_FALSE(app.isEnabled("Enregistrement…"));
    app.type("!");
    EXPECT_EQ(app.valueOf("Ville"), "") << "it would be lost";
    app.press("Escape");
    EXPECT_TRUE(app.hides("Abandonner la saisie ?")) << "it is being saved";
    EXPECT_TRUE(app.shows("Nouveau client"));
    saved.resolve({});
    EXPECT_TRUE(app.shows("Reçu : Awa"));
    EXPECT_EQ(saveCount, 1);
    app.press("Return");  // the focus is back on the button
    EXPECT_TRUE(app.shows("Nouveau client"));
}

TEST_F(AdaptiveSheetTest, SaysWhyASaveWasRefused) {
    TestApp app{inWindow(NameScreen{})};
    app.tap("Ajouter");
    app.type("Awa");
    app.tap("Enregistrer");
    ApiException refusal{"Données invalides", 422};
    // Errors that name a field are shown at that field, and then the general message "Données
    // invalides" is left out.
    refusal.errors = {{"nom", {"Ce nom est déjà pris."}}};
    saved.reject(std::make_exception_ptr(refusal));
    EXPECT_TRUE(app.shows("Ce nom est déjà pris."));
    EXPECT_TRUE(app.hides("Données invalides"));

    // The old promise is already rejected and would fail the next save at once. The new one must
    // be in place before the tap, as the save awaits whatever stands here at that moment.
    saved = {};
    app.tap("Enregistrer");
    // This refusal names no field, so its own message is shown and the older one at the field has
    // to go.
    saved.reject(std::make_exception_ptr(ApiException{"Le serveur ne répond pas."}));
    EXPECT_TRUE(app.shows("Le serveur ne répond pas."));
    EXPECT_TRUE(app.hides("Ce nom est déjà pris."));
    EXPECT_EQ(app.valueOf("Nom"), "Awa");

    app.type("Nom", "");
    app.tap("Enregistrer");
    EXPECT_TRUE(app.shows("Donnez un nom."));
    EXPECT_TRUE(app.hides("Le serveur ne répond pas.")) << "that was before";
}

TEST_F(AdaptiveSheetTest, ChangesWithTheThemeWhileItIsOpen) {
    // Both screens have the same shape and differ only in the theme, so showing the second updates
    // the first and the open sheet lives on.
    const auto screen = [](bool isDark) { return withTheme(chooseTheme(isDark, true), OverlayHost{NameScreen{}}); };
    TestApp app{screen(false)};
    app.tap("Ajouter");
    const auto isOf = [&app](const Theme& theme) {
        // The point lies on the bare ground of the sheet. Waiting, instead of looking once, leaves
        // time for a change that takes several frames.
        return app.waitUntil([&] { return app.picture().pixelColor(455, 400) == theme.background; });
    };
    EXPECT_TRUE(isOf(chooseTheme(false, true)));
    app.show(screen(true));
    EXPECT_TRUE(isOf(chooseTheme(true, true)));
}

TEST_F(AdaptiveSheetTest, TakesTheFormThatFitsTheWindow) {
    TestApp app{inWindow(NameScreen{})};
    // Looks five pixels in from the lower left corner. A dialog in the middle leaves that corner
    // to what is behind it, while a sheet along the edge paints it with the theme's background.
    const auto isUpToTheEdge = [&app] {
        const QColor edge = app.picture().pixelColor(5, app.stage().height() - 5);
        return edge == chooseTheme(false, true).background;
    };
    app.tap("Ajouter");
    app.type("Awa");
    EXPECT_FALSE(isUpToTheEdge());
    // The same screen in its narrow form, while the sheet is open. Text, focus and caret must
    // outlive the change, which is why typing goes on without a tap.
    app.show(inWindow(NameScreen{}, false));
    EXPECT_TRUE(app.waitUntil(isUpToTheEdge));
    EXPECT_EQ(app.valueOf("Nom"), "Awa");
    app.type(" Diop");
    EXPECT_EQ(app.valueOf("Nom"), "Awa Diop");
}

TEST_F(AdaptiveSheetTest, LosesNoTypedTextWithoutAQuestion) {
    const QString question = "Abandonner la saisie ?";
    TestApp app{inWindow(NameScreen{})};
    app.tap("Ajouter");
    EXPECT_TRUE(app.shows("Nouveau client"));
    // Moving the focus to and fro is no input, so Escape closes without asking.
    app.press("Tab, Shift+Tab, Escape");
    EXPECT_TRUE(app.hides("Nouveau client")) << "nothing was typed";

    app.tap("Ajouter");
    app.type("Awa");
    app.press("Escape");
    EXPECT_TRUE(app.shows(question));
    // The second Escape answers the question alone: the sheet and its text stay.
    app.press("Escape");
    EXPECT_TRUE(app.hides(question));
    EXPECT_EQ(app.valueOf("Nom"), "Awa");
    app.type(" Diop");
    EXPECT_EQ(app.valueOf("Nom"), "Awa Diop") << "the caret is where it was";

    // The close button asks just as Escape does, because text is still there.
    app.tap("Fermer");
    app.tap("Abandonner");
    EXPECT_TRUE(app.shows("Reçu : rien"));
    EXPECT_TRUE(app.hides("Nouveau client"));
}

// In a narrow window a click beside the sheet is easily made by mistake. With text typed it does
// nothing, not even ask, whereas Escape asks. With an empty form the same click closes the sheet.
TEST_F(AdaptiveSheetTest, OfANarrowWindowHoldsOnToWhatWasTyped) {
    TestApp app{inWindow(NameScreen{}, false), {}, {400, 800}};
    // 100 pixels from the top of a window 800 high, which is above the sheet at the bottom. The
    // click goes to the window itself, so that it hits whatever lies there.
    const auto tapOutside = [&app] { QTest::mouseClick(app.stage().windowHandle(), Qt::LeftButton, {}, {200, 100}); };
    app.tap("Ajouter");
    EXPECT_TRUE(app.shows("Nouveau client"));
    app.type("Awa");
    tapOutside();
    EXPECT_EQ(app.valueOf("Nom"), "Awa");
    EXPECT_TRUE(app.hides("Abandonner la saisie ?"));
    app.press("Escape");
    app.tap("Abandonner");
    EXPECT_TRUE(app.hides("Nouveau client"));
    app.tap("Ajouter");
    EXPECT_TRUE(app.shows("Nouveau client"));
    tapOutside();
    EXPECT_TRUE(app.hides("Nouveau client"));
}
