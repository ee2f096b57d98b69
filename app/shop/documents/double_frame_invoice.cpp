/*
 * Draws an invoice like a page from an invoice book: a head, a line with date and number, the
 * customer, then the articles in two nested borders over a faint mark. doubleFrameInvoice reads
 * the template once and passes layout, which composes a page. form.hasHeadPicture decides in two
 * places: with such a picture, it serves as head and as watermark; without it, sign draws both, at
 * different sizes. The closing lines appear on the last page alone, and the foot is an empty gap.
 */
#include "app/shop/documents/invoice_layouts.h"

#include <QRegularExpression>

#include "app/core/phone_numbers.h"
#include "app/kit/text_format.h"
#include "app/shop/documents/invoice_pdf.h"
#include "app/shop/documents/template_invoice.h"

namespace {

const QColor red{"#B71C1C"};

// The first word of the shop's name: "Diallo_Phone Center" becomes DIALLO.
QString shopWord(const FactureModel& invoice) {
    // An underscore counts as a separator just as white space does. A name that has neither is
    // used whole.
    static const QRegularExpression parting{"[_\\s]"};
    return invoiceShopName(invoice).section(parting, 0, 0).toUpper();
}

// --- the head

struct SignSizes {
    // picture is the side of a square, the other two are font sizes. The head uses 52, 30 and 15,
    // the watermark 60, 40 and 18.
    double picture, word, subtitle;
};

// The shop's logo, word and subtitle.
PdfPart sign(const TemplateInvoice& form, const SignSizes& sizes) {
    const auto line = [&form](const QString& text, double size) {
        return pdfText(text,
                       {.size = size, .isBold = true, .color = form.brand, .align = Qt::AlignHCenter, .maxLines = 1});
    };
    std::vector<PdfPart> texts{line(shopWord(form.invoice), sizes.word)};
    if (!form.subtitle.isEmpty()) texts.push_back(line(form.subtitle, sizes.subtitle));
    std::vector<PdfCell> cells{{pdfColumn(texts)}};
    // The picture and its gap go in front of the texts as a pair, so without a picture no gap is
    // left at the start of the row.
    if (!form.picture.isNull())
        cells.insert(cells.begin(),
                     {{pdfImage(form.picture, {sizes.picture, sizes.picture}), sizes.picture}, gapCell(6)});
    return pdfRow(cells, Qt::AlignVCenter);
}

PdfPart head(const TemplateInvoice& form) {
    const PdfStyle style{.size = 10, .isBold = true, .color = form.brand, .align = Qt::AlignRight};
    PdfStyle larger = style;
    larger.size = 12;
    std::vector<PdfPart> lines;
    for (const QString& line : form.specialities) lines.push_back(pdfText(line, larger));
    lines.push_back(pdfGap(4));
    // A shop without phones gets no "Tél. :" label standing alone.
    if (!form.phones.isEmpty()) lines.push_back(pdfText("Tél. : " + form.phones, style));
    lines.push_back(pdfText(shopAddressLine(form.invoice), style));
    // A head picture replaces the whole sign, the shop's word and subtitle included. The contact
    // lines on the right are the same in both cases.
    return pdfRow(
        {{form.hasHeadPicture ? pdfImage(form.picture, {220, 110}) : sign(form, {52, 30, 15})}, {pdfColumn(lines)}});
}

PdfPart identity(const TemplateInvoice& form) {
    const auto date = form.invoice.issueDate();
    const PdfPart day = pdfText(date ? date->date().toString("dd/MM/yyyy") : QString{}, {.size = 10});
    // The empty cell in the middle has no width of its own and separates the date from the title
    // and number. Without an issue date, the underlined cell of 120 stays blank.
    return pdfRow({labelCell("Date : ", {.size = 10, .isBold = true}),
                   {underlined(day), 120},
                   {pdfGap(0)},
                   labelCell(invoiceTitle(form.invoice), {.size = 17, .isBold = true, .color = form.brand}),
                   gapCell(30),
                   labelCell("N° " + form.invoice.numero, {.size = 15, .isBold = true, .color = red})},
                  Qt::AlignBottom);
}

PdfPart customer(const FactureModel& invoice) {
    const ClientFacture known = invoiceCustomer(invoice).value_or(ClientFacture{});
    constexpr QChar leftToRight{0x200E};  // without this mark, an Arabic name in front reverses the number
    // An empty phone is passed on without the mark, because the mark alone would make it a text
    // that isn't empty.
    const QString phone = formatPhone(known.telephone);
    // "DOIT" says that the customer still owes, so it is printed only while the invoice isn't
    // fully paid. A space takes its place otherwise.
    return pdfRow({labelCell("M./Mme ", {.size = 10}),
                   {underlined(pdfText(joinKnown({known.nom, phone.isEmpty() ? phone : leftToRight + phone}),
                                       {.size = 10, .maxLines = 1}))},
                   labelCell(invoice.isFullyPaid() ? " " : " DOIT", {.size = 10})},
                  Qt::AlignBottom);
}

// --- the frame

PdfPart totalRow(const TemplateInvoice& form, const TemplatePage& page) {
    const PdfStyle label{.size = 13, .isBold = true, .color = form.brand, .align = Qt::AlignHCenter},
        amount{.size = 12, .isBold = true, .align = Qt::AlignRight, .isOneLine = true};
    // The shares 11 and 6 are sums of the article columns: 3 + 8 for quantity and designation, 3 +
    // 3 for the two prices. This keeps the rule between label and amount in line with the one
    // above it, so the numbers must follow any change there.
    return pdfRow(
        {{.part = pdfBox({.height = 30}, pdfText("T O T A L", label)), .share = 11},
         {.part = pdfBox({.padding = {6, 0}, .height = 30}, pdfText(totalText(form, page), amount)), .share = 6}});
}

PdfPart articles(const TemplateInvoice& form, const TemplatePage& page) {
    constexpr auto left = Qt::AlignLeft, middle = Qt::AlignHCenter, right = Qt::AlignRight;
    const QPen brandLine{form.brand, 1.2};
    const std::vector<double> shares{3, 8, 3, 3};
    const RuledLine heading{.height = 22,
                            .shares = shares,
                            .aligns = {middle, middle, middle, middle},
                            .style = {.size = 10, .isBold = true, .color = form.brand, .maxLines = 1}};
    const RuledLine line{
        .height = 25, .shares = shares, .aligns = {middle, left, right, right}, .style = {.size = 8.5, .maxLines = 2}};
    std::vector<PdfPart> lines{
        underlined(ruledLine(heading, {"Quantité", "D é s i g n a t i o n", "P. Unitaire", "P. Total"}), brandLine)};
    // The heading is already in lines, so the size equals the row's number counted from 1. With
    // three articles it reads 1, 2 and 3, and the third row gets the solid brand line that closes
    // the table, while the first two get the dotted one.
    for (const QStringList& texts : page.lines)
        lines.push_back(underlined(ruledLine(line, texts), lines.size() == page.lines.size() ? brandLine : dottedLine));
    return pdfColumn(
        {columnsRuled(pdfColumn(lines), shares, brandLine), columnsRuled(totalRow(form, page), {11, 6}, brandLine)});
}

PdfPart framed(const TemplateInvoice& form, PdfPart part) {
    constexpr double outer = 1.5, space = 2, inner = 1.2;
    Watermark mark =
        form.hasHeadPicture ? pictureMark(form.picture, {280, 140}) : Watermark{sign(form, {60, 40, 18}), 280};
    // Set after the choice above, so that both kinds of mark are equally faint and tilted.
    mark.opacity = 0.18;
    mark.degrees = 18;
    // Each padding covers at least its own border: 1.2 for the inner frame, and 1.5 + 2 for the
    // outer one, which leaves a space of 2 between them. The mark is laid on the inner frame,
    // inside the outer.
    const PdfPart within = pdfBox({.padding = inner, .border = {form.brand, inner}}, std::move(part));
    return pdfBox({.padding = outer + space, .border = {form.brand, outer}}, watermarked(within, mark));
}

// ---

PdfPart remarks(const QString& text) {
    PdfStyle style{.size = 9.5, .align = Qt::AlignHCenter};
    // A text that starts with "NB", in capitals, goes to labelledText in the normal weight. Any
    // other is printed bold as a whole.
    if (text.startsWith(u"NB")) return labelledText(text, style);
    style.isBold = true;
    return pdfText(text, style);
}

PdfPart layout(const TemplateInvoice& form, const TemplatePage& page) {
    std::vector<PdfPart> parts{head(form),
                               pdfGap(14),
                               identity(form),
                               pdfGap(12),
                               customer(form.invoice),
                               pdfGap(4),
                               framed(form, articles(form, page))};
    // What settles the whole invoice belongs after the last article, so it isn't repeated on
    // earlier pages.
    if (page.isLast())
        parts.insert(parts.end(), {settlementLine(form.invoice), pdfGap(12),
                                   amountInWordsRow(sumLead(form.invoice), {.size = 10}, form.invoice), pdfGap(12),
                                   remarks(form.remarks)});
    return pdfColumn(parts);
}

}  // namespace

PdfDocument doubleFrameInvoice(const FactureModel& invoice, const QImage& picture) {
    return templateDocument(readTemplate(invoice, picture), {34, 26}, layout, pdfGap(0));
}
