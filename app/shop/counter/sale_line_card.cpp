/*
 * Draws one line of a sale as a card: a summary that opens the line for editing when touched, a
 * remove button, the price field and the warranty button. The card keeps nothing of its own: it
 * reads a copy of the line and passes what the user does to the sale it points to. build() puts
 * the parts together, and summaryOf() uses the same completeness test for its colour, its hint and
 * its spoken label.
 */
#include "app/shop/counter/sale_line_card.h"

#include "app/kit/screen.h"
#include "app/kit/text_fields.h"
#include "app/shop/counter/line_warranty.h"
#include "app/shop/counter/stock_aids.h"
#include "app/shop/services/suppliers.h"

namespace {

// A product that isn't tracked by number, or a line whose numbers were waived, counts as complete.
// Otherwise the counts must match exactly: 2 numbers for a quantity of 3 is incomplete.
bool isLineImeiComplete(const BasketLine& line) {
    return !line.product.suiviImei || line.imeiWaived || line.imeis.size() == line.quantity;
}

// A missing name and one made only of spaces are treated alike, both giving "un autre vendeur".
QString sourceOf(const BasketLine& line) {
    const QString name = line.supplierName.value_or(QString{}).trimmed();
    return "Pris chez " + (name.isEmpty() ? "un autre vendeur" : afterChez(name));
}

QString numbersOf(const BasketLine& line) {
    return QString{"%1 IMEI sur %2"}.arg(line.imeis.size()).arg(line.quantity);
}

// Replaces the texts of the summary for a screen reader, so a fact added to summaryOf() has to be
// added here too.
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
    // For a single unit this row would only repeat the total. With 2 units at 150000 it shows both
    // factors, and the total beside it shows 300000.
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
    // The card is captured by value, because the tap comes after this function has returned and
    // its reference may be gone by then.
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
    // The error needs both the sale's wish to mark missing prices and a price below 1, so a new
    // line isn't marked while it is still being filled in. Submitting the price moves on to the
    // field for phone numbers.
    const View price =
        AmountInputField{.label = line.quantity < 2 ? "Prix de vente" : "Prix de vente (par appareil)",
                         .control = sale->fieldsOf(line).price,
                         .hint = "Ex. 150.000",
                         .error = marksMissingPrice && line.unitPrice < 1 ? "Indiquez le prix de vente." : "",
                         .onChanged = [sale = sale](auto&) { sale->typed(); },
                         .onSubmitted = [sale = sale] { sale->phones.field.focus(); }};
    const View summary =
        Row{.gap = gap4, .across = Across::Start, .children = {Expanded{summaryOf(*this, theme)}, remove}};
    const View top = Column{.children = {summary, Box{.padding = {gap8, 0}, .child = DeviceConditionSummary{line}}}};
    // An exchanged line has no price to type here, but its warranty can still be set.
    const View below =
        Box{.padding = {gap8, 0},
            .child = Column{.gap = gap16, .children = {isExchanged ? View{} : price, LineWarrantyButton{sale, line}}}};
    return Box{.padding = gap8,
               .fill = theme.card,
               .border = {theme.hairline},
               .radius = theme.cardRadius,
               .child = Column{.gap = gap8, .children = {top, below}}};
}
