/*
 * Lets the user give a line a free warranty, change it or take it away, and puts it into words.
 * The button opens a sheet with the line's present warranty; the answer goes back into the sale
 * through changeLine. The tables of kinds and durations serve the label, and the durations also
 * serve the sheet's choices.
 */
#include "app/shop/counter/line_warranty.h"

#include "app/kit/chips.h"
#include "app/kit/form_sheet.h"
#include "app/kit/screen.h"
#include "engine/views/tab_stops.h"

namespace {

// The sheet gives out just the first kind. The others are here so that a warranty that already has
// one of these codes can be named.
constexpr std::pair<const char*, const char*> kinds[] = {
    {"hors_ecran", "Tout sauf écran"}, {"ecran", "Écran"}, {"totale", "Totale"}};
constexpr std::pair<qint64, const char*> durations[] = {{30, "1 mois"}, {60, "2 mois"}, {90, "3 mois"}, {365, "1 an"}};

struct WarrantySheet {
    std::optional<LineWarranty> now;
    QString product;
    class State;
};

class WarrantySheet::State : public ViewState<WarrantySheet> {
    // A present duration that isn't among the four leaves the choice at 30 days.
    void opened() override {
        for (const auto& [days, label] : durations)
            if (view().now && view().now->days == days) days_ = days;
    }

    // The two layers of optional mean different things: a WarrantyChoice without a warranty
    // removes it, whereas no WarrantyChoice at all makes changeWarranty leave the line as it is.
    void close(std::optional<LineWarranty> warranty) { closeOverlay(context(), WarrantyChoice{std::move(warranty)}); }

    View build(Context&) override {
        Wrap choices{.gap = gap8, .rowGap = gap8};
        for (const auto& [days, label] : durations)
            choices.children.push_back(ChoicePill{.label = label,
                                                  .isSelected = days == days_,
                                                  .onTap = [this, days = days] { days_ = days, rebuild(); }});
        const View none =
            !view().now ? View{} : AppButton{.label = "Sans garantie", .look = ButtonLook::Ghost, .onTap = [this] {
                                                 close(std::nullopt);
                                             }};
        return FormSheet{
            .title = "Garantie",
            .subtitle = view().product,
            .fields = {Text{"Tout sauf l’écran, offerte."},
                       FieldWithError{.label = "Durée", .field = TabGroup{.child = choices, .isChoice = true}}, none},
            .saveLabel = "Valider",
            .onSave = [this] {
                close(LineWarranty{"hors_ecran", days_});
            }};
    }

    qint64 days_ = 30;
};

Task<void> changeWarranty(Context from, LineWarrantyButton button) {
    // The button is taken by value, since this goes on long after the build that made it. Its line
    // is a copy too; changeLine finds the present one by its key and does nothing if that is gone.
    const auto choice = co_await openWarrantySheet(from, button.line.warranty, formatProductLabel(button.line.product));
    if (!choice || !from.isShown()) co_return;
    button.sale->changeLine(button.line, [&](BasketLine& line) { line.warranty = choice->warranty; });
}

}  // namespace

Task<std::optional<WarrantyChoice>> openWarrantySheet(Context from, std::optional<LineWarranty> now, QString product) {
    return showAdaptiveSheet<WarrantyChoice>(std::move(from), WarrantySheet{std::move(now), std::move(product)},
                                             {.guardsInput = false});
}

QString formatWarrantyLabel(const LineWarranty& warranty) {
    // Codes and durations outside the tables are shown as they are: type "ecran" with 45 days
    // reads "Garantie écran · 45 jours".
    QString kind = warranty.type, time = QString{"%1 jours"}.arg(warranty.days);
    for (const auto& [code, label] : kinds)
        if (warranty.type == code) kind = QString{label}.toLower();
    for (const auto& [days, label] : durations)
        if (warranty.days == days) time = label;
    return "Garantie " + kind + " · " + time;
}

View LineWarrantyButton::build(Context& context) const {
    constexpr double besideIcon = 10;  // this lines up the text with the fields
    const View button =
        AppButton{.label = line.warranty ? formatWarrantyLabel(*line.warranty) + " · offerte" : "Ajouter une garantie",
                  .look = ButtonLook::Ghost,
                  .size = ButtonSize::Small,
                  .icon = "shield-check",
                  .onTap = [context, button = *this] { start(changeWarranty(context, button)); }};
    return Box{.padding = {-besideIcon, 0, 0, 0}, .child = button};
}
