#include "app/shop/money/cash_forms.h"

#include "app/kit/adaptive_sheet.h"
#include "app/kit/chips.h"
#include "app/kit/form_sheet.h"
#include "app/kit/input_filters.h"
#include "app/kit/message_state.h"
#include "app/kit/payment_sheet.h"
#include "app/kit/screen_state.h"
#include "app/kit/text_fields.h"
#include "app/kit/theme.h"
#include "app/kit/toast.h"
#include "engine/views/icon.h"
#include "engine/views/layout.h"
#include "engine/views/text_formatters.h"

QString iconOf(const CashBoxModel& box) {
    return box.isForPhones() ? "smartphone" : box.isForProfits() ? "trending-up" : "wallet";
}

namespace {

constexpr auto amountMissing = "Indiquez le montant.";

qint64 amountIn(const TextControl& control) { return typedNumber(control.text()).value_or(0); }

// What for, with the usual reasons to tap below.
struct ReasonField {
    QString label, hint;
    TextControl control;
    QStringList usual;
    QString error;
    std::function<void()> onChanged;

    View build(Context&) const {
        const View field = TextInput{.field = {.control = control,
                                               .hint = hint,
                                               .spokenLabel = label,
                                               .formatters = {atMost(120)},
                                               .onChanged = [onChanged = onChanged](const QString&) { onChanged(); }},
                                     .hasFailed = !error.isEmpty()};
        Wrap chips{.gap = gap8, .rowGap = gap8};
        for (const QString& reason : usual)
            chips.children.push_back(ChoicePill{.label = reason,
                                                .isSelected = control.text().trimmed() == reason,
                                                .onTap = [control = control, onChanged = onChanged, reason] {
                                                    control.setText(reason);
                                                    onChanged();
                                                }});
        const View below = usual.isEmpty() ? View{} : chips;
        return FieldWithError{.label = label,
                              .field = Column{.gap = gap8, .across = Across::Stretch, .children = {field, below}},
                              .error = error};
    }
};

// --- the budget

struct BudgetForm {
    std::optional<qint64> amount;
    class State;
};

class BudgetForm::State : public ViewState<BudgetForm> {
    void opened() override {
        if (view().amount) amount_.setText(groupDigitsWithDots(QString::number(*view().amount)));
    }

    Task<void> save() {
        const std::optional<qint64> amount = typedNumber(amount_.text());
        if (!form_.accepts({{"montant", amount ? "" : "Indiquez un montant."}})) co_return;
        if (co_await form_.save([this, amount] { return setBudget(providers(), *amount); }) && isShown())
            closeOverlay(context(), true);
    }

    View build(Context&) override {
        return FormSheet{
            .title = "Mon budget",
            .subtitle =
                "Tout ce que vous avez maintenant : votre argent (espèces, Wave, Orange Money) et vos "
                "téléphones au prix d’achat. Le suivi repart d’aujourd’hui.",
            .fields = {AmountInputField{.label = "Montant (FCFA)",
                                        .control = amount_,
                                        .hint = "1500000",
                                        .help = "Une vente y ajoute son bénéfice ; un téléphone qui entre ne le change "
                                                "pas, il est payé avec.",
                                        .error = form_.errorOf("montant"),
                                        .onChanged = [this](const QString&) { form_.forget("montant"); }}},
            .error = form_.error(),
            .isSaving = form_.isSaving(),
            .onSave = [this] { start(save()); }};
    }

    TextControl amount_;
    FormState form_{[this] { rebuild(); }, {{"montant", amount_}}};
};

// --- an expense

struct ExpenseForm {
    class State;
};

class ExpenseForm::State : public ViewState<ExpenseForm> {
    Task<void> save() {
        const NewExpense expense{amountIn(amount_), reason_.text().trimmed(), method_, form_.begun()};
        if (!form_.accepts({{"montant", expense.amount > 0 ? "" : amountMissing},
                            {"motif", expense.reason.isEmpty() ? "Dites à quoi il a servi." : ""}}))
            co_return;
        if (co_await form_.save([this, expense] { return recordExpense(providers(), expense); }) && isShown())
            closeOverlay(context(), true);
    }

    View build(Context&) override {
        const ReasonField reason{
            .label = "Pour quoi ?",
            .hint = "Transport, loyer...",
            .control = reason_,
            .usual = {"Transport", "Repas", "Loyer", "Électricité", "Crédit téléphone", "Réparation"},
            .error = form_.errorOf("motif"),
            .onChanged = [this] { form_.forget("motif"), rebuild(); }};
        return FormSheet{.title = "Nouvelle dépense",
                         .subtitle = "L’argent qui sort sans vente ni achat.",
                         .fields = {AmountInputField{.label = "Montant (FCFA)",
                                                     .control = amount_,
                                                     .hint = "5000",
                                                     .error = form_.errorOf("montant"),
                                                     .onChanged = [this](const QString&) { form_.forget("montant"); }},
                                    reason,
                                    PaymentMethodPicker{.label = "Payé en",
                                                        .method = method_,
                                                        .error = form_.errorOf("mode"),
                                                        .onChanged =
                                                            [this](ModePaiement method) {
                                                                method_ = method;
                                                                form_.forget("mode");
                                                                rebuild();
                                                            }}},
                         .error = form_.error(),
                         .isSaving = form_.isSaving(),
                         .onSave = [this] { start(save()); }};
    }

    TextControl amount_, reason_;
    ModePaiement method_ = ModePaiement::especes;
    FormState form_{[this] { rebuild(); }, {{"montant", amount_}, {"motif", reason_}, "mode"}};
};

// --- money in, out, or from one box to another

struct CashMoveForm {
    CashGesture gesture;
    std::optional<qint64> box;
    class State;
};

class CashMoveForm::State : public ViewState<CashMoveForm> {
    bool isTransfer() const { return view().gesture == CashGesture::transferer; }
    bool isAddition() const { return view().gesture == CashGesture::ajouter; }

    void opened() override {
        from_ = view().box;
        const auto* boxes = providers().known(cashBoxesProvider);
        if (from_ || !isAddition() || !boxes || !boxes->hasData()) return;
        for (const CashBoxModel& box : (*boxes)->caisses)
            if (box.isForProfits() && !from_) from_ = box.id;
    }

    QString refusalOfSource() const {
        if (from_) return {};
        return isTransfer() ? "Choisissez la caisse de départ." : "Choisissez une caisse.";
    }
    QString refusalOfTarget() const {
        if (!isTransfer() || !from_) return {};
        if (!to_) return "Choisissez la caisse d’arrivée.";
        return to_ == from_ ? "Choisissez deux caisses différentes." : "";
    }

    Task<void> save() {
        const CashMove move{.gesture = view().gesture,
                            .box = from_.value_or(0),
                            .target = to_.value_or(0),
                            .amount = amountIn(amount_),
                            .reason = reason_.text().trimmed(),
                            .begun = form_.begun()};
        if (!form_.accepts({{"de", refusalOfSource()},
                            {"vers", refusalOfTarget()},
                            {"montant", move.amount > 0 ? "" : amountMissing}}))
            co_return;
        const auto answer = co_await form_.save([this, move] { return moveCash(providers(), move); });
        if (answer && isShown()) closeOverlay(context(), *answer);
    }

    View choice(Context& context, const QString& label, const char* field, std::optional<qint64>& chosen) {
        const auto& boxes = context.watch(cashBoxesProvider);
        if (!boxes.hasData())
            return FieldWithError{
                .label = label,
                .field = whileLoading(loadStateOf(boxes, "Les caisses n’ont pas pu être chargées."),
                                      [context] { context.providers().invalidate(cashBoxesProvider); }),
                .error = form_.errorOf(field)};
        Wrap chips{.gap = gap8, .rowGap = gap8};
        for (const CashBoxModel& box : boxes->caisses)
            chips.children.push_back(ChoicePill{.label = box.nom,
                                                .isSelected = chosen == box.id,
                                                .icon = iconOf(box),
                                                .onTap = [this, &chosen, id = box.id] {
                                                    chosen = id;
                                                    form_.forget("de");
                                                    form_.forget("vers");
                                                    rebuild();
                                                }});
        return FieldWithError{.label = label, .field = chips, .error = form_.errorOf(field)};
    }

    View build(Context& context) override {
        const char* title = isTransfer() ? "Transférer" : isAddition() ? "Ajouter de l’argent" : "Retirer de l’argent";
        const ReasonField reason{
            .label = "Motif (facultatif)",
            .hint = isAddition() ? "Réparation écran, vente de coques..." : "Pour quoi ?",
            .control = reason_,
            .usual = isAddition() ? QStringList{"Réparation", "Accessoires", "Apport"} : QStringList{},
            .error = form_.errorOf("motif"),
            .onChanged = [this] { form_.forget("motif"), rebuild(); }};
        return FormSheet{.title = title,
                         .fields = {choice(context, isTransfer() ? "Depuis" : "Caisse", "de", from_),
                                    isTransfer() ? choice(context, "Vers", "vers", to_) : View{},
                                    AmountInputField{.label = "Montant (FCFA)",
                                                     .control = amount_,
                                                     .hint = "10000",
                                                     .error = form_.errorOf("montant"),
                                                     .onChanged = [this](const QString&) { form_.forget("montant"); }},
                                    reason},
                         .error = form_.error(),
                         .saveLabel = isTransfer() ? "Transférer" : "Valider",
                         .isSaving = form_.isSaving(),
                         .onSave = [this] { start(save()); }};
    }

    std::optional<qint64> from_, to_;
    TextControl amount_, reason_;
    FormState form_{[this] { rebuild(); }, {"de", "vers", {"montant", amount_}, {"motif", reason_}}};
};

// --- a box of the owner's own

struct NewCashBoxForm {
    class State;
};

class NewCashBoxForm::State : public ViewState<NewCashBoxForm> {
    Task<void> save() {
        const QString name = name_.text().trimmed();
        if (!form_.accepts({{"nom", name.isEmpty() ? "Donnez-lui un nom." : ""}})) co_return;
        const auto create = [this, name] { return createCashBox(providers(), name, amountIn(amount_), form_.begun()); };
        if (co_await form_.save(create) && isShown())
            closeOverlay(context(), QString{"Caisse « %1 » créée."}.arg(name));
    }

    View build(Context&) override {
        return FormSheet{.title = "Nouvelle caisse",
                         .subtitle = "Rien n y entre tout seul : seulement ce que vous y mettez, comme un coffre Wave.",
                         .fields = {LabelledTextField{.label = "Nom",
                                                      .control = name_,
                                                      .hint = "Espèces, Épargne, Loyer...",
                                                      .error = form_.errorOf("nom"),
                                                      .formatters = {atMost(60)},
                                                      .onChanged = [this](const QString&) { form_.forget("nom"); }},
                                    AmountInputField{.label = "Montant de départ (facultatif)",
                                                     .control = amount_,
                                                     .error = form_.errorOf("montant"),
                                                     .onChanged = [this](const QString&) { form_.forget("montant"); }}},
                         .error = form_.error(),
                         .saveLabel = "Créer",
                         .isSaving = form_.isSaving(),
                         .onSave = [this] { start(save()); }};
    }

    TextControl name_, amount_;
    FormState form_{[this] { rebuild(); }, {{"nom", name_}, {"montant", amount_}}};
};

struct RenameForm {
    CashBoxModel box;
    class State;
};

class RenameForm::State : public ViewState<RenameForm> {
    void opened() override { name_.setText(view().box.nom); }

    Task<void> save() {
        const QString name = name_.text().trimmed();
        if (!form_.accepts({{"nom", name.isEmpty() ? "Donnez-lui un nom." : ""}})) co_return;
        if (co_await form_.save([this, name] { return renameCashBox(providers(), view().box.id, name); }) && isShown())
            closeOverlay(context(), true);
    }

    View build(Context&) override {
        return FormSheet{.title = "Renommer",
                         .fields = {LabelledTextField{.label = "Nom",
                                                      .control = name_,
                                                      .error = form_.errorOf("nom"),
                                                      .formatters = {atMost(60)},
                                                      .onChanged = [this](const QString&) { form_.forget("nom"); }}},
                         .error = form_.error(),
                         .isSaving = form_.isSaving(),
                         .onSave = [this] { start(save()); }};
    }

    TextControl name_;
    FormState form_{[this] { rebuild(); }, {{"nom", name_}}};
};

Task<void> tellSaved(Context from, View form, QString success) {
    if (co_await showAdaptiveSheet<bool>(from, form)) showToast(from, {success});
}
Task<void> tellAnswer(Context from, View form) {
    if (const auto answer = co_await showAdaptiveSheet<QString>(from, form)) showToast(from, {*answer});
}

}  // namespace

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
