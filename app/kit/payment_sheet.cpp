/*
 * The form for entering a payment, shared by the settling of a debt and the payment of a sale.
 * Both dialogs fill in a PaymentSheet with their words, the amount due and a save function; its
 * State holds the fields, checks them and hands a SettlementRequest to that function. The overlay
 * closes only after a save that succeeded. Keys and scanned codes are caught around the whole
 * form, so that letters answer its questions and a scan doesn't go elsewhere.
 */
#include "app/kit/payment_sheet.h"

#include "app/core/offline_cache.h"
#include "app/core/phone_numbers.h"
#include "app/kit/choice_field.h"
#include "app/kit/code_scan.h"
#include "app/kit/date_field.h"
#include "app/kit/form_sheet.h"
#include "app/kit/message_state.h"
#include "app/kit/text_format.h"
#include "app/kit/theme.h"
#include "app/kit/toast.h"

namespace {

constexpr auto keyOfAll = "t", keyOfYes = "o", keyOfNo = "n";
constexpr auto offlineRest = "Le reste dû a pu changer : il est vérifié avant l’enregistrement.";

// On a choice that a key makes, where there is a keyboard.
View keyMark(const Context& context, const QString& key, bool isChosen) {
    const Theme& theme = themeOf(context);
    if (theme.isTouch) return {};
    const QColor ink = isChosen ? theme.onAccent : theme.mutedText;
    const TextStyle style{.size = 10, .weight = 600, .color = ink, .lineHeight = 1};
    return Box{.border = {faded(ink, 0.4)}, .radius = 4, .child = Aligned{.child = Text{key.toUpper(), style}}};
}

// Whether the budget has known of this money before. True adds it there, or takes it out for what the shop owes.
struct BudgetQuestion {
    bool isReceivable;
    FormChoice<std::optional<bool>> answer;
    View build(Context& context) const;
};

View BudgetQuestion::build(Context& context) const {
    // The value says whether the budget has to move, so it runs against the wording: "Oui", with
    // the key o, stands for false, and "Non", with the key n, for true. Until there is an answer
    // the optional equals neither, and no option is marked.
    const auto option = [&](const char* forReceivable, const char* forDebt, bool value) {
        const View key = keyMark(context, value ? keyOfNo : keyOfYes, *answer == value);
        return ChoiceField<std::optional<bool>>::Option{value, isReceivable ? forReceivable : forDebt, {}, key};
    };
    return ChoiceField<std::optional<bool>>{
        .label = isReceivable ? "Cet argent était-il déjà compté dans votre budget ?"
                              : "Cette somme était-elle déjà retirée de votre budget ?",
        .choice = answer,
        .options = {option("Oui, déjà compté", "Oui, déjà retiré", false),
                    option("Non, l’ajouter", "Non, le retirer", true)},
        .help = isReceivable ? "Oui : le budget ne bouge pas. Non : le montant s’y ajoute."
                             : "Oui : le budget ne bouge pas. Non : le montant en sort."};
}

struct PaymentSheet {
    QString title, subtitle;
    qint64 due = 0;
    bool isCancelled = false;
    QString missingAmount, saveLabel;
    bool asksDate = false;
    // Empty when the question isn't asked. A value means that it is, and chooses the wording: true
    // for money to come in, false for money the shop owes.
    std::optional<bool> asksBudgetOfReceivable = {};
    std::function<Task<void>(SettlementRequest request)> save;
    class State;
};

class PaymentSheet::State : public ViewState<PaymentSheet> {
    bool asksBudget() const { return view().asksBudgetOfReceivable.has_value(); }

    // The amount due may change while the form is open.
    void updated(const PaymentSheet& previous) override {
        // Follows the new amount only if the field still holds the old one. After "Tout le reste"
        // with 5000 due, a change to 3000 makes it 3000; had the user typed 2000 since, that
        // stays. The comparison is needed because isAll_ isn't cleared by typing.
        if (isAll_ && amount_.number() == previous.due && !form_.isInDoubt()) payAll();
    }

    QString amountRefusal() const {
        const std::optional<qint64> amount = amount_.number();
        // Refuses an empty field as well as zero, so the amount has a value wherever it is read
        // below. An empty answer from this method means that the amount is accepted.
        if (amount.value_or(0) < 1) return view().missingAmount;
        const bool isTooMuch =
            *amount > view().due && !form_.isInDoubt() && !view().isCancelled;  // else `save` tells more
        return isTooMuch ? "Le reste à payer est de " + formatMoney(view().due) + "." : "";
    }

    Task<void> save() {
        // Each field is paired with its refusal, where an empty text means none. The budget
        // question is required only if it is asked, and false is an answer like true.
        if (!form_.accepts({{amount_, amountRefusal()},
                            {isInBudget_, asksBudget() && !*isInBudget_ ? "Répondez à cette question." : ""}}))
            co_return;
        // Taken before the first wait, so what is saved stays the same even if a field changes
        // meanwhile.
        const SettlementRequest request{.amount = *amount_.number(),
                                        .method = *method_,
                                        .date = *date_,
                                        .isInBudget = *isInBudget_,
                                        .begun = form_.begun()};
        // The sheet may have been closed while saving, hence the second condition: without it,
        // closeOverlay would be called for a sheet that is gone.
        if (co_await form_.save([=, this] { return view().save(request); }) && isShown()) closeOverlay(context(), true);
    }

    void payAll() {
        isAll_ = true;
        amount_.setNumber(view().due);
        rebuild();
    }

    // Letters mean nothing in an amount, so they answer the questions around it.
    bool takesKey(const QKeyEvent& key) {
        const QString letter = key.text().toLower();
        const bool isAnswer = asksBudget() && (letter == keyOfYes || letter == keyOfNo);
        // Keys that aren't taken, such as digits, go on to the field that has the focus. The
        // answers o and n count only when the budget question is there, and during a save no key
        // is taken.
        if (form_.isSaving() || (letter != keyOfAll && !isAnswer)) return false;
        noteEntry(context());
        // Must come before the change below, as it keeps the values from before the key. The
        // amount is kept as the text typed, not as a number, so that half-finished input comes
        // back unchanged.
        undoIfScanned([amount = amount_, typed = amount_.value(), answer = isInBudget_, given = *isInBudget_] {
            amount.setValue(typed);
            answer.set(given);
        });
        // The key n chooses true and o chooses false, as in the options of BudgetQuestion.
        isAnswer ? isInBudget_.choose(letter == keyOfNo) : payAll();
        return true;
    }

    View build(Context& context) override {
        const PaymentSheet& sheet = view();
        const View amount = AmountInputField{.label = "Montant",
                                             .control = amount_,
                                             .help = "Reste : " + formatMoney(sheet.due),
                                             .onChanged = [this](const QString&) { rebuild(); },
                                             .onSubmitted = [this] { start(save()); }};
        // Compared anew at each build and not read from isAll_, so the choice is also marked when
        // the user types exactly the amount due. This is why onChanged rebuilds the sheet.
        const bool isAll = amount_.number() == sheet.due;
        const View all = ChoicePill{.label = "Tout le reste",
                                    .isSelected = isAll,
                                    .leading = keyMark(context, keyOfAll, isAll),
                                    .onTap = [this] { payAll(); }};
        const OfflineState& line = context.watch(offlineStateProvider);
        const View age =
            line.isOffline ? View{InfoNote{.title = offlineBannerText(line), .text = offlineRest}} : View{};
        const FormSheet form{
            .title = sheet.title,
            .subtitle = sheet.subtitle,
            .fields = {age, Column{.gap = 8, .children = {amount, Row{.children = {all}}}},
                       asksBudget() ? View{BudgetQuestion{*sheet.asksBudgetOfReceivable, isInBudget_}} : View{},
                       PaymentMethodPicker{.method = method_},
                       sheet.asksDate ? View{PastDateField{"Date du versement", date_}} : View{}},
            .form = &form_,
            .saveLabel = sheet.saveLabel,
            .onSave = [this] { start(save()); }};
        const auto refuseScan = [context](const QString&) {
            showToast(context, {.title = "Terminez ou fermez avant de scanner.", .isFailure = true});
        };
        return ScanListener{refuseScan, KeyWatch{[this](const QKeyEvent& key) { return takesKey(key); }, form}};
    }

    // Has to stay above the fields: members are constructed in the order of their declaration, and
    // each field below takes the form in its constructor.
    FormState form_{[this] { rebuild(); }};
    const FormNumber amount_{form_, "montant"};
    const FormChoice<std::optional<bool>> isInBudget_{form_, "dans_le_budget"};
    const FormChoice<ModePaiement> method_{form_, "mode"};
    const FormChoice<QDate> date_{form_, "date_paiement"};
    // Set by payAll and not cleared afterwards: it tells that the whole rest was asked for once,
    // not that the field still shows it.
    bool isAll_ = false;
};

}  // namespace

QString detailsOf(const DetteModel& debt) {
    // Missing notes count as an empty text, and simplified turns line breaks into spaces, so the
    // notes fit into a subtitle.
    return joinKnown({formatPhone(debt.telephone), debt.notes.value_or(QString{}).simplified()});
}

View DebtSettlementDialog::build(Context&) const {
    // A debt that belongs to neither a sale nor a purchase. Only for such a debt is the budget
    // question asked; for one the shop owes the optional holds false, which still asks it, in the
    // other wording.
    const bool isNotedByHand = !debt.venteId && !debt.achatId;
    return PaymentSheet{.title = debt.isReceivable() ? "Encaisser" : "Régler",
                        .subtitle = joinKnown({debt.tiers, "Reste " + formatMoney(debt.resteAPayer), detailsOf(debt)}),
                        .due = debt.resteAPayer,
                        .isCancelled = debt.isCancelled(),
                        .missingAmount = "Indiquez le montant réglé.",
                        .saveLabel = "Enregistrer le règlement",
                        .asksDate = true,
                        .asksBudgetOfReceivable = isNotedByHand ? std::optional{debt.isReceivable()} : std::nullopt,
                        .save = save};
}

View CollectPaymentDialog::build(Context&) const {
    // Asks for neither a date nor the budget, as both settings keep the defaults of PaymentSheet.
    return PaymentSheet{.title = "Encaisser",
                        .subtitle = "Reste " + formatMoney(due) + " sur " + formatMoney(total),
                        .due = due,
                        .isCancelled = isCancelled,
                        .missingAmount = "Indiquez le montant encaissé.",
                        .saveLabel = "Enregistrer le paiement",
                        .save = save};
}

View PaymentMethodPicker::build(Context&) const {
    ChoiceField<ModePaiement> field{.label = label, .choice = method};
    // Goes through the members of the enumeration, so a new method appears here without a change,
    // under the label from its line in the switch.
    for (const ModePaiement each : membersOf<ModePaiement>()) field.options.push_back({each, labelOf(each)});
    return field;
}
