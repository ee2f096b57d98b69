/*
 * Builds the printable document for shops without a template: a head with the shop, the invoice's
 * identity and the client, then the table of articles, the totals, the sum in words and the notes.
 * plainInvoice reads the shop's brand colour once and hands it to the helpers that tint something.
 * The helpers return parts, and plainInvoice puts these in reading order into the document's
 * strips. Nothing is kept between calls. The foot goes in as a function, since the number of pages
 * isn't known while the strips are being collected.
 */
#include "app/shop/documents/invoice_layouts.h"

#include "app/core/phone_numbers.h"
#include "app/kit/screen.h"
#include "app/shop/documents/invoice_pdf.h"

namespace {

const QColor captionGrey{"#757575"}, textGrey{"#616161"}, boxGrey{"#F5F5F5"}, headingGrey{"#EEEEEE"},
    lineGrey{"#BDBDBD"};

// The name has its line in any case. An address or a phone that is empty adds no line at all, so
// that no blank line is left in the block.
PdfPart shopBlock(const FactureModel& invoice) {
    std::vector<PdfPart> lines{pdfText(invoiceShopName(invoice), {.size = 16, .isBold = true})};
    const QString address = shopAddressLine(invoice), phone = invoiceShopPhone(invoice);
    if (!address.isEmpty()) lines.push_back(pdfText(address, {.size = 9}));
    if (!phone.isEmpty()) lines.push_back(pdfText("Tél. " + phone, {.size = 9}));
    return pdfColumn(lines);
}

PdfPart identityBlock(const FactureModel& invoice) {
    std::vector<PdfPart> lines{pdfText(invoiceTitle(invoice), {.size = 14, .isBold = true, .align = Qt::AlignRight}),
                               pdfText(invoice.numero, {.size = 10, .align = Qt::AlignRight})};
    // An invoice without an issue date gets two lines here instead of three.
    if (const auto date = invoice.issueDate())
        lines.push_back(pdfText(formatLongDateFr(date), {.size = 9, .color = textGrey, .align = Qt::AlignRight}));
    return pdfColumn(lines);
}

PdfPart plainHeader(const FactureModel& invoice, const QImage& picture) {
    constexpr double side = 56, gap = 12;
    std::vector<PdfCell> cells;
    // The cell is wider than the picture, 56 + 12 = 68, which keeps the shop's text 12 away from
    // it. Without a picture the cell is left out, and the text starts at the margin.
    if (!picture.isNull()) cells.push_back({pdfImage(picture, {side, side}), side + gap});
    cells.push_back({.part = shopBlock(invoice), .share = 2});
    cells.push_back({.part = identityBlock(invoice), .share = 1});
    return pdfRow(cells);
}

PdfPart ruleBelowHeader(const std::optional<QColor>& brand) {
    // Both ways take up the same height, 10 + 2 + 12 = 24, so the client box stands at the same
    // place with or without a brand colour.
    return brand ? pdfColumn({pdfGap(10), pdfRule(2, *brand), pdfGap(12)}) : pdfGap(24);
}

PdfPart plainClientBox(const FactureModel& invoice) {
    std::vector<PdfPart> lines{pdfText("Client", {.size = 8, .isBold = true, .color = captionGrey}), pdfGap(2),
                               pdfText(invoice.recipientName(), {.size = 11})};
    // The name above comes from recipientName() and needs no customer. The phone needs both a
    // customer and a number, and the customer is tested first because the number is read through
    // it.
    if (const auto& customer = invoiceCustomer(invoice); customer && customer->telephone)
        lines.push_back(pdfText(formatPhone(customer->telephone), {.size = 9, .color = textGrey}));
    return pdfBox({.padding = 10, .radius = 4, .fill = boxGrey}, pdfColumn(lines));
}

std::vector<PdfStrip> plainLinesTable(const FactureModel& invoice, const std::optional<QColor>& brand) {
    // A table with nothing but its heading would look like an invoice for nothing, so a single
    // strip with a sentence takes its place. The caller gets a list of strips either way.
    if (invoice.articles.empty())
        return {{pdfText("Le détail des lignes n’est pas disponible.", {.size = 9, .color = captionGrey})}};
    PdfTable table{.columns = {{"Article", 3},
                               {"IMEI", 2},
                               {"Qté", 1, Qt::AlignHCenter},
                               {"Prix unit.", 2, Qt::AlignRight},
                               {"Total", 2, Qt::AlignRight}},
                   .headingStyle = {.size = 9, .isBold = true},
                   .style = {.size = 9},
                   .headingFill = brand ? mixed(*brand, Qt::white, 0.12) : headingGrey};
    // The five texts must stand in the order of the columns above. An IMEI that is absent and one
    // that is empty both become "-", so the optional is dereferenced only where it holds a text.
    for (const ArticleFacture& article : invoice.articles)
        table.rows.push_back({articleText(article), article.imei.value_or("").isEmpty() ? "-" : *article.imei,
                              QString::number(article.quantite), pdfAmountText(article.prixUnitaire),
                              pdfAmountText(article.total)});
    return pdfTable(table);
}

// Each total is a row of its own. They still line up as columns, because label and value have a
// fixed width of 90 and the empty first cell pushes them to the right.
PdfPart totalLine(const QString& label, const QString& value, const PdfStyle& labelStyle, PdfStyle valueStyle) {
    constexpr double width = 90;
    // These two hold for every total, whatever style the caller passes. The style is taken by
    // value so that it can be changed here.
    valueStyle.align = Qt::AlignRight;
    valueStyle.isOneLine = true;
    const PdfPart line = pdfRow({{pdfGap(0)}, {pdfText(label, labelStyle), width}, {pdfText(value, valueStyle), width}},
                                Qt::AlignVCenter);
    return pdfColumn({line, pdfGap(3)});
}

PdfPart plainTotalsColumn(const FactureModel& invoice, const std::optional<QColor>& brand) {
    std::vector<PdfPart> lines;
    const auto add = [&lines](const QString& label, const QString& value) {
        lines.push_back(totalLine(label, value, {.size = 9, .color = textGrey}, {.size = 10}));
    };
    // Amounts of zero are left out, except for the total and, unless it is a quotation, what was
    // paid. An invoice without discount, tax, exchange or rest thus shows just "Total" and "Payé",
    // even when "Payé" is 0.
    if (invoice.remise > 0) add("Remise", "− " + pdfAmountText(invoice.remise));
    if (invoice.taxe > 0) add("Taxe", "+ " + pdfAmountText(invoice.taxe));
    lines.push_back(totalLine("Total", pdfAmountText(invoice.total), {.size = 11, .isBold = true},
                              {.size = 12, .isBold = true, .color = brand.value_or(Qt::black)}));
    if (!invoice.isQuotation()) add("Payé", pdfAmountText(invoice.montantPaye));
    if (const qint64 exchanged = invoice.exchanged(); exchanged > 0) add("Repris en échange", pdfAmountText(exchanged));
    if (const qint64 rest = invoice.amountDue(); rest > 0) add("Reste dû", pdfAmountText(rest));
    return pdfColumn(lines);
}

void addNotes(PdfDocument& document, const QString& notes) {
    if (notes.isEmpty()) return;
    PdfPart title = pdfColumn({pdfGap(20), pdfText("Notes", {.size = 10, .isBold = true}), pdfGap(4)});
    // Each line of the notes becomes a strip of its own, instead of one tall part for them all.
    // Empty lines count too: "a", an empty line and "b" give three strips.
    for (const QString& line : notes.split('\n')) {
        const PdfPart text = pdfText(line, {.size = 9});
        // The title shares a strip with the first line, so it can't be left alone at the foot of a
        // page. That strip is also the one marked as following what comes before.
        document.strips.push_back({.part = title ? pdfColumn({title, text}) : text, .followsPrevious = bool(title)});
        // An empty part counts as false. From the second line on, this leaves out the title and
        // the mark.
        title = {};
    }
}

// On a document of several pages, the foot tells the page's number.
PdfPart foot(const QString& numero, int page, int pages) {
    const PdfStyle style{.size = 7, .isItalic = true, .color = captionGrey};
    // The page label differs from the credit in its alignment alone, so it starts from a copy of
    // the same style.
    PdfStyle atEnd = style;
    atEnd.align = Qt::AlignRight;
    const PdfPart credit = pdfText("Document généré par Tolvi, le réseau des professionnels de la téléphonie.", style);
    return pdfColumn(
        {pdfGap(12), pdfRule(0.5, lineGrey), pdfGap(6),
         pdfRow({{.part = credit, .share = 2}, {.part = pdfText(pageLabel(numero, page, pages), atEnd), .share = 1}})});
}

}  // namespace

PdfDocument plainInvoice(const FactureModel& invoice, const QImage& picture) {
    const std::optional<QColor> brand = invoiceBrandColor(invoice);
    // The foot keeps its own copy of the number, because the document may outlive the invoice,
    // which is a mere reference here.
    PdfDocument document{.title = documentTitle(invoice),
                         .foot = [numero = invoice.numero](int page, int pages) { return foot(numero, page, pages); }};
    document.add(
        pdfColumn({plainHeader(invoice, picture), ruleBelowHeader(brand), plainClientBox(invoice), pdfGap(20)}));
    // The strips belong to the temporary list that this loop keeps alive, so they can be moved out
    // of it.
    for (PdfStrip& row : plainLinesTable(invoice, brand)) document.strips.push_back(std::move(row));
    const PdfPart inWords =
        pdfParagraph({{sumLead(invoice), {.size = 9}}, {sumInWords(invoice), {.size = 9, .isBold = true}}});
    // Totals and sum in words form one part, marked as following the strip before it: the last row
    // of the table, or the sentence that replaces it.
    const PdfPart closing = pdfColumn({pdfGap(16), plainTotalsColumn(invoice, brand), pdfGap(14), inWords});
    document.strips.push_back({.part = closing, .followsPrevious = true});
    addNotes(document, invoice.notes.value_or(QString{}));
    return document;
}
