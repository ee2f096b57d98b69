/*
 * Drives a small purchase form in a test window: text is typed, the save waits on a promise that
 * the test settles itself, and messages and focus are then read off the screen. The fields are
 * bound to one FormState by name, and a refusal from the service finds its field by that same
 * name. What can't be shown at a field in sight is told for the form as a whole. The last test
 * does without a window and looks at how long a field and its form live.
 */
#include "app/kit/form.h"

#include "app/kit/buttons.h"
#include "app/kit/collapsible.h"
#include "app/kit/form_sheet.h"
#include "app/kit/text_fields.h"
#include "engine/views/layout.h"
#include "tests/app/kit/kit_app.h"

namespace {

// Notes a purchase; its supplier is asked for only with a price, its reference where the details are open.
struct PurchaseForm {
    class State;
};

// Shared by the tests that save, so they set it anew before the window is built; a promise settled
// by an earlier test would answer at once.
Promise<Nothing> saved;

class PurchaseForm::State final : public ViewState<PurchaseForm> {
    View build(Context&) override {
        // Read while building, so the price field asks for a rebuild whenever it changes;
        // otherwise the supplier wouldn't come and go with it.
        const bool hasPrice = price_.number() > 0;
        return FormSheet{
            .title = "Achat",
            .fields = {LabelledTextField{.label = "Modèle", .control = model_},
                       AmountInputField{
                           .label = "Prix", .control = price_, .onChanged = [this](const QString&) { rebuild(); }},
                       hasPrice ? View{LabelledTextField{.label = "Fournisseur", .control = supplier_}} : View{},
                       DetailsSection{.closedLabel = "Détails",
                                      .openLabel = "Détails",
                                      .isOpen = !reference_.error().isEmpty(),
                                      .child = LabelledTextField{.label = "Référence", .control = reference_}}},
            .form = &form_,
            .onSave = [this] { start(save()); }};
    }

    Task<void> save() {
        co_await form_.save([]() -> Task<void> { co_await saved; });
    }

    // Must stay above the fields, which take it in their constructors; being destroyed in reverse
    // order, they go before it.
    FormState form_{[this] { rebuild(); }};
    // Bound in another order than the one on screen, where the model comes first, so that the
    // focus test can tell the two apart.
    const FormText reference_{form_, "reference"}, supplier_{form_, "fournisseur"}, model_{form_, "modele"};
    const FormNumber price_{form_, "prix"};
};

std::exception_ptr refusal(std::vector<std::pair<QString, QStringList>> errors) {
    ApiException refusal{"Données invalides", 422};
    refusal.errors = std::move(errors);
    return std::make_exception_ptr(refusal);
}

}  // namespace

TEST(Form, TellsEveryRefusalWhereItCanBeSeen) {
    saved = {};
    TestApp app{inWindow(PurchaseForm{})};
    app.type("Prix", "5000");
    app.type("Fournisseur", "Awa");
    // Takes the supplier field away again after it was filled in, so that its refusal has no field
    // to stand under.
    app.type("Prix", "0");
    app.tap("Enregistrer");
    // "articles.0.quantite" is the name of no field, so it is told as it came; the hidden
    // supplier's refusal gets its label in front.
    saved.reject(refusal({{"fournisseur", {"Il est inconnu."}},
                          {"articles.0.quantite", {"La quantité manque."}},
                          {"modele", {"Il manque."}},
                          {"reference", {"Elle est prise."}}}));
    EXPECT_TRUE(app.shows("La quantité manque.\nFournisseur : Il est inconnu.")) << "neither is in sight";
    EXPECT_TRUE(app.shows("Il manque."));
    EXPECT_TRUE(app.shows("Elle est prise.")) << "the details have opened";
    EXPECT_TRUE(app.focusIsOn("Modèle")) << "the topmost, in whatever order they are bound";
    // Without a label the text goes to the focused field, and only that field's refusal is
    // withdrawn.
    app.type("K");
    EXPECT_TRUE(app.hides("Il manque."));
    EXPECT_TRUE(app.shows("Elle est prise."));
}

TEST(Form, TakesNoNumberForNoneThatCantBeRead) {
    saved = {};
    TestApp app{inWindow(PurchaseForm{})};
    app.type("Prix", "359900070000005");  // a phone's
    app.tap("Enregistrer");
    EXPECT_TRUE(app.shows("Ce nombre est trop grand."));
    EXPECT_TRUE(app.focusIsOn("Prix"));
    app.type("999999999999");  // it takes its place
    app.tap("Enregistrer");
    EXPECT_TRUE(app.shows("Enregistrement…")) << "it is being saved";
    saved.resolve({});
}

TEST(Form, IsNotToldOfAFieldThatOutlivesIt) {
    int changes = 0;
    auto form = std::make_unique<FormState>([&changes] { ++changes; });
    const FormText name{*form, "nom"};
    name.refuse("Il manque.");
    form.reset();
    // The form is gone by now, so the one change counted is that of the refusal.
    name.setText("Awa");
    EXPECT_EQ(changes, 1);
}
