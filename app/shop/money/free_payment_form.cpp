#include "app/shop/money/free_payment_form.h"

#include "app/kit/adaptive_sheet.h"
#include "app/kit/buttons.h"
#include "app/kit/collapsible.h"
#include "app/kit/form_sheet.h"
#include "app/kit/input_filters.h"
#include "app/kit/payment_sheet.h"
#include "app/kit/screen_state.h"
#include "app/kit/text_fields.h"
#include "app/kit/theme.h"
#include "app/kit/toast.h"
#include "app/shop/parts/party_fields.h"
#include "app/shop/services/payments.h"

namespace {

struct FreePaymentForm {
    class State;
};

class FreePaymentForm::State : public ViewState<FreePaymentForm> {
    Task<void> save() {
        FreePayment payment = payment_;
        payment.amount = typedNumber(amount_.text()).value_or(0);
        payment.reference = reference_.text();
        payment.notes = notes_.text();
        payment.begun = form_.begun();
        if (client_) payment.clientId = client_->id;
        if (!form_.accepts({{"montant", payment.amount < 1 ? "Indiquez le montant." : ""}})) co_return;
        const auto recorded = co_await form_.save([this, payment] { return recordFreePayment(providers(), payment); });
        if (recorded && isShown()) closeOverlay(context(), true);
    }

    View build(Context&) override {
        return FormSheet{
            .title = "Nouveau paiement",
            .subtitle = "Un règlement libre. Ceux d’une vente ou d’une dette se saisissent depuis leur fiche.",
            .fields = {direction(), amount(), method(), client(), details()},
            .error = form_.error(),
            .isSaving = form_.isSaving(),
            .onSave = [this] { start(save()); }};
    }

    View direction() {
        const auto choice = [this](const QString& label, bool isIncoming) {
            return AppButton{
                .label = label, .isChosen = payment_.isIncoming == isIncoming, .onTap = [this, isIncoming] {
                    noteEntry(context());
                    payment_.isIncoming = isIncoming;
                    rebuild();
                }};
        };
        return buttonRow({choice("J’encaisse", true), choice("Je décaisse", false)});
    }

    View amount() {
        return AmountInputField{.label = "Montant (FCFA)",
                                .control = amount_,
                                .hint = "25000",
                                .error = form_.errorOf("montant"),
                                .takesFocus = true,
                                .onChanged = [this](const QString&) { form_.forget("montant"); }};
    }

    View method() {
        return PaymentMethodPicker{.label = "Mode",
                                   .method = payment_.method,
                                   .error = form_.errorOf("mode"),
                                   .onChanged = [this](ModePaiement method) {
                                       payment_.method = method;
                                       form_.forget("mode");
                                       rebuild();
                                   }};
    }

    View client() {
        const auto choose = [this](std::optional<ClientModel> client) {
            client_ = std::move(client);
            form_.forget("client_id");
            rebuild();
        };
        return ClientPickerField{.client = client_,
                                 .placeholder = "Aucun client",
                                 .error = form_.errorOf("client_id"),
                                 .onChanged = choose,
                                 .onRemoved = [choose] { choose({}); }};
    }

    View details() {
        const View reference = LabelledTextField{.label = "Référence",
                                                 .control = reference_,
                                                 .hint = "Numéro de transaction Wave, OM...",
                                                 .error = form_.errorOf("reference"),
                                                 .formatters = {atMost(80)},
                                                 .onChanged = [this](const QString&) { form_.forget("reference"); }};
        const View notes = LabelledTextField{.label = "Notes",
                                             .control = notes_,
                                             .error = form_.errorOf("notes"),
                                             .formatters = {atMost(500)},
                                             .lines = 2,
                                             .onChanged = [this](const QString&) { form_.forget("notes"); }};
        return DetailsSection{.closedLabel = "Plus de détails",
                              .openLabel = "Moins de détails",
                              .isOpen = !form_.errorOf("reference").isEmpty() || !form_.errorOf("notes").isEmpty(),
                              .child = Column{.gap = gap24, .across = Across::Stretch, .children = {reference, notes}}};
    }

    FreePayment payment_;
    std::optional<ClientModel> client_;
    TextControl amount_, reference_, notes_;
    FormState form_{[this] { rebuild(); },
                    {{"montant", amount_}, "mode", "client_id", {"reference", reference_}, {"notes", notes_}}};
};

}  // namespace

Task<void> openFreePaymentForm(Context from) {
    if (co_await showAdaptiveSheet<bool>(from, FreePaymentForm{})) showToast(from, {"Paiement enregistré."});
}
