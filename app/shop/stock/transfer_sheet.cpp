#include "app/shop/stock/transfer_sheet.h"

#include "app/kit/adaptive_sheet.h"
#include "app/kit/chips.h"
#include "app/kit/form_sheet.h"
#include "app/kit/input_filters.h"
#include "app/kit/screen_state.h"
#include "app/kit/text_fields.h"
#include "app/kit/text_format.h"
#include "app/kit/toast.h"
#include "app/shop/services/stock_edits.h"
#include "engine/views/layout.h"

namespace {

struct TransferSheet {
    TransferStart transfer;
    class State;
};

class TransferSheet::State : public ViewState<TransferSheet> {
    const TransferStart& transfer() const { return view().transfer; }

    View build(Context&) override {
        ChipRow shops;
        for (int i = 0; i < int(transfer().destinations.size()); ++i)
            shops.chips.push_back(ChoicePill{
                .label = transfer().destinations[i].boutique, .isSelected = i == chosen_, .onTap = [this, i] {
                    chosen_ = i;
                    rebuild();
                }});
        return FormSheet{
            .title = "Envoyer à une boutique",
            .subtitle = formatProductLabel(transfer().product) + " : " + formatCount(transfer().available) +
                        " en stock ici. Rien n’est vendu, les appareils changent de boutique.",
            .fields = {shops, LabelledTextField{.label = "Combien",
                                                .control = quantity_,
                                                .error = form_.errorOf("quantite"),
                                                .formatters = {keepDigits()},
                                                .takesFocus = true,
                                                .onChanged = [this](const QString&) { form_.forget("quantite"); }}},
            .error = form_.error(),
            .saveLabel = "Envoyer",
            .isSaving = form_.isSaving(),
            .onSave = [this] { start(send()); }};
    }

    Task<void> send() {
        const qint64 quantity = typedNumber(quantity_.text()).value_or(0);
        const bool isPossible = quantity >= 1 && quantity <= transfer().available;
        const QString refusal = "Entre 1 et " + formatCount(transfer().available) + " : c’est ce qu’il y a en stock.";
        if (!form_.accepts({{"quantite", isPossible ? "" : refusal}})) co_return;
        const StockTransfer wanted{.stockId = transfer().stockId,
                                   .produitId = transfer().product.id,
                                   .destination = transfer().destinations[chosen_],
                                   .quantite = quantity,
                                   .begun = form_.begun()};
        const bool isSent = co_await form_.save([this, wanted] { return transferStock(providers(), wanted); });
        if (isSent && isShown()) closeOverlay(context(), wanted);
    }

    int chosen_ = 0;
    TextControl quantity_{"1"};
    OldFormState form_{[this] { rebuild(); }, {{"quantite", quantity_}}};
};

}  // namespace

Task<void> openTransferSheet(Context from, TransferStart start) {
    const QString label = formatProductLabel(start.product);
    const auto sent = co_await showAdaptiveSheet<StockTransfer>(from, TransferSheet{std::move(start)});
    if (sent)
        showToast(from, {.title = formatCount(sent->quantite) + ' ' + label + " envoyé(s) à " +
                                  sent->destination.boutique + '.'});
}
