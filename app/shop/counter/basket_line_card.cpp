/*
 * Draws one basket line as a card that folds open. The header sums up the line and toggles it; the
 * details below hold the quantity, price, device numbers, warranty and removal. Nothing is edited
 * in the card itself: each control calls the OpenSale behind the pointer, which holds the draft
 * and the text controls, while the card works from a copy of the line. The sale must therefore
 * outlive the card and the callbacks that it hands out.
 */
#include "app/shop/counter/basket_line_card.h"

#include "app/kit/device_number_field.h"
#include "app/kit/screen.h"
#include "app/kit/text_fields.h"
#include "app/shop/counter/line_warranty.h"
#include "engine/views/scroll.h"
#include "engine/views/stage.h"

// Splits the storage off the label. With a storage of 128 and no unit, the storage text is "128
// Go", so "Modèle 128 Go noir" becomes "Modèle noir": 7 characters go, the text and the space
// before it. If the label does not contain that text, the name stays whole and the storage is
// still returned.
ProductTitle titleOf(const ProduitModel& product) {
    ProductTitle title{formatProductLabel(product)};
    if (!product.stockage) return title;
    title.storage = QString{"%1 %2"}.arg(*product.stockage).arg(product.uniteStockage.value_or("Go"));
    if (const auto at = title.name.indexOf(" " + title.storage); at >= 0)
        title.name.remove(at, title.storage.size() + 1);
    return title;
}

namespace {

// The line is dense, so a field gets more room below it only while an error stands there.
View roomy(const QString& error, View field) {
    return Box{.padding = {0, 0, 0, error.isEmpty() ? 0 : gap12}, .child = std::move(field)};
}

// The field for the number of one of the line's devices.
struct BasketLineImeiField {
    OpenSale* sale;
    TextControl text;
    // Counts from 0; the mark on screen adds 1, so the first field shows "#1".
    int index;
    std::optional<DeviceCode> code;

    View build(Context& context) const {
        const QString number = normalizeDeviceIdentifier(text.text());
        // Below 15 characters the number counts as still being typed and shows no error. From the
        // fifteenth on it is checked, after normalising, so the spelling in the field does not
        // matter here.
        const QString error = number.size() < 15 ? QString{} : validateImeiOrSerial(number, code);
        const QString mark = QString{"#%1"}.arg(index + 1);
        const View input = TextInput{.field = {.control = text,
                                               .hint = "Scannez ou tapez l’IMEI",
                                               .spokenLabel = "IMEI " + mark,
                                               .formatters = deviceNumberFormatters(code),
                                               .onChanged = [sale = sale](auto&) { sale->typed(); }},
                                     .leading = Text{mark, {.color = themeOf(context).mutedText, .equalFigures = true}},
                                     .hasFailed = !error.isEmpty()};
        return roomy(error, FieldWithError{.field = input, .error = error});
    }
};

// Turns half a circle between folded and open. It takes no input, so that a tap on it reaches the
// header around it.
View chevron(bool isOpen, const QColor& color) {
    return Eased<double>{isOpen ? 180.0 : 0.0,
                         [color](double turn) -> View {
                             return Layer{.turn = turn, .takesInput = false, .child = Icon{"chevron-down", 16, color}};
                         },
                         150ms};
}

View quantityOf(const BasketLineCard& card) {
    const qint64 quantity = card.line.quantity;
    const auto step = [&card](const char* icon, const char* label, int by) -> View {
        // The card is copied into this callback, which runs long after the build. The outer lambda
        // may hold a reference because it is only called while quantityOf runs.
        const auto change = [card, by] {
            card.sale->changeLine(card.line, [by](BasketLine& line) { changeQuantity(line, by); });
        };
        // The button has no action if the step would bring the quantity to 0 or less: at 1,
        // "minus" is off. A line leaves the basket through its own button in the details, not by
        // counting down.
        return IconOnlyButton{.icon = icon,
                              .label = label,
                              .look = ButtonLook::Outline,
                              .onTap = actionIf(card.line.quantity + by > 0, change)};
    };
    const TextStyle figure{.weight = 600, .align = TextAlign::Center, .equalFigures = true};
    const View steps = Row{.children = {step("minus", "Un de moins", -1),
                                        Box{.minWidth = 36, .child = Text{formatCount(quantity), figure}},
                                        step("plus", "Un de plus", 1)}};
    return Box{.width = 3 * 36, .child = FieldWithError{.label = "Quantité", .field = steps}};
}

// In an exchange the price field gives way to a sentence, so no unit price can be typed and no
// missing price is marked.
View priceOf(const BasketLineCard& card) {
    if (card.isExchanged)
        return FieldWithError{.label = "Prix unitaire",
                              .field = Text{"Échange : seul compte ce que le client ajoute."}};
    // A price of 0 counts as missing, but is only marked once the sale asks for it, so a line just
    // added does not start out with an error.
    const QString error = card.marksMissingPrice && card.line.unitPrice < 1 ? "Indiquez le prix de vente." : "";
    return roomy(error, AmountInputField{.label = "Prix unitaire",
                                         .control = card.sale->fieldsOf(card.line).price,
                                         .hint = "Ex. 360.000",
                                         .error = error,
                                         .onChanged = [sale = card.sale](auto&) { sale->typed(); },
                                         .onSubmitted = [sale = card.sale] { sale->phones.field.focus(); }});
}

View headerOf(const BasketLineCard& card, const Theme& theme, std::function<void()> toggle) {
    const BasketLine& line = card.line;
    const auto [name, storage] = titleOf(line.product);
    const TextStyle muted{.size = theme.text.small, .color = theme.mutedText};
    // The non-breaking space keeps a storage such as "128 Go" together when the title wraps. The
    // two ordinary spaces before it are where the line may break. The text is copied first because
    // replace changes it in place.
    const View title = Paragraph{{{name},
                                  {storage.isEmpty() ? QString{} : "  " + QString{storage}.replace(' ', QChar::Nbsp),
                                   {.weight = 400, .color = theme.mutedText}}},
                                 {.weight = 600, .maxLines = 2, .lineHeight = 1.3}};
    const qsizetype numbers = line.imeis.size();
    // Only products tracked by IMEI get the badge. With 1 number for 2 devices it reads "IMEI 1/2"
    // in the destructive colour, and turns to the accent colour at 2/2.
    const View tag = !line.product.suiviImei ? View{}
                                             : AppBadge{QString{"IMEI %1/%2"}.arg(numbers).arg(line.quantity),
                                                        numbers >= line.quantity ? theme.accent : theme.destructive};
    const View below =
        Wrap{.gap = gap8,
             .rowGap = 2,
             .children = {Text{formatCount(line.quantity) + " × " + formatMoney(line.unitPrice), muted}, tag}};
    const View content = Row{.gap = gap8,
                             .children = {Icon{lookOf(kindOf(line.product)).icon, 18, theme.mutedText},
                                          Expanded{Column{.gap = 2, .children = {title, below}}},
                                          Text{formatMoney(line.quantity * line.unitPrice),
                                               {.weight = 700, .maxLines = 1, .equalFigures = true}},
                                          chevron(card.isOpen, theme.mutedText)}};
    // The radius is 1 less than the card's because build insets the content by 1, which keeps the
    // two curves parallel.
    return Tap{.onTap = toggle,
               .spokenLabel = (card.isOpen ? "Replier " : "Déplier ") + formatProductLabel(line.product),
               .radius = theme.controlRadius - 1,
               .child = Box{.padding = {gap12, gap8}, .child = content}};
}

View detailsOf(const BasketLineCard& card) {
    const BasketLine& line = card.line;
    Column parts{.gap = gap8, .children = {}};
    parts.children.push_back(
        Row{.gap = gap16, .across = Across::Start, .children = {quantityOf(card), Expanded{priceOf(card)}}});
    if (line.product.suiviImei) {
        Column numbers{.gap = gap8};
        numbers.children.push_back(
            SectionCaption{QString{"IMEI (%1/%2 saisis)"}.arg(line.imeis.size()).arg(line.quantity)});
        // There is one field for each text control that the sale holds for this line, so their
        // number follows the sale's fields and not the quantity directly. The index only serves
        // the marks.
        for (int index = 0; const TextControl& text : card.sale->fieldsOf(line).numbers)
            numbers.children.push_back(BasketLineImeiField{card.sale, text, index++, codeAskedOf(line.product)});
        parts.children.push_back(numbers);
    }
    constexpr double besideText = 10;  // it lines up with the fields on either side
    const View remove = Box{.padding = {-besideText, 0},
                            .child = AppButton{.label = "Retirer du panier",
                                               .look = ButtonLook::DestructiveGhost,
                                               .size = ButtonSize::Small,
                                               .icon = "trash-2",
                                               .onTap = [card] { card.sale->remove(card.line); }}};
    parts.children.push_back(
        Wrap{.gap = gap8, .along = Along::Spread, .children = {LineWarrantyButton{card.sale, line}, remove}});
    return Box{.padding = {gap12, gap4, gap12, gap8}, .child = parts};
}

}  // namespace

View BasketLineCard::build(Context& context) const {
    const Theme& theme = themeOf(context);
    // Sale, line and context are captured by value, since this view may be rebuilt before the tap
    // comes.
    const auto toggle = [sale = sale, line = line, context] {
        sale->toggle(line);
        // The details do not exist until the next frame is built, so scrolling at once would go by
        // the folded height. By then the card may have been removed, hence the check before it is
        // revealed.
        context.part()->stage().afterFrame([context] {
            if (context.isShown()) reveal(*context.part());
        });
    };
    // A folded card builds no details at all, so their fields exist on screen only while it is
    // open.
    const Column card{.children = {headerOf(*this, theme, toggle), isOpen ? detailsOf(*this) : View{}}};
    return Box{
        .padding = 1, .fill = theme.card, .border = {theme.hairline}, .radius = theme.controlRadius, .child = card};
}
