/*
 * Collects a purchase line by line and creates it as a draft; the goods enter the stock at
 * validation. PurchaseForm keeps the supplier and the lines, and its addLine() opens
 * PurchaseLineSheet, which closes with one Line once model, quantity and price are accepted. A
 * scan on the page opens that sheet with the number filled in, from which the model is looked up.
 * typed() joins supplier and lines, both for the total on show and for createPurchase().
 * openNewPurchase() shows the page and decides what follows a save.
 */
#include "app/shop/parties/purchase_form.h"

#include "app/kit/code_scan.h"
#include "app/kit/form_sheet.h"
#include "app/kit/landmark.h"
#include "app/kit/quantity_field.h"
#include "app/kit/screen.h"
#include "app/shop/parties/purchase_view.h"
#include "app/shop/parts/model_fields.h"
#include "app/shop/parts/party_fields.h"
#include "app/shop/services/purchases.h"

namespace {

using Line = NewPurchase::Line;
using ListedLine = std::shared_ptr<const Line>;

// --- one model with its quantity and price

struct PurchaseLineSheet {
    // The number whose scan opened the sheet, or empty when a button did.
    QString scanned;
    class State;
};

class PurchaseLineSheet::State final : public ViewState<PurchaseLineSheet> {
    void opened() override {
        number_.setText(view().scanned);
        // With a number at hand the model is looked up from it and the quantity starts at 1, so
        // the price is what is left to type. The focus waits for the frame, in which the fields
        // are first built.
        if (!view().scanned.isEmpty()) afterFrame([this] { askAnew(price_); });
    }

    Task<void> add() {
        // When the form postpones the call, this run ends before any check, and the lambda starts
        // add() from the beginning, with the values of that later moment.
        if (form_.postpones(context(), [this] { start(add()); })) co_return;
        // The checks come before the question about the quantity and before the dereferencing,
        // which needs all three values. An empty quantity is refused like 0, as nullopt > 0 is
        // false. A price of 0 passes, since only a missing one is refused. If isQuantityMeant()
        // gives false, the sheet stays open.
        if (form_.accepts({{model_, *model_ ? "" : "Choisissez le modèle acheté."},
                           {quantity_, quantity_.number() > 0 ? "" : "La quantité doit être d’au moins 1."},
                           {price_, price_.number() ? "" : "Indiquez le prix d’achat unitaire."}}) &&
            co_await isQuantityMeant(context(), quantity_))
            closeOverlay(context(), Line{**model_, *quantity_.number(), *price_.number()});
    }

    View build(Context&) override {
        const std::function<void()> add = [this] { start(this->add()); };
        const View recognition = ItemPickerField{.number = number_,
                                                 .model = model_,
                                                 .takesFocus = view().scanned.isEmpty(),
                                                 .goOn = [this] { askAnew(price_); },
                                                 .onSkipped = add};
        // Shown in place of the number field once the model is set, and only if a number stood in
        // that field at the time.
        const View numbersLater = numberOfModel_.isEmpty()
                                      ? View{}
                                      : InfoNote{.text =
                                                     "Modèle reconnu. Les numéros se scannent à la validation de "
                                                     "l’achat, celui-ci aussi."};
        const FormSheet sheet{
            .title = "Ajouter un appareil",
            .fields = {*model_ ? numbersLater : recognition,
                       ModelPickerField{.model = model_, .goOn = [this] { askAmounts(); }}, amounts()},
            .form = &form_,
            .saveLabel = "Ajouter",
            .onSave = add};
        return ScanListener{[this](const QString& code) { takeScan(code); }, sheet};
    }

    // Until the model is known, a scan replaces the number and sets off a new recognition. After
    // that the sheet takes no more numbers, as they belong to the validation.
    void takeScan(const QString& code) {
        const QString number = scannedDeviceNumber(code);
        // False when the same box is scanned twice. Nothing is replaced then, so there is nothing
        // to postpone or to tell.
        const bool isNext = number_.text() != number;
        if (!*model_ && isNext && form_.postponesScan(context(), [this, code] { takeScan(code); })) return;
        if (!*model_) {
            if (isNext) tellReplaced(context(), number_.text());
            number_.setText({}), number_.setText(number);  // asked for again, if it was the same
            return askAnew(price_);
        }
        if (number == numberOfModel_) return;  // it was typed, and recognised before Enter told that it was a scan
        showToast(context(), {.title = "Les numéros se scannent à la validation de l’achat.", .isFailure = true});
    }

    View amounts() {
        const View quantity = QuantityField{.label = "Quantité", .control = quantity_};
        const View price = AmountInputField{.label = "Prix d’achat",
                                            .control = price_,
                                            .hint = "200000",
                                            .help = "Alimente le coût moyen, donc vos marges."};
        return Row{.gap = gap12, .across = Across::Start, .children = {Expanded{quantity}, Expanded{price, 2}}};
    }

    // Of a device that was scanned there is one, as a rule.
    void askAmounts() { askAnew(numberOfModel_.isEmpty() ? quantity_ : price_); }

    QString numberOfModel_;  // by which the model was recognised
    // Declared ahead of the fields, which receive it when they are initialised.
    FormState form_{[this] { rebuild(); }};
    const FormText number_{form_, "numero"};
    // The callback keeps the number as it stood when the model was set. It is empty for a model
    // that was picked from the list without one, and askAmounts() then asks for the quantity
    // first.
    const FormChoice<std::optional<ProduitModel>> model_{
        form_, "modele", {}, [this](const auto&) { numberOfModel_ = number_.text(); }};
    const FormNumber quantity_{form_, "quantite", 1}, price_{form_, "prix"};
};

// --- the whole

struct PurchaseForm {
    class State;
};

class PurchaseForm::State final : public ViewState<PurchaseForm> {
    Task<void> addLine(QString scanned = {}) {
        // No line comes back when the sheet is closed without adding, and then the list stays as
        // it is.
        const auto line = co_await showAdaptiveSheet<Line>(context(), PurchaseLineSheet{scanned});
        if (!line || !isShown()) co_return;
        noteEntry(context());
        // Each line gets an object of its own, so two lines with the same model, quantity and
        // price stay apart: the address is the key of the row and what remove() compares.
        lines_.push_back(std::make_shared<const Line>(*line));
        rebuild();
        afterFrame([this] {
            if (supplier_.hasFocus()) giveFocus(*add_);  // what is typed next is no name
        });
    }

    void remove(const ListedLine& line) {
        // The copy keeps the pointer that is looked for out of the vector, whose elements
        // std::erase shifts while it compares. Only this one object goes, not others with the same
        // contents.
        std::erase(lines_, ListedLine{line});
        rebuild();
    }

    // Copies the lines, so the result no longer depends on lines_.
    NewPurchase typed() const {
        NewPurchase purchase{.supplier = supplier_.text(), .begun = form_.begun()};
        for (const ListedLine& line : lines_) purchase.lines.push_back(*line);
        return purchase;
    }

    Task<void> save() {
        // typed() is called before the save begins, so the lambda sends the purchase as it was at
        // that moment, whatever happens to the list meanwhile.
        const auto purchase =
            co_await form_.save([this, typed = typed()] { return createPurchase(providers(), typed); });
        // After a failure the page stays open with its lines, and build() hands form_.error() to
        // the body.
        if (purchase && isShown()) closePurchasePage(context(), *purchase);
    }

    View build(Context& context) override {
        const QString total = formatMoney(typed().total());
        // Both save buttons share this action, so an empty list or a running save blocks them
        // alike. A missing supplier doesn't block it.
        const std::function<void()> save =
            actionIf(!lines_.empty() && !form_.isSaving(), [this] { start(this->save()); });
        const std::function<void()> addLine = [this] { start(this->addLine()); };
        // Enter in the supplier's name leads straight to the first or next line.
        const View supplier = SupplierNameField{.name = supplier_, .onSubmitted = addLine};
        const TitledSection page{.title = "Nouvel achat",
                                 .subtitle = "En brouillon : le stock entre à la validation.",
                                 .actions = buildFormActions({.label = "Créer l’achat",
                                                              .total = total,
                                                              .isBusy = form_.isSaving(),
                                                              .onCancel = [context] { leaveSheet(context); },
                                                              .onSave = save}),
                                 .body = PurchaseBody{{supplier, PageSection{{"Appareils achetés", "Ajouter", addLine},
                                                                             lines(themeOf(context), addLine)}},
                                                      form_.error(),
                                                      form_.isSaving()},
                                 .bottom = TotalActionBar{.amount = total,
                                                          .caption = QString{"%1 ligne(s)"}.arg(lines_.size()),
                                                          .label = "Enregistrer l’achat",
                                                          .isBusy = form_.isSaving(),
                                                          .onTap = save}};
        return ScanListener{[this](const QString& code) { takeScan(code); }, page};
    }

    void takeScan(const QString& code) {
        // During a save the purchase has already been copied, so a line added now would be missing
        // from what is stored.
        if (!form_.isSaving()) return start(addLine(scannedDeviceNumber(code)));
        showToast(context(), {.title = "Enregistrement en cours : scannez-le ensuite.", .isFailure = true});
    }

    View lines(const Theme& theme, const std::function<void()>& addLine) {
        Column shown{.gap = gap8};
        // The address serves as key because it stays the same when the vector grows or shrinks:
        // only the shared pointers move, not the lines behind them.
        for (const ListedLine& line : lines_) shown.children.push_back(keyed(quint64(line.get()), row(line, theme)));
        if (lines_.empty()) shown.children.push_back(nothingYet(theme, addLine));
        // The Landmark ties this button to add_, through which addLine() gives it the focus.
        const View add =
            AppButton{.label = "Ajouter un appareil", .look = ButtonLook::Outline, .icon = "plus", .onTap = addLine};
        return Column{.gap = gap8, .children = {shown, Row{.children = {Landmark{add_, add}}}}};
    }

    // As high as the first line, which comes in its place.
    static View nothingYet(const Theme& theme, const std::function<void()>& addLine) {
        const View text = Text{"Touchez pour ajouter la première ligne.", {.color = theme.mutedText}};
        return BorderedCard{.padding = {gap12, gap8},
                            .onTap = addLine,
                            .spokenLabel = "Ajouter une ligne à l’achat",
                            .child = Box{.height = 40,
                                         .child = Row{.gap = gap8,
                                                      .along = Along::Center,
                                                      .children = {Icon{"truck", 20, theme.mutedText}, text}}}};
    }

    View row(const ListedLine& line, const Theme& theme) {
        const QString label = formatProductLabel(line->product);
        const View texts = Column{.children = {Text{label, {.weight = 500}},
                                               Text{formatCount(line->quantity) + " × " + formatMoney(line->price),
                                                    {.size = theme.text.small, .color = theme.mutedText}}}};
        // The lambda shares ownership of the line, so the line is still there during remove(),
        // even after the list has let go of it.
        const View remove =
            IconOnlyButton{.icon = "x", .label = "Retirer " + label, .onTap = [this, line] { this->remove(line); }};
        return BorderedCard{
            .padding = {gap12, gap8, gap8, gap8},
            .child =
                Row{.gap = gap8,
                    .children = {Expanded{texts},
                                 Text{formatMoney(line->total()), {.weight = 700, .equalFigures = true}}, remove}}};
    }

    // Shared between the State and the Landmark around the add button.
    const std::shared_ptr<Context> add_ = std::make_shared<Context>();
    std::vector<ListedLine> lines_;
    FormState form_{[this] { rebuild(); }};
    const FormText supplier_{form_, "fournisseur"};
};

}  // namespace

Task<void> openNewPurchase(Context from) {
    const auto purchase = co_await showPurchasePage<AchatModel>(from, PurchaseForm{});
    // Nothing comes back when the page was left without a save.
    if (!purchase) co_return;
    // A narrow layout goes on to the new purchase, where it can be validated at once. A wide one
    // stays where it was, and the toast names the next step.
    if (!isWideLayout(from)) co_return co_await openPurchase(from, *purchase);
    showToast(from,
              {.title = "Achat enregistré.", .description = "Validez-le pour faire entrer la marchandise en stock."});
}
