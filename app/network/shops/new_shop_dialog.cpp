/*
 * Asks for the name and address of a new shop, creates it and tries to move the user into it.
 * save() checks the form and runs openShop(), which creates the shop first and then calls
 * moveTo(). The outcome closes the sheet and comes back to openNewShopDialog(), which words its
 * toast by it and opens the dashboard only if the user was moved.
 */
#include "app/core/openers.h"

#include "app/core/destinations.h"
#include "app/kit/form_sheet.h"
#include "app/kit/screen.h"
#include "app/network/services/shops.h"

namespace {

// Turns a failed switch into false. The shop exists by then, so an error passed on to the form
// would look as if creating it had failed.
Task<bool> enter(Providers providers, qint64 shop) {
    try {
        co_await switchSpace(providers, shop);
    } catch (...) {
        co_return false;
    }
    co_return true;
}

// A page may hold something typed, which belongs to the present shop. The user then stays there.
Task<bool> moveTo(Providers providers, qint64 shop) {
    const bool mayLeave = !holdsEntry(providers.read(openPagesProvider));
    // With something typed on an open page, && stops before enter() and the space stays as it is.
    // That case and a failed switch both go on to the refresh.
    if (mayLeave && co_await enter(providers, shop)) co_return true;
    co_await refreshSession(providers);
    co_return false;
}

struct OpenedShop {
    QString name;
    bool isEntered = false;
};

Task<OpenedShop> openShop(Providers providers, NewShop entry) {
    const BoutiqueModel shop = co_await createShop(providers, entry);
    const bool isEntered = co_await moveTo(providers, shop.id);
    co_return OpenedShop{shop.nom, isEntered};
}

struct NewShopForm {
    class State;
};

class NewShopForm::State final : public ViewState<NewShopForm> {
    View build(Context&) override {
        return FormSheet{
            .title = "Ajouter une boutique",
            .subtitle = "Elle a son propre stock.",
            .fields = {LabelledTextField{
                           .label = "Nom de la boutique", .control = name_, .hint = "Ma boutique Colobane"},
                       LabelledTextField{
                           .label = "Adresse (facultatif)", .control = address_, .hint = "Colobane, cantine 12"}},
            .form = &form_,
            .saveLabel = "Ouvrir",
            .onSave = [this] { start(save()); }};
    }

    Task<void> save() {
        const NewShop entry{name_.text(), address_.text(), form_.begun()};
        if (!form_.accepts({{name_, name_.trimmed().isEmpty() ? "Donnez un nom à la boutique." : ""}})) co_return;
        const auto opened = co_await form_.save([this, entry] { return openShop(providers(), entry); });
        // The sheet may have been closed during the creation, and then there is no overlay of its
        // own to close.
        if (opened && isShown()) closeOverlay(context(), *opened);
    }

    // Stands before the fields because they are built with it, and members are built in the order
    // of their declaration.
    FormState form_{[this] { rebuild(); }};
    const FormText name_{form_, "nom"}, address_{form_, "adresse"};
};

}  // namespace

Task<void> openNewShopDialog(Context from) {
    const auto opened = co_await showAdaptiveSheet<OpenedShop>(from, NewShopForm{});
    if (!opened) co_return;
    const char* whereNow = opened->isEntered ? "Vous y êtes. « Changer de compte » vous ramène à l’autre boutique."
                                             : "« Changer de compte » vous y mène.";
    showToast(from, {.title = opened->name + " est ouverte.", .description = whereNow});
    if (opened->isEntered) navigateTo(from, dashboardPath);
}
