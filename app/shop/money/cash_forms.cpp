/*
 * Holds the sheets for declaring the budget, recording an expense, moving money, and creating or
 * renaming a box. Each form is a small struct with what it starts from, if anything, and a State
 * that owns a FormState and the fields attached to it. Saving takes the same path in all five: the
 * fields are checked, the call goes through form_.save, and the sheet closes with a result if it
 * is still shown. The show functions at the end wait for that result and tell it in a toast, as a
 * fixed sentence or as the text the form handed back.
 */
#include "app/shop/money/cash_forms.h"

#include "app/core/openers.h"
#include "app/kit/choice_field.h"
#include "app/kit/form_sheet.h"
#include "app/kit/payment_sheet.h"
#include "app/kit/screen.h"

// Phones are tested first and the wallet stands for the rest. The box's page and the choice fields
// here share this, so a box has the same icon in both.
QString iconOf(const CashBoxModel& box) {
    return box.isForPhones() ? "smartphone" : box.isForProfits() ? "trending-up" : "wallet";
}

namespace {

// An empty field gives an empty optional, which compares as less than any number. One test
// therefore refuses an empty field, 0 and negative amounts, while 1 passes.
QString refusalOf(const FormNumber& amount) { return amount.number() > 0 ? "" : "Indiquez le montant."; }

// A field for the reason. The usual reasons stand below it and can be tapped.
struct ReasonField {
    QString label, hint;
    FormText reason;
    QStringList usual;
    // Called after the text changed, whether typed or tapped. The forms pass their rebuild here,
    // without which the selected pill would lag behind the text.
    std::function<void()> onChanged;

    View build(Context&) const {
        const View field = TextInput{.field = {.control = reason,
                                               .hint = hint,
                                               .spokenLabel = label,
                                               .formatters = {atMost(120)},
                                               .onChanged = [onChanged = onChanged](const QString&) { onChanged(); }},
                                     .hasFailed = !reason.error().isEmpty()};
        // A pill is selected by comparing texts, not by remembering a tap. Typing Repas with a
        // space after it selects that pill, and adding a word deselects it.
        Wrap chips{.gap = gap8, .rowGap = gap8};
        for (const QString& each : usual)
            chips.children.push_back(ChoicePill{.label = each,
                                                .isSelected = reason.trimmed() == each,
                                                .onTap = [reason = reason, onChanged = onChanged, each] {
                                                    // The text is set before onChanged, so the rebuild
                                                    // finds the new reason. A tap replaces what was
                                                    // typed and doesn't add to it.
                                                    reason.setText(each);
                                                    onChanged();
                                                }});
        // Withdrawals and transfers pass no usual reasons, so they get no group of pills.
        const View below = usual.isEmpty() ? View{} : TabGroup{chips};
        return Column{.gap = reason.error().isEmpty() ? gap8 : gap24,  // a refusal stands between
                      .children = {FieldWithError{.label = label, .field = field, .entry = reason}, below}};
    }
};

// --- the budget

struct BudgetForm {
    // The amount declared before, empty if none is known. It fills the field and is what save
    // compares the new amount with.
    std::optional<qint64> amount;
    class State;
};

class BudgetForm::State : public ViewState<BudgetForm> {
    void opened() override { amount_.setNumber(view().amount); }

    Task<void> save() {
        const std::optional<qint64> amount = amount_.number();
        // An empty field is refused, but 0 is accepted as a budget, unlike in the forms that use
        // refusalOf. Reading *amount below relies on this check.
        if (!form_.accepts({{amount_, amount ? "" : "Indiquez un montant."}})) co_return;
        // setBudget gets the old amount beside the new one. The sheet closes with whether they
        // differ: 1500000 over 1500000 gives false, 1500000 over no budget gives true. isShown is
        // asked after the wait, since the user may have closed the sheet meanwhile.
        if (co_await form_.save([this, amount] { return setBudget(providers(), view().amount, *amount); }) && isShown())
            closeOverlay(context(), amount != view().amount);
    }

    View build(Context&) override {
        return FormSheet{
            .title = "Mon budget",
            .subtitle =
                "Tout ce que vous avez maintenant : votre argent (espèces, Wave, Orange Money) et vos "
                "téléphones au prix d’achat. Le suivi repart d’aujourd’hui.",
            .fields = {AmountInputField{.label = inCurrency("Montant"),
                                        .control = amount_,
                                        .hint = "1500000",
                                        .help = "Une vente y ajoute son bénéfice ; un téléphone qui entre ne le change "
                                                "pas, il est payé avec."}},
            .form = &form_,
            .onSave = [this] { start(save()); }};
    }

    // form_ must stand first: members are built in the order they are declared, and the field
    // below takes form_ in its constructor. The same holds for the other forms.
    FormState form_{[this] { rebuild(); }};
    const FormNumber amount_{form_, "montant"};
};

// --- an expense

struct ExpenseForm {
    class State;
};

class ExpenseForm::State : public ViewState<ExpenseForm> {
    void opened() override {
        form_.prepareBy([this] { return prepareExpense(providers()); });
    }

    Task<void> save() {
        // Both refusals go into one call, so that an empty sheet can have both fields marked
        // together. A reason made of spaces counts as empty.
        if (!form_.accepts({{amount_, refusalOf(amount_)},
                            {reason_, reason_.trimmed().isEmpty() ? "Dites à quoi il a servi." : ""}}))
            co_return;
        // The amount can be read without a check once refusalOf has passed it. The expense is put
        // together before the wait, so what is sent is what was checked, whatever is typed
        // meanwhile.
        const NewExpense expense{*amount_.number(), reason_.trimmed(), *method_, form_.begun()};
        if (co_await form_.save([this, expense] { return recordExpense(providers(), expense); }) && isShown())
            closeOverlay(context(), true);
    }

    View build(Context&) override {
        const ReasonField reason{
            .label = "Pour quoi ?",
            .hint = "Transport, loyer…",
            .reason = reason_,
            .usual = {"Transport", "Repas", "Loyer", "Électricité", "Crédit téléphone", "Réparation"},
            .onChanged = [this] { rebuild(); }};
        return FormSheet{
            .title = "Nouvelle dépense",
            .subtitle = "L’argent qui sort sans vente ni achat.",
            .fields = {AmountInputField{.label = inCurrency("Montant"), .control = amount_, .hint = "5000"}, reason,
                       PaymentMethodPicker{.label = "Payé en", .method = method_}},
            .form = &form_,
            .onSave = [this] { start(save()); }};
    }

    FormState form_{[this] { rebuild(); }};
    const FormNumber amount_{form_, "montant"};
    const FormText reason_{form_, "motif"};
    const FormChoice<ModePaiement> method_{form_, "mode"};
};

// --- money in, out, or from one box to another

struct CashMoveForm {
    CashGesture gesture;
    // The box the form starts on. If it is empty the user chooses one, or an addition may fall
    // back on the box for profits.
    std::optional<qint64> box;
    class State;
};

class CashMoveForm::State : public ViewState<CashMoveForm> {
    using ChosenBox = FormChoice<std::optional<qint64>>;

    bool isTransfer() const { return view().gesture == CashGesture::transferer; }
    bool isAddition() const { return view().gesture == CashGesture::ajouter; }

    void opened() override {
        form_.prepareBy([this] { return prepare(); });
        from_.set(view().box);
        const auto* boxes = providers().peek(cashBoxesProvider);
        // Without a given box, an addition starts on the box for profits, provided the boxes are
        // already loaded. A withdrawal or a transfer starts on none, and refusalOfSource then asks
        // for one.
        if (*from_ || !isAddition() || !boxes || !boxes->hasData()) return;
        // The choice is tested again in the loop, so the first box for profits is kept if there
        // are several.
        for (const CashBoxModel& box : (*boxes)->caisses)
            if (box.isForProfits() && !*from_) from_.set(box.id);
    }

    // Missing values become 0, so this can also be built for prepare, when no amount may have been
    // typed. A withdrawal of 10000 from box 7 gives box 7, target 0 and amount 10000. save calls
    // it after its checks, so box and amount are then filled in.
    CashMove typed() const {
        return {.gesture = view().gesture,
                .box = (*from_).value_or(0),
                .target = (*to_).value_or(0),
                .amount = amount_.number().value_or(0),
                .reason = reason_.trimmed(),
                .begun = form_.begun()};
    }
    Task<void> prepare() {
        // Without a source, typed would name box 0, so there is nothing to prepare.
        if (*from_) co_await prepareCashMove(providers(), typed());
    }

    QString refusalOfSource() const {
        if (*from_) return {};
        return isTransfer() ? "Choisissez la caisse de départ." : "Choisissez une caisse.";
    }
    QString refusalOfTarget() const {
        // The order of these tests matters. Outside a transfer there is no target to check. An
        // empty target is caught before the comparison, so two empty choices ask for a box instead
        // of being called the same. From 3 to 3 is refused, from 3 to 4 passes.
        if (!isTransfer()) return {};
        if (!*to_) return "Choisissez la caisse d’arrivée.";
        return *to_ == *from_ ? "Choisissez deux caisses différentes." : "";
    }

    Task<void> save() {
        if (!form_.accepts({{from_, refusalOfSource()}, {to_, refusalOfTarget()}, {amount_, refusalOf(amount_)}}))
            co_return;
        // typed runs while the closure is made, so the move is fixed before the wait. The answer
        // is the text that tellAnswer will show; without one the sheet stays open.
        const auto answer = co_await form_.save([this, move = typed()] { return moveCash(providers(), move); });
        if (answer && isShown()) closeOverlay(context(), *answer);
    }

    static View boxField(Context& context, const QString& label, const ChosenBox& chosen) {
        // Watched, so the choices appear by themselves once the boxes have loaded. Until then the
        // field still carries its entry, so a refusal has a place to show.
        const auto& boxes = context.watch(cashBoxesProvider);
        if (!boxes.hasData())
            return FieldWithError{
                .label = label,
                .field = whileLoading(context, "Les caisses n’ont pas pu être chargées.", cashBoxesProvider),
                .entry = chosen};
        ChoiceField<std::optional<qint64>> field{.label = label, .choice = chosen};
        for (const CashBoxModel& box : boxes->caisses) field.options.push_back({box.id, box.nom, iconOf(box)});
        return field;
    }

    View build(Context& context) override {
        const char* title = isTransfer() ? "Transférer" : isAddition() ? "Ajouter de l’argent" : "Retirer de l’argent";
        const ReasonField reason{
            .label = "Motif (facultatif)",
            .hint = isAddition() ? "Réparation écran, vente de coques…" : "Pour quoi ?",
            .reason = reason_,
            .usual = isAddition() ? QStringList{"Réparation", "Accessoires", "Apport"} : QStringList{},
            .onChanged = [this] { rebuild(); }};
        return FormSheet{
            .title = title,
            .fields = {boxField(context, isTransfer() ? "Depuis" : "Caisse", from_),
                       isTransfer() ? boxField(context, "Vers", to_) : View{},
                       AmountInputField{.label = inCurrency("Montant"), .control = amount_, .hint = "10000"}, reason},
            .form = &form_,
            .saveLabel = isTransfer() ? "Transférer" : "Valider",
            .onSave = [this] { start(save()); }};
    }

    FormState form_{[this] { rebuild(); }};
    // The complaint about two equal boxes stands at the target but can be settled by changing the
    // source, so a new source clears it. to_ is declared before from_ because the callback of
    // from_ uses it.
    const ChosenBox to_{form_, "vers"}, from_{form_, "de", {}, [this](const auto&) { to_.forgetError(); }};
    const FormNumber amount_{form_, "montant"};
    const FormText reason_{form_, "motif"};
};

// --- a box of the owner's own

QString refusalOfName(const FormText& name) { return name.trimmed().isEmpty() ? "Donnez-lui un nom." : ""; }

struct NewCashBoxForm {
    class State;
};

class NewCashBoxForm::State : public ViewState<NewCashBoxForm> {
    Task<void> save() {
        if (!form_.accepts({{name_, refusalOfName(name_)}})) co_return;
        const QString name = name_.trimmed();
        // The starting amount is optional and isn't checked: an empty field sends 0. Name and
        // amount are taken here, ahead of the wait.
        const auto create = [this, name, amount = amount_.number().value_or(0)] {
            return createCashBox(providers(), name, amount, form_.begun());
        };
        const auto created = co_await form_.save(create);
        // The sentence is filled with what createCashBox returned, not with what was typed.
        if (created && isShown()) closeOverlay(context(), QString{"Caisse « %1 » créée."}.arg(*created));
    }

    View build(Context&) override {
        return FormSheet{.title = "Nouvelle caisse",
                         .subtitle = "Rien n’y entre tout seul : seulement ce que vous y mettez, comme un coffre Wave.",
                         .fields = {LabelledTextField{.label = "Nom",
                                                      .control = name_,
                                                      .hint = "Espèces, Épargne, Loyer…",
                                                      .formatters = {atMost(60)}},
                                    AmountInputField{.label = "Montant de départ (facultatif)", .control = amount_}},
                         .form = &form_,
                         .saveLabel = "Créer",
                         .onSave = [this] { start(save()); }};
    }

    FormState form_{[this] { rebuild(); }};
    const FormText name_{form_, "nom"};
    const FormNumber amount_{form_, "montant"};
};

struct RenameForm {
    CashBoxModel box;
    class State;
};

class RenameForm::State : public ViewState<RenameForm> {
    // Starts from the present name, so a small correction needs no retyping.
    void opened() override { name_.setText(view().box.nom); }

    Task<void> save() {
        if (!form_.accepts({{name_, refusalOfName(name_)}})) co_return;
        // The name is sent trimmed, just as it was checked. It isn't compared with the old one, so
        // saving it unchanged goes through the same call.
        const auto rename = [this, name = name_.trimmed()] { return renameCashBox(providers(), view().box, name); };
        if (co_await form_.save(rename) && isShown()) closeOverlay(context(), true);
    }

    View build(Context&) override {
        return FormSheet{.title = "Renommer",
                         .fields = {LabelledTextField{.label = "Nom", .control = name_, .formatters = {atMost(60)}}},
                         .form = &form_,
                         .onSave = [this] { start(save()); }};
    }

    FormState form_{[this] { rebuild(); }};
    const FormText name_{form_, "nom"};
};

// The parameters are taken by value because the coroutine must keep them for as long as the sheet
// is open. The toast belongs to from, since the sheet itself is closed by then.
Task<void> tellSaved(Context from, View form, QString success) {
    if (co_await showAdaptiveSheet<bool>(from, form)) showToast(from, {success});
}
// For the forms whose wording depends on the outcome, a move or a new box. If the sheet ends
// without an answer, no toast is shown.
Task<void> tellAnswer(Context from, View form) {
    if (const auto answer = co_await showAdaptiveSheet<QString>(from, form)) showToast(from, {*answer});
}

}  // namespace

// Not a coroutine itself: it hands on the task of tellSaved, which the caller starts or awaits.
// The other show functions do the same.
Task<void> showBudgetForm(Context from, std::optional<qint64> amount) {
    return tellSaved(from, BudgetForm{amount}, "Budget enregistré.");
}
Task<void> showExpenseForm(Context from) { return tellSaved(from, ExpenseForm{}, "Dépense enregistrée."); }
Task<void> showCashMoveForm(Context from, CashGesture gesture, std::optional<qint64> box) {
    return tellAnswer(from, CashMoveForm{gesture, box});
}
Task<void> showNewCashBoxForm(Context from) { return tellAnswer(from, NewCashBoxForm{}); }
Task<void> showRenameForm(Context from, CashBoxModel box) {
    return tellSaved(from, RenameForm{box}, "Caisse renommée.");
}
