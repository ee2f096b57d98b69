#include "app/kit/adaptive_sheet.h"
#include "app/kit/buttons.h"
#include "app/kit/form_sheet.h"
#include "app/kit/input_filters.h"
#include "app/kit/screen_state.h"
#include "app/kit/text_fields.h"
#include "app/kit/theme.h"
#include "app/openers/stock.h"
#include "app/shop/parts/model_fields.h"
#include "app/shop/services/stock.h"
#include "app/shop/services/stock_line_check.h"
#include "app/shop/services/stock_movements.h"
#include "engine/views/layout.h"

namespace {

struct NewStockForm {
    class State;
};

class NewStockForm::State final : public ViewState<NewStockForm> {
    struct NewStockLine {
        std::optional<ProduitModel> model;
        TextControl quantity{"1"}, price;
        QString error;
    };
    using Line = std::shared_ptr<NewStockLine>;

    qint64 total() const {
        qint64 total = 0;
        for (const Line& line : lines_) total += line->quantity.text().toLongLong();
        return total;
    }

    static StockLine typed(const NewStockLine& line) {
        StockLine typed{
            .quantity = line.quantity.text(), .purchasePrice = line.price.text(), .reason = "Nouveau stock"};
        if (line.model) typed.productId = line.model->id;
        return typed;
    }

    static QString refusalOf(const NewStockLine& line) {
        try {
            checkStockLine(SensMouvement::entrer, typed(line));
            return {};
        } catch (const ValidationError& refusal) {
            return refusal.message;
        }
    }

    // --- saving

    Task<void> save() {
        if (form_.isSaving() || total() < 1) co_return;
        for (const Line& line : lines_) line->error = refusalOf(*line);
        rebuild();
        if (std::ranges::any_of(lines_, [](const Line& line) { return !line->error.isEmpty(); })) co_return;
        const bool isSaved = co_await form_.save([this] { return enterLines(); });
        if (isSaved && isShown()) closeOverlay(context(), true);
    }

    // Each goes from the form as soon as it is recorded, so that nothing is sent again.
    Task<void> enterLines() {
        const std::optional<StockModel> stock = co_await providers().load(selectedStockProvider);
        if (!stock) throw ApiException{"Aucun stock ouvert pour cette boutique."};
        while (!lines_.empty() && isShown()) {
            const StockMovement entry = checkStockLine(SensMouvement::entrer, typed(*lines_.front()));
            co_await enter({.stockId = stock->id, .movement = entry, .begun = form_.begun()});
            lines_.erase(lines_.begin());
            rebuild();
        }
    }

    Task<void> enter(NewMovement movement) {
        try {
            co_return co_await recordStockMovement(providers(), movement);
        } catch (const ApiException& failure) {
            if (!failure.isConnectivity) throw;
        }
        throw ApiException{"Pas de réseau : rien n’est parti pour ce modèle. Réessayez quand la connexion revient."};
    }

    // --- look

    View build(Context& context) override {
        const std::function<void()> save = actionIf(!form_.isSaving() && total() > 0, [this] { start(this->save()); });
        const View another =
            AppButton{.label = "Autre modèle", .look = ButtonLook::Outline, .icon = "plus", .onTap = [this] {
                          lines_.push_back(std::make_shared<NewStockLine>());
                          rebuild();
                      }};
        std::vector<View> fields;
        for (const Line& line : lines_) fields.push_back(keyed(quint64(line.get()), shown(line, themeOf(context))));
        fields.push_back(Row{.children = {another}});
        const QString label = total() > 1 ? QString{"Entrer %1 téléphones"}.arg(total()) : "Entrer en stock";
        return FormSheet{
            .title = "Nouveau stock",
            .subtitle = "Le modèle et le nombre. Les IMEI se tapent à la vente.",
            .fields = fields,
            .error = form_.error(),
            .isSaving = form_.isSaving(),
            .onSave = save,
            .actions = buttonRow({{.label = "Annuler",
                                   .look = ButtonLook::Outline,
                                   .onTap = actionIf(!form_.isSaving(), [context] { leaveSheet(context); })},
                                  {.label = label, .isBusy = form_.isSaving(), .onTap = save}})};
    }

    View shown(const Line& line, const Theme& theme) {
        const View model = ModelPickerField{.model = line->model,
                                            .onChanged =
                                                [this, line](const ProduitModel& model) {
                                                    line->model = model;
                                                    line->error.clear();
                                                    rebuild();
                                                },
                                            .addsModels = true};
        const View quantity = LabelledTextField{.label = "Nombre",
                                                .control = line->quantity,
                                                .formatters = {azertyDigitFormatter, keepDigits(), atMost(4)},
                                                .onChanged = [this](const QString&) { rebuild(); }};
        const View price = AmountInputField{.label = "Prix d’achat", .control = line->price, .hint = "Facultatif"};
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
        const QString name = line->model ? formatProductLabel(*line->model) : "Ligne sans modèle";
        const View error = line->error.isEmpty() ? View{}
                                                 : Text{name + " : " + line->error,
                                                        {.size = theme.text.small, .color = theme.destructive}};
        return Column{.gap = gap8, .across = Across::Stretch, .children = {fields, error}};
    }

    std::vector<Line> lines_{std::make_shared<NewStockLine>()};
    OldFormState form_{[this] { rebuild(); }, {}};
};

}  // namespace

Task<bool> openNewStockForm(Context from) {
    co_return (co_await showAdaptiveSheet<bool>(from, NewStockForm{}, {.dialogWidth = 640})).value_or(false);
}
