#include "app/shop/money/free_payment_form.h"

#include "app/kit/choice_field.h"
#include "app/kit/collapsible.h"
#include "app/kit/form_sheet.h"
#include "app/kit/payment_sheet.h"
#include "app/kit/screen.h"
#include "app/shop/parts/party_fields.h"
#include "app/shop/services/payments.h"

namespace {

struct FreePaymentForm {
    bool isPage = false;
    class State;
};

class FreePaymentForm::State : public ViewState<FreePaymentForm> {
    void opened() override {
        form_.prepareBy([this] { return prepareFreePayment(providers(), {.isIncoming = *isIncoming_}); });
    }

    Task<void> save() {
        const qint64 amount = amount_.number().value_or(0);
        if (!form_.accepts({{amount_, amount < 1 ? "Indiquez le montant." : ""}})) co_return;
        const FreePayment payment{.isIncoming = *isIncoming_,
                                  .amount = amount,
                                  .method = *method_,
                                  .clientId = *client_ ? std::optional{client_->id} : std::nullopt,
                                  .reference = reference_.text(),
                                  .notes = notes_.text(),
                                  .begun = form_.begun()};
        const auto recorded = co_await form_.save([this, payment] { return recordFreePayment(providers(), payment); });
        if (!recorded || !isShown()) co_return;
        if (view().isPage)
            popPage(context(), true);
        else
            closeOverlay(context(), true);
    }

    View build(Context&) override {
        const char* title = "Nouveau paiement";
        const char* subtitle = "Un règlement libre. Ceux d’une vente ou d’une dette se saisissent depuis leur fiche.";
        const std::function<void()> save = [this] { start(this->save()); };
        if (view().isPage)
            return FormPage{.title = title, .subtitle = subtitle, .fields = fields(), .form = form_, .onSave = save};
        return FormSheet{.title = title, .subtitle = subtitle, .fields = fields(), .form = &form_, .onSave = save};
    }

    std::vector<View> fields() {
        return {
            EitherField{"J’encaisse", "Je décaisse", isIncoming_},
            AmountInputField{.label = inCurrency("Montant"), .control = amount_, .hint = "25000", .takesFocus = true},
            PaymentMethodPicker{.label = "Mode", .method = method_},
            ClientPickerField{.client = client_, .placeholder = "Aucun client", .isOptional = true}, details()};
    }

    View details() {
        const View reference = LabelledTextField{.label = "Référence",
                                                 .control = reference_,
                                                 .hint = "Numéro de transaction Wave, OM…",
                                                 .formatters = {atMost(80)}};
        const View notes =
            LabelledTextField{.label = "Notes", .control = notes_, .formatters = {atMost(500)}, .lines = 2};
        return DetailsSection{.closedLabel = "Plus de détails",
                              .openLabel = "Moins de détails",
                              .isOpen = !reference_.error().isEmpty() || !notes_.error().isEmpty(),
                              .child = Column{.gap = gap24, .children = {reference, notes}}};
    }

    FormState form_{[this] { rebuild(); }};
    const FormChoice<bool> isIncoming_{form_, "sens", true};
    const FormNumber amount_{form_, "montant"};
    const FormChoice<ModePaiement> method_{form_, "mode"};
    const FormChoice<std::optional<ClientModel>> client_{form_, "client_id"};
    const FormText reference_{form_, "reference"}, notes_{form_, "notes"};
};

}  // namespace

Task<void> openFreePaymentForm(Context from) {
    const FreePaymentForm form{.isPage = !isWideLayout(from)};
    Task<std::optional<bool>> answer = form.isPage ? pushPage<bool>(from, form) : showAdaptiveSheet<bool>(from, form);
    if (co_await std::move(answer)) showToast(from, {"Paiement enregistré."});
}
