/*
 * Asks for a shop and a quantity in a form sheet, sends the units and confirms with a toast.
 * openTransferSheet passes its TransferStart to the sheet and waits. The state's two fields belong
 * to one form_, through which send checks the quantity and saves. On success the sheet closes with
 * the StockTransfer as its result, and openTransferSheet words the toast from that.
 */
#include "app/shop/stock/transfer_sheet.h"

#include "app/kit/choice_field.h"
#include "app/kit/form_sheet.h"
#include "app/kit/screen.h"
#include "app/shop/services/stock_edits.h"

namespace {

struct TransferSheet {
    TransferStart transfer;
    class State;
};

class TransferSheet::State : public ViewState<TransferSheet> {
    const TransferStart& transfer() const { return view().transfer; }

    View build(Context&) override {
        ChoiceField<int> shops{.choice = chosen_};
        // The option's value is the index into destinations, which send uses to look the shop up
        // again, so the list must keep its order while the sheet is open.
        for (int i = 0; i < int(transfer().destinations.size()); ++i)
            shops.options.push_back({i, transfer().destinations[i].boutique});
        return FormSheet{
            .title = "Envoyer à une boutique",
            .subtitle = formatProductLabel(transfer().product) + " : " + formatCount(transfer().available) +
                        " en stock ici. Rien n’est vendu, les appareils changent de boutique.",
            .fields = {shops,
                       LabelledTextField{.label = "Combien",
                                         .control = quantity_,
                                         .help = transfer().product.suiviImei ? "Tolvi choisit lesquels partent." : "",
                                         .formatters = {keepDigits()},
                                         .takesFocus = true}},
            .form = &form_,
            .saveLabel = "Envoyer",
            .onSave = [this] { start(send()); }};
    }

    Task<void> send() {
        // A blank field counts as 0 and is refused like any quantity out of range. With 5
        // available, 1 to 5 pass while 0 and 6 don't; with none available nothing passes.
        const qint64 quantity = quantity_.number().value_or(0);
        const bool isPossible = quantity >= 1 && quantity <= transfer().available;
        const QString refusal = "Entre 1 et " + formatCount(transfer().available) + " : c’est ce qu’il y a en stock.";
        // An empty message means that the quantity is fine. The choice is dereferenced below only
        // once the form has accepted.
        if (!form_.accepts({{quantity_, isPossible ? "" : refusal}})) co_return;
        const StockTransfer wanted{.stockId = transfer().stockId,
                                   .produitId = transfer().product.id,
                                   .destination = transfer().destinations[*chosen_],
                                   .quantite = quantity,
                                   .begun = form_.begun()};
        const auto sent = co_await form_.save([this, wanted] { return transferStock(providers(), wanted); });
        // The user may have dismissed the sheet during the save, and then there is nothing left to
        // close. A save without a result leaves the sheet open.
        if (sent && isShown()) closeOverlay(context(), *sent);
    }

    // Declared before the two fields, since members are built in this order and both are
    // constructed with it.
    FormState form_{[this] { rebuild(); }};
    const FormChoice<int> chosen_{form_, "destination"};
    const FormNumber quantity_{form_, "quantite", 1};
};

}  // namespace

Task<void> openTransferSheet(Context from, TransferStart start) {
    // Taken before start is moved into the sheet; afterwards its product can't be relied on.
    const QString label = formatProductLabel(start.product);
    const auto sent = co_await showAdaptiveSheet<StockTransfer>(from, TransferSheet{std::move(start)});
    if (!sent) co_return;
    const QString shop = sent->destination.boutique;
    // A shop without a name is left out: 3 units of "X2" give "3 X2 envoyé(s) à Lyon." or just "3
    // X2 envoyé(s)."
    showToast(from,
              {formatCount(sent->quantite) + ' ' + label + " envoyé(s)" + (shop.isEmpty() ? "" : " à " + shop) + '.'});
}
