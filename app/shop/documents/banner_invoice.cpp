/*
 * Draws an invoice as a printed form in the shop's brand colour. bannerInvoice reads the invoice
 * and picture into one TemplateInvoice, then hands over layout as the function that composes a
 * page from that form and a TemplatePage. The helpers each return a PdfPart or PdfCell and share
 * no mutable state, so the order on paper is simply the order of the lists in layout and
 * framedBlock. The settlement line, the remarks and the amount in words are added on the last page
 * alone, while the foot is built once and passed separately.
 */
#include "app/shop/documents/invoice_layouts.h"

#include <QPainter>

#include "app/core/phone_numbers.h"
#include "app/kit/theme.h"
#include "app/shop/documents/invoice_pdf.h"
#include "app/shop/documents/template_invoice.h"

namespace {

const QColor logoGround{"#212121"}, red{"#C62828"}, shade{"#EDEEF0"}, fieldLine{"#616161"};

// --- small marks

// A letter in a filled circle.
PdfCell badge(const QString& text, double diameter, const QColor& color) {
    // Height, corner radius and cell width all come from the diameter, which is what makes the box
    // a circle: 12 gives a radius of 6 and letters of size 6.
    const PdfStyle style{
        .size = diameter / 2, .isBold = true, .color = Qt::white, .align = Qt::AlignHCenter, .maxLines = 1};
    return {pdfBox({.radius = diameter / 2, .fill = color, .height = diameter}, pdfText(text, style)), diameter};
}

QString badgeOf(const SocialNetwork& network) {
    // The lookup is exact and case-sensitive. A type that isn't in the map, "Facebook" with a
    // capital for instance, gets "www".
    static const std::map<QString, QString> badges{{"facebook", "f"}, {"instagram", "IG"}, {"threads", "@"},
                                                   {"tiktok", "TT"},  {"snapchat", "S"},   {"whatsapp", "W"}};
    const auto known = badges.find(network.type);
    return known == badges.end() ? "www" : known->second;
}

// A text that runs upwards.
PdfCell upright(const QString& text, const PdfStyle& style) {
    // The text is laid out at its own measured width. Once turned, that length becomes the height
    // of the block, and the height of the line becomes the width of the cell.
    const double length = pdfTextWidth(text, style);
    const PdfBlock line = pdfText(text, style)(length);
    const auto draw = [line, length](QPainter& painter, QPointF topLeft) {
        painter.save();
        // Turning by -90 degrees makes the text run towards the top, so the origin first moves
        // down by the length. A text 60 long starts 60 below topLeft and ends level with it.
        // Without the shift it would be drawn above its cell.
        painter.translate(topLeft + QPointF{0, length});
        painter.rotate(-90);
        line.draw(painter, {});
        painter.restore();
    };
    // The width offered by the row is ignored, since the block was already laid out above.
    return {[length, draw](double) { return PdfBlock{length, draw}; }, line.height};
}

// --- the head

QImage cutTo(const QImage& picture, QSizeF area) {
    // Finds the largest rectangle with the shape of the area that fits in the picture, then
    // centres it, so that the image fills the area without being stretched. From 600 x 600 pixels
    // and an area of 92 x 86 it keeps 600 x 561, and about 20 rows go at the top and at the
    // bottom.
    QRect cut{{}, area.scaled(picture.size(), Qt::KeepAspectRatio).toSize()};
    cut.moveCenter(picture.rect().center());
    return picture.copy(cut);
}

PdfPart head(const TemplateInvoice& form) {
    constexpr QSizeF area{92, 86};
    // The picture may be null, and then nothing is cut. The dark box keeps its full height and
    // width all the same, so the names beside it don't move.
    const PdfPart logo = form.picture.isNull() ? pdfGap(0) : pdfImage(cutTo(form.picture, area), area);
    const auto line = [&form](const QString& text, double size, bool isItalic) {
        return pdfText(text, {.size = size,
                              .isBold = true,
                              .isItalic = isItalic,
                              .color = form.brand,
                              .align = Qt::AlignHCenter,
                              .maxLines = 1});
    };
    std::vector<PdfPart> names{line(invoiceShopName(form.invoice).toUpper(), 20, false)};
    // An empty subtitle adds no part, which leaves the shop's name alone in the column.
    if (!form.subtitle.isEmpty()) names.push_back(line(form.subtitle, 28, true));
    return pdfRow({{pdfBox({.radius = 14, .fill = logoGround, .height = area.height()}, logo), area.width()},
                   gapCell(8),
                   {pdfColumn(names)}});
}

// --- the framed block

PdfPart specialities(const TemplateInvoice& form) {
    std::vector<PdfPart> lines;
    for (const QString& line : form.specialities)
        lines.push_back(labelledText(line, {.size = 10, .color = form.brand, .align = Qt::AlignHCenter}));
    return pdfBox({.padding = {100, 6, 10, 2}}, pdfColumn(lines));
}

// The ways to pay, with boxes that are ticked by hand.
PdfPart payment(const TemplateInvoice& form) {
    // The bullet is a box of 3.5 by 3.5 with half of that as its radius, hence round. The box to
    // tick has a border and no fill.
    constexpr double dot = 3.5, box = 9;
    std::vector<PdfPart> lines{pdfText("MÉTHODE DE PAIEMENT", {.size = 8.5, .isBold = true})};
    for (const QString& mode : form.paymentModes)
        lines.insert(
            lines.end(),
            {pdfGap(2), pdfRow({{pdfBox({.radius = dot / 2, .fill = Qt::black, .height = dot}, pdfGap(0)), dot},
                                gapCell(5),
                                {pdfText(mode, {.size = 9, .maxLines = 1})},
                                {pdfBox({.border = {Qt::black, 0.8}, .height = box}, pdfGap(0)), box},
                                gapCell(6)},
                               Qt::AlignVCenter)});
    // The title stands under the last way to pay and is there even when paymentModes is empty. It
    // comes from invoiceTitle, so a cancelled document says so here.
    lines.push_back(pdfText(invoiceTitle(form.invoice), {.size = 14, .isBold = true, .maxLines = 1}));
    return pdfColumn(lines);
}

PdfPart networks(const TemplateInvoice& form) {
    std::vector<PdfPart> lines;
    // Without networks the column stays empty, but information still gives it a cell with its
    // share.
    for (const SocialNetwork& network : form.networks)
        lines.insert(lines.end(), {pdfGap(2), pdfRow({badge(badgeOf(network), 12, Qt::black),
                                                      gapCell(4),
                                                      {pdfText(network.text, {.size = 8.5, .maxLines = 1})}},
                                                     Qt::AlignVCenter)});
    return pdfColumn(lines);
}

PdfPart field(const QString& label, const QString& value) {
    // The line belongs to the value's cell, not to the text, so a field with an empty value still
    // offers a line to write on.
    const QPen line{fieldLine, 0.6};
    return pdfColumn({pdfRow({labelCell(label, {.size = 8.5, .isBold = true}),
                              gapCell(5),
                              {underlined(pdfText(value, {.size = 9, .maxLines = 1}), line)}},
                             Qt::AlignBottom),
                      pdfGap(3)});
}

// The client's name and number. The address is left empty, to be filled in by hand.
PdfPart customer(const FactureModel& invoice) {
    const ClientFacture known = invoiceCustomer(invoice).value_or(ClientFacture{});
    // simplified trims the name and reduces each run of spaces to one, so split makes no empty
    // parts between words. "one  two three" gives the first names "one two" and the last name
    // "three"; a single word goes to NOM and leaves PRÉNOMS blank. An empty name still splits into
    // one empty part, which is why takeLast has something to take.
    QStringList names = known.nom.value_or(QString{}).simplified().split(' ');
    const QString lastName = names.takeLast();
    const auto date = invoice.issueDate();
    return pdfColumn({field("DATE", date ? date->date().toString("dd / MM / yyyy") : QString{}),
                      field("PRÉNOMS", names.join(' ')), field("NOM", lastName),
                      field("TÉL :", formatPhone(known.telephone)), field("ADRESSE", {})});
}

PdfPart information(const TemplateInvoice& form) {
    // The bar's height is fixed at 76 and doesn't follow the columns beside it. The row is aligned
    // at the bottom, so they share a lower edge whatever their number of lines.
    const PdfPart bar = pdfBox({.fill = red, .height = 76}, pdfGap(0));
    const PdfPart row = pdfRow({{.part = payment(form), .share = 5},
                                gapCell(8),
                                {.part = networks(form), .share = 5},
                                {bar, 3.5},
                                gapCell(6),
                                {.part = customer(form.invoice), .share = 7}},
                               Qt::AlignBottom);
    return pdfBox({.padding = {8, 2, 8, 4}}, row);
}

PdfPart articles(const TemplateInvoice& form, const TemplatePage& page) {
    constexpr auto left = Qt::AlignLeft, middle = Qt::AlignHCenter, right = Qt::AlignRight;
    // The heading, the article rows and the vertical rules all use these same shares. A different
    // list in one of them would put the rules out of line with the texts.
    const std::vector<double> shares{2, 9, 3, 3};
    const RuledLine heading{.height = 20,
                            .shares = shares,
                            .aligns = {left, middle, middle, middle},
                            .style = {.size = 9.5, .isBold = true, .color = Qt::white, .maxLines = 1},
                            .fill = form.brand};
    RuledLine line{
        .height = 22, .shares = shares, .aligns = {middle, left, right, right}, .style = {.size = 8.5, .maxLines = 2}};
    std::vector<PdfPart> lines;
    for (const QStringList& texts : page.lines) {
        // The size is read before the row is added, so it is the row's index from 0: the first,
        // third and fifth rows are shaded. The count starts again on each page.
        line.fill = lines.size() % 2 == 0 ? shade : QColor{};
        lines.push_back(ruledLine(line, texts));
    }
    PdfPart body = columnsRuled(pdfColumn(lines), shares, QPen{Qt::black, 0.9});
    // Only the rows and their rules get the mark. The heading is added afterwards, outside it.
    if (!form.picture.isNull()) body = watermarked(body, pictureMark(form.picture, {160, 160}));
    return pdfColumn({ruledLine(heading, {"Q T É", "D É S I G N A T I O N", "P. UNIT.", "P. TOTAL"}), body});
}

PdfPart framedBlock(const TemplateInvoice& form, const TemplatePage& page) {
    // One constant serves as border width and padding, so the content begins where the border
    // ends. Changing only one of them would make them overlap or leave a gap.
    constexpr double line = 2;
    const PdfStyle number{.size = 13, .isBold = true, .color = red};
    return pdfBox({.padding = line, .radius = 16, .border = {form.brand, line}},
                  pdfColumn({specialities(form),
                             pdfBox({.padding = {150, 0, 0, 0}}, pdfText("N° " + form.invoice.numero, number)),
                             information(form), articles(form, page)}));
}

// --- below it

PdfPart totals(const TemplateInvoice& form, const TemplatePage& page) {
    const PdfStyle label{.size = 14, .isBold = true, .color = Qt::white, .align = Qt::AlignHCenter},
        amount{.size = 13, .isBold = true, .align = Qt::AlignRight, .isOneLine = true};
    // The label's cell is as wide as the word plus 24, which is the horizontal padding of 12 on
    // both sides. The two numbers have to change together, or the word no longer fits its single
    // cell width.
    return pdfRow(
        {{.part = pdfGap(0), .share = 5},
         {pdfBox({.padding = {12, 4}, .fill = Qt::black}, pdfText("TOTAL", label)), pdfTextWidth("TOTAL", label) + 24},
         {.part = pdfBox({.padding = {10, 5}, .fill = mixed(form.brand, Qt::white, 0.14)},
                         pdfText(totalText(form, page), amount)),
          .share = 6}},
        Qt::AlignVCenter);
}

PdfPart closing(const TemplateInvoice& form) {
    std::vector<PdfPart> lines;
    // Remarks are optional and kept to a width of 270. The amount in words follows in either case,
    // so the column beside the upright label is not left empty.
    if (!form.remarks.isEmpty())
        lines = {pdfRow({{pdfText(form.remarks, {.size = 8, .isItalic = true}), 270}}), pdfGap(8)};
    lines.push_back(amountInWordsRow(sumLead(form.invoice), {.size = 10, .isItalic = true}, form.invoice));
    return pdfRow({upright("REMARQUES", {.size = 9, .isBold = true, .color = red}), gapCell(6), {pdfColumn(lines)}});
}

PdfPart foot(const TemplateInvoice& form) {
    std::vector<PdfCell> address{
        badge("T", 20, form.brand),
        gapCell(8),
        {pdfText("Adresse : " + shopAddressLine(form.invoice),
                 {.size = 11.5, .isBold = true, .isItalic = true, .color = form.brand, .align = Qt::AlignHCenter})}};
    // The number and its badge are added as a group, so without a number the address has the row
    // to itself.
    if (!form.whatsApp.isEmpty())
        address.insert(address.end(), {gapCell(8), badge("W", 26, red), gapCell(10),
                                       labelCell(form.whatsApp, {.size = 17, .isBold = true, .isOneLine = true})});
    std::vector<PdfPart> lines{pdfGap(8), pdfRow(address, Qt::AlignVCenter)};
    // The note goes in front of the gap of 8, which then separates it from the address row.
    if (!form.footNote.isEmpty())
        lines.insert(lines.begin(), pdfText(form.footNote, {.size = 11, .isBold = true, .isItalic = true}));
    return pdfColumn(lines);
}

PdfPart layout(const TemplateInvoice& form, const TemplatePage& page) {
    std::vector<PdfPart> parts{head(form), pdfGap(2), framedBlock(form, page), pdfGap(6), totals(form, page)};
    // page.isLast() keeps the closing parts from being repeated when the articles run over several
    // pages. The totals above are placed on each page and take their text from totalText, which is
    // given the page.
    if (page.isLast()) parts.insert(parts.end(), {settlementLine(form.invoice), pdfGap(4), closing(form)});
    return pdfColumn(parts);
}

}  // namespace

PdfDocument bannerInvoice(const FactureModel& invoice, const QImage& picture) {
    const TemplateInvoice form = readTemplate(invoice, picture);
    // layout is passed as a plain function and captures nothing, so whatever a page needs has to
    // be in the TemplateInvoice or the TemplatePage.
    return templateDocument(form, {26, 22}, layout, foot(form));
}
