/*
 * Records new stock, several models at a time, from a sheet with one row for each model. Saving
 * first checks all rows and has the quantities confirmed, then records the rows one after the
 * other as stock movements. A recorded row leaves the form, so what remains after a failure is
 * what has yet to be recorded. The sheet gives true only when the form reports the save as done.
 */
#include "app/core/openers.h"
#include "app/kit/form_sheet.h"
#include "app/kit/landmark.h"
#include "app/kit/quantity_field.h"
#include "app/kit/screen.h"
#include "app/shop/parts/model_fields.h"
#include "app/shop/services/stock.h"
#include "app/shop/services/stock_line_check.h"
#include "app/shop/services/stock_movements.h"

namespace {

struct NewStockForm {
    class State;
};

class NewStockForm::State final : public ViewState<NewStockForm> {
    // Lines are held by shared pointers, because the handlers of a row and the running coroutines
    // may still use a line that has been removed from the list.
    struct NewStockLine {
        explicit NewStockLine(FormState& form)
            : model{form, "produit_id"},
              quantity{form, "quantite", 1},
              price{form, "prix_unitaire"},
              whole{form, "ligne"} {}
        const FormChoice<std::optional<ProduitModel>> model;
        const FormNumber quantity, price;
        const FormField whole;
        const std::shared_ptr<Context> place = std::make_shared<Context>();  // of its model
    };
    using Line = std::shared_ptr<NewStockLine>;

    qint64 total() const {
        qint64 total = 0;
        // A quantity that can't be read as a number counts as 0: with 2, a blank and 3 the total
        // is 5.
        for (const Line& line : lines_) total += line->quantity.number().value_or(0);
        return total;
    }

    // Hands the quantity and the price over as typed text, so that checkStockLine judges them.
    // Without a chosen model, productId keeps its default.
    static StockLine typed(const NewStockLine& line) {
        StockLine typed{
            .quantity = line.quantity.text(), .purchasePrice = line.price.text(), .reason = "Nouveau stock"};
        if (*line.model) typed.productId = line.model->id;
        return typed;
    }

    // Turns the exception of the check into text for the form; an empty text means that the line
    // is accepted. The model's name goes in front, so that the user can tell which line is meant.
    static QString refusalOf(const NewStockLine& line) {
        try {
            checkStockLine(SensMouvement::entrer, typed(line));
            return {};
        } catch (const ValidationError& refusal) {
            return (*line.model ? formatProductLabel(**line.model) : "Ligne sans modèle") + " : " + refusal.message;
        }
    }

    // --- saving

    Task<void> save() {
        // Repeats the conditions of the button, since the form itself is also given this action.
        if (form_.isSaving() || total() < 1) co_return;
        std::vector<std::pair<FormField, QString>> refusals;
        for (const Line& line : lines_) {
            // The message goes to the whole row when a model is chosen, and to the model field
            // when it is missing, which is where the user has to act.
            refusals.push_back({*line->model ? line->whole : FormField{line->model}, refusalOf(*line)});
            // An empty optional compares as less than any number, so an unreadable quantity is not
            // refused here but left to the line check. 9,999 passes and 10,000 does not.
            refusals.push_back({line->quantity, line->quantity.number() > 9'999 ? "9 999 au plus." : ""});
        }
        if (!form_.accepts(refusals)) co_return;
        // Walks over a copy, because the question suspends this coroutine and lines_ may change
        // before the answer. The copied pointers also keep each line alive. One "no" ends the save
        // before anything is recorded.
        for (const Line& line : std::vector{lines_})
            if (!co_await isQuantityMeant(context(), line->quantity)) co_return;
        const bool isSaved = co_await form_.save([this] { return enterLines(); });
        if (isSaved && isShown()) closeOverlay(context(), true);
    }

    // Each line leaves the form as soon as it is recorded, so that it is never sent again.
    Task<void> enterLines() {
        const std::optional<StockModel> stock = co_await providers().load(selectedStockProvider);
        if (!stock) throw ApiException{"Aucun stock ouvert pour cette boutique."};
        // Takes the first line until none is left, and stops between two lines when the sheet is
        // gone.
        while (!lines_.empty() && isShown()) {
            // The same check as before the save, now used for the movement it returns. It reads
            // the fields anew, at the moment the line is sent.
            const StockMovement entry = checkStockLine(SensMouvement::entrer, typed(*lines_.front()));
            co_await enter({.stockId = stock->id, .movement = entry, .begun = form_.begun()});
            // Comes after the await, so a throw keeps the line. If the second of three lines
            // fails, the first is gone and a new attempt starts with the second.
            lines_.erase(lines_.begin());
            rebuild();
        }
    }

    Task<void> enter(NewMovement movement) {
        try {
            co_return co_await recordStockMovement(providers(), movement);
        } catch (const ApiException& failure) {
            // Only a lack of connection gets the wording below. Other failures go on unchanged,
            // with the message they brought.
            if (!failure.isConnectivity) throw;
        }
        throw ApiException{"Pas de réseau : rien n’est parti pour ce modèle. Réessayez quand la connexion revient."};
    }

    // --- look

    View build(Context& context) override {
        const std::function<void()> save = actionIf(!form_.isSaving() && total() > 0, [this] { start(this->save()); });
        const View another =
            AppButton{.label = "Autre modèle", .look = ButtonLook::Outline, .icon = "plus", .onTap = [this] {
                          lines_.push_back(std::make_shared<NewStockLine>(form_));
                          rebuild();
                          // The field of the new line exists only once the rebuilt form has been
                          // drawn, so the focus has to wait for that frame.
                          afterFrame([line = lines_.back()] { giveFocus(*line->place); });
                      }};
        std::vector<View> fields;
        // The address of the line is its key. When a line in the middle is removed, the rows after
        // it keep their own state instead of taking over that of their neighbour.
        for (const Line& line : lines_) fields.push_back(keyed(quint64(line.get()), shown(line)));
        fields.push_back(Row{.children = {another}});
        // One chosen model without suiviImei is enough to speak of "articles". Lines without a
        // model have no say, so an untouched form says "téléphones".
        const auto isOther = [](const Line& line) { return *line->model && !line->model->suiviImei; };
        const QString goods = std::ranges::any_of(lines_, isOther) ? "articles" : "téléphones";
        // A total of 12 phones gives "Entrer 12 téléphones"; with 0 or 1 the label names no
        // number.
        const QString label = total() > 1 ? "Entrer " + formatCount(total()) + " " + goods : "Entrer en stock";
        return FormSheet{
            .title = "Nouveau stock",
            .subtitle = joinKnown({"Le modèle et le nombre. Les IMEI se tapent à la vente.", depotNote(context)}),
            .fields = fields,
            .form = &form_,
            .onSave = save,
            .actions = {{.label = "Annuler",
                         .look = ButtonLook::Outline,
                         .onTap = actionIf(!form_.isSaving(), [context] { leaveSheet(context); })},
                        {.label = label, .isBusy = form_.isSaving(), .onTap = save}}};
    }

    View shown(const Line& line) {
        const auto askQuantity = [line] { askAnew(line->quantity); };
        const View model =
            Landmark{line->place, ModelPickerField{.model = line->model, .addsModels = true, .goOn = askQuantity}};
        // The rebuild keeps the total in the button's label, and whether it can be tapped, in step
        // with what is typed.
        const View quantity = QuantityField{
            .label = "Nombre", .control = line->quantity, .onChanged = [this](const QString&) { rebuild(); }};
        const View price = AmountInputField{.label = "Prix d’achat", .control = line->price, .hint = "Facultatif"};
        // The last line can't be removed, so the form has at least one row until saving empties
        // it. During a save removal is off, because enterLines relies on the first line staying
        // the one it has sent.
        const View remove = IconOnlyButton{.icon = "x",
                                           .label = "Retirer cette ligne",
                                           .onTap = actionIf(lines_.size() > 1 && !form_.isSaving(), [this, line] {
                                               std::erase(lines_, line);
                                               rebuild();
                                           })};
        const View fields = Row{.gap = gap8,
                                .across = Across::End,
                                .children = {Expanded{model}, Box{.width = 96, .child = quantity},
                                             Box{.width = 152, .child = price}, remove}};
        return FieldWithError{.field = fields, .entry = line->whole};
    }

    // Must be declared before lines_: members are built in this order, and the first line needs
    // the form for its fields.
    FormState form_{[this] { rebuild(); }};
    std::vector<Line> lines_{std::make_shared<NewStockLine>(form_)};
};

}  // namespace

// A sheet that is dismissed gives no value, which counts as false: nothing to refresh for the
// caller.
Task<bool> openNewStockForm(Context from) {
    co_return (co_await showAdaptiveSheet<bool>(from, NewStockForm{}, {.dialogWidth = 640})).value_or(false);
}
