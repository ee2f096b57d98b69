/*
 * Holds what the layouts for shops with their own template have in common. readTemplate turns the
 * shop's settings and the invoice into a TemplateInvoice, and throws when a list in them has the
 * wrong shape. templateDocument then cuts the articles into pages of equal length and calls the
 * layout once for each page. The other functions are pieces for such a layout. Those that wrap a
 * part first ask it for its block at the given width, then return a block of the same height that
 * draws a little more over it.
 */
#include "app/shop/documents/template_invoice.h"

#include <numeric>
#include <QPainter>

#include "app/core/phone_numbers.h"
#include "app/kit/text_format.h"
#include "app/shop/documents/invoice_pdf.h"

namespace {

// pagesOf uses this both to count the pages and to fill up the last one.
constexpr size_t linesOfPage = 16;
const QColor usualBrand{"#1F4E9C"};

const Json& listIn(const Json& settings, const char* key) {
    // The function returns a reference, so the empty list has to outlive the call. A null setting
    // reads as this list, while any other value that isn't a list is an error.
    static const Json none = Json::array();
    const Json& list = jsonAt(settings, key);
    if (list.is_null()) return none;
    if (!list.is_array()) throw std::runtime_error{std::string{"no list in the template: "} + key};
    return list;
}

QStringList linesIn(const Json& settings, const char* key) {
    QStringList lines;
    for (const Json& line : listIn(settings, key)) lines += templateText(line);
    // Entries without a text would otherwise show up as blank lines in the layouts.
    lines.removeAll(QString{});
    return lines;
}

std::vector<SocialNetwork> networksIn(const Json& settings) {
    std::vector<SocialNetwork> networks;
    for (const Json& each : listIn(settings, "reseaux")) {
        if (!each.is_object()) throw std::runtime_error{"no social network in the template"};
        networks.push_back({jsonText(jsonAt(each, "type")), jsonText(jsonAt(each, "texte"))});
    }
    return networks;
}

QStringList lineOf(const ArticleFacture& article) {
    // The four texts stand in the order that TemplatePage::lines promises. The IMEI has no column
    // of its own and follows the name of the article, unless it is absent or empty.
    const QString imei = article.imei.value_or(QString{});
    return {QString::number(article.quantite), articleText(article) + (imei.isEmpty() ? imei : " · IMEI " + imei),
            pdfAmountText(article.prixUnitaire), pdfAmountText(article.total)};
}

std::vector<TemplatePage> pagesOf(const FactureModel& invoice) {
    // The division rounds up: 16 articles give (16 + 15) / 16 = 1 page, 17 give 32 / 16 = 2. No
    // articles would give 0, hence the minimum of one blank page.
    std::vector<TemplatePage> pages(std::max<size_t>(1, (invoice.articles.size() + linesOfPage - 1) / linesOfPage));
    // This runs over all the lines of all pages, not over the articles. With 17 articles the
    // second page gets one of them and 15 blank lines. A blank line has four empty texts too,
    // because ruledLine reads one for each column.
    for (size_t i = 0; i < pages.size() * linesOfPage; ++i)
        pages[i / linesOfPage].lines.push_back(i < invoice.articles.size() ? lineOf(invoice.articles[i])
                                                                           : QStringList{"", "", "", ""});
    int number = 0;
    for (TemplatePage& page : pages) {
        page.number = ++number;
        page.count = int(pages.size());
    }
    return pages;
}

}  // namespace

TemplateInvoice readTemplate(const FactureModel& invoice, const QImage& picture) {
    // The invoice must have a boutique, as its settings are read without asking.
    const Json& settings = invoice.boutique->modeleFacture;
    // An empty text in the template counts as not given, and the fallback takes its place.
    const auto text = [&settings](const char* key, const QString& otherwise = {}) {
        const QString own = templateText(jsonAt(settings, key));
        return own.isEmpty() ? otherwise : own;
    };
    const QString phone = invoiceShopPhone(invoice);
    // The form holds its own copies, so layouts don't depend on the caller's invoice. WhatsApp and
    // phones fall back to the shop's phone. The picture fills the head only when the template
    // names one for it and a picture was really passed in. Otherwise it counts as a logo.
    return {.invoice = invoice,
            .picture = picture,
            .brand = invoiceBrandColor(invoice).value_or(usualBrand),
            .subtitle = text("sous_titre"),
            .remarks = joinKnown({text("remarques"), invoice.notes.value_or(QString{}).trimmed()}, "\n"),
            .footNote = text("mention_pied"),
            .whatsApp = formatPhone(text("whatsapp", phone)),
            .phones = formatPhone(text("telephones", phone)),
            .specialities = linesIn(settings, "specialites"),
            .paymentModes = linesIn(settings, "modes_paiement"),
            .networks = networksIn(settings),
            .hasHeadPicture = !picture.isNull() && !text("image_entete").isEmpty()};
}

PdfDocument templateDocument(const TemplateInvoice& form, const Insets& margin, TemplateLayout layout,
                             const PdfPart& foot) {
    // The foot function holds copies of the layout's foot and of the number, since it is stored in
    // the document and runs later than this call.
    PdfDocument document{.title = documentTitle(form.invoice),
                         .margin = margin,
                         .foot = [foot, numero = form.invoice.numero](int page, int pages) {
                             const PdfStyle style{.size = 7, .align = Qt::AlignRight};
                             return pdfColumn({foot, pdfText(pageLabel(numero, page, pages), style)});
                         }};
    // Each of these parts fills a page, since two of them never fit on one sheet.
    for (const TemplatePage& page : pagesOf(form.invoice)) document.add(layout(form, page));
    return document;
}

QString totalText(const TemplateInvoice& form, const TemplatePage& page) {
    // The count is also the number of the last page. With three pages, the first two say "en page
    // 3" where the total would stand.
    return page.isLast() ? pdfAmountText(form.invoice.total) : QString{"en page %1"}.arg(page.count);
}

PdfPart settlementLine(const FactureModel& invoice) {
    QStringList texts;
    if (invoice.remise > 0) texts += "Remise " + pdfAmountText(invoice.remise);
    if (invoice.taxe > 0) texts += "Taxe " + pdfAmountText(invoice.taxe);
    const qint64 exchanged = invoice.exchanged(), rest = invoice.amountDue();
    if (!invoice.isQuotation()) texts += "Payé " + pdfAmountText(invoice.montantPaye);
    if (exchanged > 0) texts += "Repris en échange " + pdfAmountText(exchanged);
    if (rest > 0) texts += "Reste " + pdfAmountText(rest);
    // A quotation without discount, tax, exchange or rest has nothing to tell. A part without
    // height keeps the layout free of a blank line.
    if (texts.isEmpty()) return pdfGap(0);
    return pdfColumn({pdfGap(4), pdfText(texts.join(" · "), {.size = 8.5, .align = Qt::AlignRight})});
}

PdfPart ruledLine(const RuledLine& line, const QStringList& texts) {
    std::vector<PdfCell> cells;
    // Shares, alignments and texts are read with the same index, so the last two need at least as
    // many entries as there are shares. The fixed height keeps blank lines as tall as written
    // ones.
    for (size_t i = 0; i < line.shares.size(); ++i) {
        PdfStyle style = line.style;
        style.align = line.aligns[i];
        const PdfFrame frame{.padding = {5, 0}, .fill = line.fill, .height = line.height};
        cells.push_back({.part = pdfBox(frame, pdfText(texts[qsizetype(i)], style)), .share = line.shares[i]});
    }
    return pdfRow(cells);
}

PdfPart columnsRuled(PdfPart lines, const std::vector<double>& shares, const QPen& pen) {
    return [=, lines = std::move(lines)](double width) -> PdfBlock {
        const PdfBlock block = lines(width);
        // With a width of 500 and shares of 1, 5, 2 and 2, one share is 50, and the rules stand at
        // 50, 300 and 400. To meet the columns, the shares must be those of the ruled lines
        // inside.
        const double share = width / std::accumulate(shares.begin(), shares.end(), 0.0);
        return {block.height, [=](QPainter& painter, QPointF topLeft) {
                    block.draw(painter, topLeft);
                    painter.setPen(pen);
                    QLineF line{topLeft, topLeft + QPointF{0, block.height}};
                    // The line moves on from column to column, so its shifts add up. The loop
                    // stops before the last share, which leaves the outer edges without a rule.
                    for (size_t i = 0; i + 1 < shares.size(); ++i) {
                        line.translate(shares[i] * share, 0);
                        painter.drawLine(line);
                    }
                }};
    };
}

const QPen dottedLine = [] {
    QPen pen{QColor{"#616161"}, 0.6, Qt::CustomDashLine, Qt::FlatCap};
    // Qt counts dashes in widths of the pen. Dividing by the width of 0.6 makes dashes and gaps 1
    // long, and the flat cap adds nothing to their ends.
    pen.setDashPattern({1 / 0.6, 1 / 0.6});
    return pen;
}();

PdfPart underlined(PdfPart part, const QPen& pen) {
    return [part = std::move(part), pen](double width) -> PdfBlock {
        const PdfBlock block = part(width);
        return {block.height, [=](QPainter& painter, QPointF topLeft) {
                    block.draw(painter, topLeft);
                    // Half the pen's width is taken off so that the stroke stays inside the block.
                    // At a height of 14 and a pen of 0.6 its middle is at 13.7, and it covers 13.4
                    // to 14.
                    const QPointF start = topLeft + QPointF{0, block.height - pen.widthF() / 2};
                    painter.setPen(pen);
                    painter.drawLine(start, start + QPointF{width, 0});
                }};
    };
}

PdfCell gapCell(double width) { return {pdfGap(0), width}; }

PdfCell labelCell(const QString& text, const PdfStyle& style) {
    // The text must be measured in the style it is drawn in, or the cell would be too narrow or
    // leave a gap before its neighbour.
    return {.part = pdfText(text, style), .width = pdfTextWidth(text, style)};
}

PdfPart labelledText(const QString& text, const PdfStyle& style) {
    // Without a colon, indexOf gives -1 and this becomes 0, so the text stays as it is. In
    // "Réparation : écrans" the colon is at 11, so the first 12 characters are bold and the rest
    // keeps the given style.
    const qsizetype end = text.indexOf(':') + 1;
    PdfStyle label = style;
    label.isBold = true;
    return end == 0 ? pdfText(text, style) : pdfParagraph({{text.left(end), label}, {text.mid(end), style}});
}

PdfPart amountInWordsRow(const QString& lead, const PdfStyle& leadStyle, const FactureModel& invoice) {
    // The words get a single rule below their whole block, even if they take several lines. The
    // empty part of 14 below adds a second rule across the full width, as on a printed form.
    const PdfPart words = pdfText(sumInWords(invoice), {.size = 9, .isBold = true});
    return pdfColumn(
        {pdfRow({labelCell(lead, leadStyle), {underlined(words)}}, Qt::AlignBottom), underlined(pdfGap(14))});
}

Watermark pictureMark(const QImage& picture, QSizeF box) {
    // Fits the picture into the box without distorting it: 400 by 200 in a box of 300 by 300
    // becomes 300 by 150. The mark has to carry this very width, because watermarked lays it out
    // and centres it with that.
    const QSizeF size = QSizeF{picture.size()}.scaled(box, Qt::KeepAspectRatio);
    return {pdfImage(picture, size), size.width()};
}

PdfPart watermarked(PdfPart part, const Watermark& mark) {
    return [part = std::move(part), mark](double width) -> PdfBlock {
        const PdfBlock block = part(width), over = mark.part(mark.width);
        return {block.height, [=](QPainter& painter, QPointF topLeft) {
                    block.draw(painter, topLeft);
                    // The origin moves to the middle of the part, so that the mark turns around
                    // its own centre. Saving and restoring keeps the rotation and the opacity away
                    // from whatever is drawn next.
                    painter.save();
                    painter.translate(topLeft + QPointF{width / 2, block.height / 2});
                    painter.rotate(mark.degrees);
                    painter.setOpacity(mark.opacity);
                    over.draw(painter, {-mark.width / 2, -over.height / 2});
                    painter.restore();
                }};
    };
}
