#include "app/shop/counter/sale_line_card.h"

#include "app/kit/chips.h"
#include "app/kit/form_sheet.h"
#include "app/kit/screen.h"
#include "app/shop/counter/stock_aids.h"
#include "app/shop/services/suppliers.h"

namespace {

bool isLineImeiComplete(const BasketLine& line) {
    return !line.product.suiviImei || line.imeiWaived || line.imeis.size() == line.quantity;
}

QString sourceOf(const BasketLine& line) {
    const QString name = line.supplierName.value_or(QString{}).trimmed();
    return "Pris chez " + (name.isEmpty() ? "un autre vendeur" : afterChez(name));
}

QString numbersOf(const BasketLine& line) {
    return QString{"%1 IMEI sur %2"}.arg(line.imeis.size()).arg(line.quantity);
}

QString spokenForm(const BasketLine& line) {
    QStringList texts{"Modifier " + formatProductLabel(line.product),
                      formatCount(line.quantity) + " fois " + formatMoney(line.unitPrice),
                      "total " + formatMoney(line.quantity * line.unitPrice)};
    if (line.offStock) texts << "pris chez un autre vendeur";
    if (line.product.suiviImei) texts << numbersOf(line);
    if (!isLineImeiComplete(line)) texts << "à compléter";
    return texts.join(", ");
}

View summaryOf(const SaleLineCard& card, const Theme& theme) {
    const BasketLine& line = card.line;
    const TextStyle secondary{.size = theme.text.small, .color = theme.mutedText, .maxLines = 2};
    Column texts{.gap = 2, .children = {Text{formatProductLabel(line.product), {.weight = 600, .maxLines = 2}}}};
    if (line.quantity > 1)
        texts.children.push_back(Text{formatCount(line.quantity) + " × " + formatMoney(line.unitPrice), secondary});
    if (line.offStock) texts.children.push_back(Text{sourceOf(line), secondary});
    if (line.product.suiviImei) {
        const bool isComplete = isLineImeiComplete(line);
        texts.children.push_back(
            Text{numbersOf(line) + (isComplete ? "" : " · toucher pour compléter"),
                 {.size = theme.text.small, .weight = 500, .color = isComplete ? theme.accent : theme.destructive}});
    }
    const View total =
        Text{formatMoney(line.quantity * line.unitPrice), {.weight = 700, .maxLines = 1, .equalFigures = true}};
    return Tap{.onTap = [card] { card.sale->edit(card.line); },
               .spokenLabel = spokenForm(line),
               .hidesChildText = true,
               .radius = theme.controlRadius,
               .child = Box{.padding = gap8,
                            .child = Row{.gap = gap12, .across = Across::Start, .children = {Expanded{texts}, total}}}};
}

}  // namespace

View SaleLineCard::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const View remove = IconOnlyButton{.icon = "x",
                                       .label = "Retirer " + formatProductLabel(line.product),
                                       .size = ButtonSize::Small,
                                       .onTap = [card = *this] { card.sale->remove(card.line); }};
    const View price =
        AmountInputField{.label = line.quantity < 2 ? "Prix de vente" : "Prix de vente (par appareil)",
                         .control = sale->fieldsOf(line).price,
                         .hint = "Ex. 150.000",
                         .error = marksMissingPrice && line.unitPrice < 1 ? "Indiquez le prix de vente." : "",
                         .onChanged = [sale = sale](auto&) { sale->typed(); }};
    const View summary =
        Row{.gap = gap4, .across = Across::Start, .children = {Expanded{summaryOf(*this, theme)}, remove}};
    const View top = Column{.children = {summary, Box{.padding = {gap8, 0}, .child = DeviceConditionSummary{line}}}};
    const View below =
        Box{.padding = {gap8, 0},
            .child = Column{.gap = gap16, .children = {isExchanged ? View{} : price, LineWarrantyButton{sale, line}}}};
    return Box{.padding = gap8,
               .fill = theme.card,
               .border = {theme.hairline},
               .radius = theme.cardRadius,
               .child = Column{.gap = gap8, .children = {top, below}}};
}

// --- Warranty

namespace {

constexpr std::pair<const char*, const char*> kinds[] = {
    {"hors_ecran", "Tout sauf écran"}, {"ecran", "Écran"}, {"totale", "Totale"}};
constexpr std::pair<qint64, const char*> durations[] = {{30, "1 mois"}, {60, "2 mois"}, {90, "3 mois"}, {365, "1 an"}};

struct WarrantySheet {
    std::optional<LineWarranty> now;
    QString product;
    class State;
};

class WarrantySheet::State : public ViewState<WarrantySheet> {
    void opened() override {
        for (const auto& [days, label] : durations)
            if (view().now && view().now->days == days) days_ = days;
    }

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
            .fields = {Text{"Tout sauf l’écran, offerte."}, FieldWithError{.label = "Durée", .field = choices}, none},
            .saveLabel = "Valider",
            .onSave = [this] {
                close(LineWarranty{"hors_ecran", days_});
            }};
    }

    qint64 days_ = 30;
};

Task<void> changeWarranty(Context from, LineWarrantyButton button) {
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
