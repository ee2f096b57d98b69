#include "app/kit/payment_sheet.h"

#include "app/core/offline_cache.h"
#include "app/kit/adaptive_sheet.h"
#include "app/kit/chips.h"
#include "app/kit/date_field.h"
#include "app/kit/form_sheet.h"
#include "app/kit/input_filters.h"
#include "app/kit/message_state.h"
#include "app/kit/screen_state.h"
#include "app/kit/text_fields.h"
#include "app/kit/text_format.h"
#include "app/kit/theme.h"
#include "engine/views/layout.h"
#include "engine/views/overlay.h"
#include "engine/views/tap.h"

namespace {

constexpr auto keyOfAll = "t", keyOfYes = "o", keyOfNo = "n";
constexpr auto offlineRest = "Le reste dû a pu changer : il est vérifié avant l’enregistrement.";

// On a choice that a key makes, where there is a keyboard.
View keyMark(const Context& context, const QString& key, bool isChosen) {
    const Theme& theme = themeOf(context);
    if (theme.isTouch) return {};
    const QColor ink = isChosen ? theme.onAccent : theme.mutedText;
    const TextStyle style{.size = 10, .weight = 600, .color = ink, .lineHeight = 1};
    return Box{.border = {faded(ink, 0.4)}, .radius = 4, .child = Placed{.child = Text{key.toUpper(), style}}};
}

struct PaymentSheet {
    QString title, subtitle;
    qint64 due = 0;
    QString missingAmount, saveLabel;
    bool asksDate = false;
    std::optional<bool> asksBudgetOfReceivable = {};
    std::function<Task<void>(SettlementRequest request)> save;
    class State;
};

class PaymentSheet::State : public ViewState<PaymentSheet> {
    void opened() override { request_.date = now().date(); }

    QString amountRefusal(std::optional<qint64> amount) const {
        if (amount.value_or(0) < 1) return view().missingAmount;
        return *amount > view().due ? "Le reste à payer est de " + formatMoney(view().due) + "." : "";
    }

    Task<void> save() {
        const std::optional<qint64> amount = typedNumber(amount_.text());
        const bool isUnanswered = view().asksBudgetOfReceivable && !request_.isInBudget;
        if (!form_.accepts({{"montant", amountRefusal(amount)},
                            {"dans_le_budget", isUnanswered ? "Répondez à cette question." : ""}}))
            co_return;
        request_.amount = *amount;
        request_.begun = form_.begun();
        const bool isSaved = co_await form_.save([save = view().save, request = request_] { return save(request); });
        if (isSaved && isShown()) closeOverlay(context(), true);
    }

    void payAll() {
        amount_.setText(groupDigitsWithDots(QString::number(view().due)));
        form_.forget("montant");
        rebuild();
    }

    // Letters mean nothing in an amount, so they answer the questions around it.
    bool takesKey(const QKeyEvent& key) {
        const QString letter = key.text().toLower();
        const bool isAnswer = view().asksBudgetOfReceivable && (letter == keyOfYes || letter == keyOfNo);
        if (form_.isSaving() || (letter != keyOfAll && !isAnswer)) return false;
        noteEntry(context());
        isAnswer ? answerBudget(letter == keyOfNo) : payAll();
        return true;
    }
    void answerBudget(bool isInBudget) {
        request_.isInBudget = isInBudget;
        form_.forget("dans_le_budget");
        rebuild();
    }

    View build(Context& context) override {
        const PaymentSheet& sheet = view();
        const View amount =
            AmountInputField{.label = "Montant",
                             .control = amount_,
                             .help = "Reste : " + formatMoney(sheet.due),
                             .error = form_.errorOf("montant"),
                             .onChanged = [this](const QString&) { form_.forget("montant"), rebuild(); }};
        const bool isAll = typedNumber(amount_.text()) == sheet.due;
        const View all = ChoicePill{.label = "Tout le reste",
                                    .isChecked = isAll,
                                    .leading = keyMark(context, keyOfAll, isAll),
                                    .onTap = [this] { payAll(); }};
        const View budget =
            !sheet.asksBudgetOfReceivable
                ? View{}
                : BudgetQuestion{*sheet.asksBudgetOfReceivable, request_.isInBudget, form_.errorOf("dans_le_budget"),
                                 [this](bool answer) { answerBudget(answer); }, true};
        const View method = PaymentMethodPicker{
            .method = request_.method, .error = form_.errorOf("mode"), .onChanged = [this](ModePaiement method) {
                request_.method = method;
                form_.forget("mode");
                rebuild();
            }};
        const View date = !sheet.asksDate ? View{}
                                          : PastDateField{"Date du versement", request_.date,
                                                          form_.errorOf("date_paiement"), [this](const QDate& date) {
                                                              request_.date = date;
                                                              form_.forget("date_paiement");
                                                              rebuild();
                                                          }};
        const OfflineState& line = context.watch(offlineStateProvider);
        const View age =
            line.isOffline ? View{InfoNote{.title = offlineBannerText(line), .text = offlineRest}} : View{};
        const FormSheet form{
            .title = sheet.title,
            .subtitle = sheet.subtitle,
            .fields = {age, Column{.gap = 8, .across = Across::Stretch, .children = {amount, Row{.children = {all}}}},
                       budget, method, date},
            .error = form_.error(),
            .saveLabel = sheet.saveLabel,
            .isSaving = form_.isSaving(),
            .onSave = [this] { start(save()); }};
        return KeyWatch{[this](const QKeyEvent& key) { return takesKey(key); }, form};
    }

    TextControl amount_;
    SettlementRequest request_;
    FormState form_{[this] { rebuild(); }, {{"montant", amount_}, "dans_le_budget", "mode", "date_paiement"}};
};

}  // namespace

View DebtSettlementDialog::build(Context&) const {
    const bool isNotedByHand = !debt.venteId && !debt.achatId;
    return PaymentSheet{.title = debt.isReceivable() ? "Encaisser" : "Régler",
                        .subtitle = (debt.tiers ? *debt.tiers + " · " : "") + "Reste " + formatMoney(debt.resteAPayer),
                        .due = debt.resteAPayer,
                        .missingAmount = "Indiquez le montant réglé.",
                        .saveLabel = "Enregistrer le règlement",
                        .asksDate = true,
                        .asksBudgetOfReceivable = isNotedByHand ? std::optional{debt.isReceivable()} : std::nullopt,
                        .save = save};
}

View CollectPaymentDialog::build(Context&) const {
    return PaymentSheet{.title = "Encaisser",
                        .subtitle = "Reste " + formatMoney(due) + " sur " + formatMoney(total),
                        .due = due,
                        .missingAmount = "Indiquez le montant encaissé.",
                        .saveLabel = "Enregistrer le paiement",
                        .save = save};
}

View PaymentMethodPicker::build(Context&) const {
    Wrap methods{.gap = 8, .rowGap = 8};
    for (const ModePaiement each : membersOf<ModePaiement>())
        methods.children.push_back(ChoicePill{.label = labelOf(each),
                                              .isSelected = each == method,
                                              .onTap = [onChanged = onChanged, each] { onChanged(each); }});
    return FieldWithError{.label = label, .field = methods, .error = error};
}

View BudgetQuestion::build(Context& context) const {
    const auto choice = [&](const char* forReceivable, const char* forDebt, bool value) -> View {
        return ChoicePill{.label = isReceivable ? forReceivable : forDebt,
                          .isSelected = answer == value,
                          .leading = hasKeys ? keyMark(context, value ? keyOfNo : keyOfYes, answer == value) : View{},
                          .onTap = [onChanged = onChanged, value] { onChanged(value); }};
    };
    const char* question = isReceivable ? "Cet argent était-il déjà compté dans votre budget ?"
                                        : "Cette somme était-elle déjà retirée de votre budget ?";
    const char* help = isReceivable ? "Oui : le budget ne bouge pas. Non : le montant s’y ajoute."
                                    : "Oui : le budget ne bouge pas. Non : le montant en sort.";
    return FieldWithError{.label = question,
                          .field = Wrap{.gap = 8,
                                        .rowGap = 8,
                                        .children = {choice("Oui, déjà compté", "Oui, déjà retiré", false),
                                                     choice("Non, l’ajouter", "Non, le retirer", true)}},
                          .help = help,
                          .error = error};
}
