/*
 * Lays documents out in two phases. A part is called with a width and gives a block, whose height
 * is then known and whose drawing waits, so pages can be filled before anything is painted. Boxes,
 * rows and columns lay out their children first, then remember where each stands relative to
 * themselves. writePdf measures the foot, shares the strips out among pages, paints page after
 * page and last blanks the date in the finished bytes. printDocument waits for such bytes and
 * hands them to the platform to print.
 */
#include "app/shop/parts/pdf_document.h"

#include <QBuffer>
#include <QDebug>
#include <QPainter>
#include <QPdfWriter>
#include <QTextLayout>
#include <span>

#include "app/core/app_settings.h"
#include "app/kit/currency.h"
#include "app/kit/screen_state.h"
#include "app/kit/text_format.h"
#include "app/kit/toast.h"
#include "engine/assets.h"
#include "engine/channels/channel_names.h"
#include "engine/views/awaited.h"

namespace {

constexpr int textScale = 16;  // fonts are measured in whole pixels, so texts are laid out this much larger

// Shaping replaces hyphens and brackets between capitals and figures by variants that can't be searched or copied. So
// only scripts that need it are shaped, whose letters join.
bool needsShaping(const QString& text) {
    // Relies on the order of QChar's scripts: common signs, Latin, Greek and Cyrillic come first,
    // so figures and punctuation don't ask for shaping. A single letter of a later script has its
    // whole run shaped.
    return std::ranges::any_of(text, [](QChar letter) { return letter.script() > QChar::Script_Cyrillic; });
}

QFont fontOf(const PdfRun& run) {
    loadFonts();
    QFont font{"Inter"};
    // A size of 9.5 becomes 152 pixels. Whoever lays out with this font has to divide by textScale
    // again.
    font.setPixelSize(qRound(run.style.size * textScale));
    font.setBold(run.style.isBold);
    font.setItalic(run.style.isItalic);
    font.setHintingPreference(QFont::PreferNoHinting);
    if (!needsShaping(run.text)) font.setStyleStrategy(QFont::PreferNoShaping);
    return font;
}

// There must be at least one run. The first one decides for the whole paragraph whether it may be
// broken.
std::unique_ptr<QTextLayout> textOf(const std::vector<PdfRun>& runs) {
    QString text;
    QList<QTextLayout::FormatRange> formats;
    for (const PdfRun& run : runs) {
        QTextCharFormat format;
        format.setFont(fontOf(run));
        format.setForeground(run.style.color);
        // The range starts where the text ends so far, so it has to be noted before the run's own
        // text is appended.
        formats.append({int(text.size()), int(run.text.size()), format});
        text += run.text;
    }
    // QTextLayout breaks lines at the separator, not at '\n'. Both are one character long, so the
    // ranges noted above still fit.
    auto layout = std::make_unique<QTextLayout>(text.replace('\n', QChar::LineSeparator), fontOf(runs.front()));
    layout->setFormats(formats);
    QTextOption option;
    option.setTextDirection(Qt::LeftToRight);
    const bool isOneLine = runs.front().style.isOneLine;
    option.setWrapMode(isOneLine ? QTextOption::NoWrap : QTextOption::WrapAtWordBoundaryOrAnywhere);
    layout->setTextOption(option);
    return layout;
}

// Breaks the text into lines and gives its height. A word that is too wide for its line goes beyond it on the side
// where there is room.
double breakLines(QTextLayout& layout, double width, Qt::Alignment align) {
    double height = 0;
    layout.beginLayout();
    for (QTextLine line = layout.createLine(); line.isValid(); line = layout.createLine()) {
        line.setLineWidth(width);
        // Negative when a word is too wide. With a width of 100 and a word of 130, right-aligned
        // text starts at -30 and centred text at -15.
        const double spare = width - line.naturalTextWidth();
        line.setPosition({align & Qt::AlignRight ? spare : align & Qt::AlignHCenter ? spare / 2 : 0, height});
        height += line.height();
    }
    layout.endLayout();
    return height;
}

// Looks at the two characters around each line's start. A break after a blank or a hyphen is no
// tear; one between two letters or figures is.
bool isWordTorn(const QTextLayout& layout) {
    const QString text = layout.text();
    for (int i = 1; i < layout.lineCount(); ++i) {
        const int start = layout.lineAt(i).textStart();
        if (text[start - 1].isLetterOrNumber() && text[start].isLetterOrNumber()) return true;
    }
    return false;
}

// Fixed widths are taken off first and the others share the rest. Of 500, with one cell fixed at
// 100 and two with shares of 1 and 3, these get 100 and 300.
std::vector<double> widthsOf(const std::vector<PdfCell>& cells, double width) {
    double shares = 0;
    for (const PdfCell& cell : cells) {
        width -= cell.width;
        if (cell.width == 0) shares += cell.share;
    }
    std::vector<double> widths;
    for (const PdfCell& cell : cells) widths.push_back(cell.width > 0 ? cell.width : width * cell.share / shares);
    return widths;
}

// The position is relative to the block that holds this one, not to the page.
struct PositionedBlock {
    PdfBlock block;
    QPointF topLeft;
};

// Makes one block of several.
PdfBlock together(std::vector<PositionedBlock> blocks, double height) {
    // The height is passed in, not added up, because the blocks may stand side by side, or there
    // may be none, as in a gap.
    return {height, [blocks = std::move(blocks)](QPainter& painter, QPointF topLeft) {
                for (const PositionedBlock& each : blocks) each.block.draw(painter, topLeft + each.topLeft);
            }};
}

// The painter is moved before it is scaled, so the position counts in the outer units, while the
// block draws from its own origin in its own units.
PdfBlock scaled(PdfBlock block, double scale) {
    return {block.height * scale, [draw = std::move(block.draw), scale](QPainter& painter, QPointF topLeft) {
                painter.save();
                painter.translate(topLeft);
                painter.scale(scale, scale);
                draw(painter, {});
                painter.restore();
            }};
}

}  // namespace

PdfPart pdfText(const QString& text, const PdfStyle& style) { return pdfParagraph({{text, style}}); }

PdfPart pdfParagraph(std::vector<PdfRun> runs) {
    return [runs = std::move(runs)](double width) -> PdfBlock {
        // Letters shrink by 5% a turn. For too many lines they stop after seven turns, at about
        // 0.698 of their size; for a torn word they may go on to about 0.397.
        constexpr double step = 0.95, smallest = 0.7 / textScale, smallestWord = 0.4 / textScale;
        // Each call makes a layout of its own, as one part may be laid out at several widths. The
        // block shares it, to draw it later.
        const std::shared_ptr<QTextLayout> layout = textOf(runs);
        const PdfStyle& style = runs.front().style;
        // Shrinking doesn't change the font. It widens the line in the layout's units: 200 points
        // are 3200 units at first and about 3368 after one turn, so more letters fit.
        double scale = 1.0 / textScale, height = breakLines(*layout, width / scale, style.align);
        const auto isTooLarge = [&] {
            return (layout->lineCount() > style.maxLines && scale > smallest) ||
                   (isWordTorn(*layout) && scale > smallestWord);
        };
        // Without a limit on lines nothing shrinks, not even for a torn word.
        while (style.maxLines > 0 && isTooLarge()) {
            scale *= step;
            height = breakLines(*layout, width / scale, style.align);
        }
        return scaled({height, [layout](QPainter& painter, QPointF) { layout->draw(&painter, {}); }}, scale);
    };
}

double pdfTextWidth(const QString& text, const PdfStyle& style) {
    constexpr double rounding = 0.5;  // without it the last word might go to a second line
    // The width below is so large that no line is wrapped. Of a text with line breaks only the
    // first line is measured.
    const auto layout = textOf({{text, style}});
    breakLines(*layout, 1e6, Qt::AlignLeft);
    return layout->lineAt(0).naturalTextWidth() / textScale + rounding;
}

QString pdfAmountText(double amount) { return formatCount(amount).replace(QChar{0x202F}, ' ') + ' ' + currencySign; }

PdfPart pdfGap(double height) {
    return [height](double) { return together({}, height); };
}

PdfPart pdfRule(double thickness, const QColor& color) { return pdfBox({.fill = color}, pdfGap(thickness)); }

PdfPart pdfImage(const QImage& image, QSizeF box) {
    // Small images are enlarged, too. One of 400 x 200 in a box of 100 x 100 becomes 100 x 50. The
    // width offered by the parent is ignored.
    const QSizeF size = QSizeF{image.size()}.scaled(box, Qt::KeepAspectRatio);
    return [image, size](double) -> PdfBlock {
        return {size.height(), [image, size](QPainter& painter, QPointF topLeft) {
                    painter.drawImage({topLeft, size}, image);
                }};
    };
}

PdfPart pdfBox(const PdfFrame& frame, PdfPart child) {
    return [frame, child = std::move(child)](double width) -> PdfBlock {
        const Insets& padding = frame.padding;
        const PdfBlock inner = child(width - padding.left - padding.right);
        const double needed = inner.height + padding.top + padding.bottom;
        const QSizeF size{width, frame.height > 0 ? frame.height : needed};
        // With a fixed height the spare room is halved. If the content is 40 high, the paddings
        // are 10 each and the height is 100, then 60 are needed and the content starts at 10 + 20
        // = 30. Without a fixed height the second term is 0.
        const QPointF offset{padding.left, padding.top + (size.height() - needed) / 2};
        return {size.height(), [frame, inner, size, offset](QPainter& painter, QPointF topLeft) {
                    const QRectF bounds{topLeft, size};
                    paintBox(painter, bounds, frame.fill.isValid() ? QBrush{frame.fill} : QBrush{}, {}, frame.radius);
                    // The clip must end before the border is painted. The border comes last, so
                    // that content reaching the edge doesn't cover it.
                    painter.save();
                    if (frame.radius > 0) painter.setClipPath(Corners{frame.radius}.path(bounds), Qt::IntersectClip);
                    inner.draw(painter, topLeft + offset);
                    painter.restore();
                    paintBox(painter, bounds, {}, frame.border, frame.radius);
                }};
    };
}

PdfPart pdfRow(std::vector<PdfCell> cells, Qt::Alignment vertical) {
    return [cells = std::move(cells), vertical](double width) {
        const std::vector<double> widths = widthsOf(cells, width);
        std::vector<PositionedBlock> blocks;
        double left = 0, height = 0;
        // The vertical places have to wait until all cells are laid out, since the highest one
        // gives the row its height. In a row of 40, a centred block of 20 then starts at 10.
        for (size_t i = 0; i < cells.size(); ++i) {
            blocks.push_back({cells[i].part(widths[i]), {left, 0}});
            left += widths[i];
            height = std::max(height, blocks.back().block.height);
        }
        const double share = vertical & Qt::AlignBottom ? 1 : vertical & Qt::AlignVCenter ? 0.5 : 0;
        for (PositionedBlock& each : blocks) each.topLeft.setY((height - each.block.height) * share);
        return together(std::move(blocks), height);
    };
}

PdfPart pdfColumn(std::vector<PdfPart> parts) {
    return [parts = std::move(parts)](double width) {
        std::vector<PositionedBlock> blocks;
        double height = 0;
        for (const PdfPart& part : parts) {
            blocks.push_back({part(width), {0, height}});
            height += blocks.back().block.height;
        }
        return together(std::move(blocks), height);
    };
}

// Each row draws all its borders. Two neighbours draw the line between them twice, one over the other.
static PdfPart tableRow(const PdfTable& table, const QStringList& texts, PdfStyle style, const QColor& fill) {
    constexpr double padding = 5;
    std::vector<PdfCell> cells;
    // Each row needs at least as many texts as there are columns. The style is a copy, so each
    // column can set its own alignment in it.
    for (size_t i = 0; i < table.columns.size(); ++i) {
        const PdfTable::Column& column = table.columns[i];
        style.align = column.align;
        cells.push_back({.part = pdfBox({padding}, pdfText(texts[qsizetype(i)], style)), .share = column.share});
    }
    // The cells are kept beside the row to work out the same widths again for the grid. The
    // rectangles take the row's full height, which the text boxes of the shorter cells don't.
    return [cells, fill, row = pdfRow(cells, Qt::AlignVCenter)](double width) -> PdfBlock {
        const PdfBlock content = row(width);
        return {content.height, [=, widths = widthsOf(cells, width)](QPainter& painter, QPointF topLeft) {
                    painter.setPen(QPen{Qt::black, 1});
                    painter.setBrush(fill.isValid() ? QBrush{fill} : QBrush{});
                    QRectF cell{topLeft, QSizeF{0, content.height}};
                    for (const double width : widths) {
                        cell.setWidth(width);
                        painter.drawRect(cell);
                        cell.moveLeft(cell.right());
                    }
                    content.draw(painter, topLeft);
                }};
    };
}

std::vector<PdfStrip> pdfTable(const PdfTable& table) {
    QStringList titles;
    for (const PdfTable::Column& column : table.columns) titles += column.title;
    const PdfPart heading = tableRow(table, titles, table.headingStyle, table.headingFill);
    // The first strip is the heading itself and has none of its own. The rows carry it, to repeat
    // it when they begin a page.
    std::vector<PdfStrip> strips{{heading}};
    for (const QStringList& row : table.rows) strips.push_back({tableRow(table, row, table.style, {}), heading});
    return strips;
}

namespace {

const QSizeF paper = QPageSize::size(QPageSize::A4, QPageSize::Point);

// A part 1000 high in a room of 500 x 800 gets a scale of 0.8. It is laid out anew at a width of
// 625, so that it still fills the 500 once it is drawn smaller.
PdfBlock fitted(const PdfPart& part, QSizeF room) {
    const PdfBlock block = part(room.width());
    if (block.height <= room.height()) return block;
    const double scale = room.height() / block.height;
    return scaled(part(room.width() / scale), scale);
}

double heightOf(std::span<const PdfBlock> blocks) {
    double height = 0;
    for (const PdfBlock& block : blocks) height += block.height;
    return height;
}

PdfBlock pageOf(std::span<const PdfBlock> blocks) {
    std::vector<PositionedBlock> positioned;
    double height = 0;
    for (const PdfBlock& block : blocks)
        positioned.push_back({block, {0, std::exchange(height, height + block.height)}});
    return together(std::move(positioned), height);
}

// Strips are added until one goes over the end, which then begins the next page. A document
// without strips still gets one empty page, and so its foot.
std::vector<PdfBlock> pagesOf(const PdfDocument& document, QSizeF room) {
    std::vector<PdfBlock> pages, page;
    const auto& strips = document.strips;
    for (size_t i = 0; i < strips.size(); ++i) {
        page.push_back(fitted(strips[i].part, room));
        if (page.size() == 1 || heightOf(page) <= room.height()) continue;
        size_t moved = 1;  // the number of strips that go to the next page
        const auto last = [&page](size_t count) { return page.end() - ptrdiff_t(count); };
        // Strips that hold together move together, as long as they fit on one page and at least
        // two blocks stay behind, one of which may be a repeated heading. If 3, 4, 5 and 6 are on
        // the page, 6 goes over the end and follows 5, then 3 and 4 stay and 5 and 6 move.
        while (strips[i + 1 - moved].followsPrevious && moved + 2 < page.size() &&
               heightOf({last(moved + 1), page.end()}) <= room.height())
            ++moved;
        const auto next = last(moved);
        // The blocks are copied into the page here, so this must come before they are erased.
        pages.push_back(pageOf({page.begin(), next}));
        page.erase(page.begin(), next);
        // The heading is that of the first strip moved, which now begins the page.
        if (const PdfPart& heading = strips[i + 1 - moved].heading) page.insert(page.begin(), heading(room.width()));
    }
    pages.push_back(pageOf(page));
    return pages;
}

// Takes out the time at which the PDF was made. The same document then always has the same bytes, and sharing it twice
// leaves one file.
void blankCreationDate(QByteArray& pdf) {
    // The entry is overwritten by as many blanks, not removed: a PDF lists its objects by their
    // byte offsets, which would no longer be right.
    const qsizetype start = pdf.indexOf("/CreationDate"), length = pdf.indexOf('\n', start) - start;
    if (start >= 0 && length > 0) pdf.replace(start, length, QByteArray(length, ' '));
}

}  // namespace

QByteArray writePdf(const PdfDocument& document) {
    QByteArray bytes;
    QBuffer buffer{&bytes};
    buffer.open(QBuffer::WriteOnly);
    QPdfWriter writer{&buffer};
    writer.setTitle(document.title);
    writer.setCreator("Tolvi");
    // At 72 dots per inch one painter unit is one point, the measure of all sizes here. The page
    // has no margins of its own; the document's are added when drawing.
    writer.setResolution(72);
    writer.setPageLayout({QPageSize{QPageSize::A4}, QPageLayout::Portrait, {}});

    const Insets& margin = document.margin;
    const double width = paper.width() - margin.left - margin.right, bottom = paper.height() - margin.bottom;
    // The number of pages isn't known yet, so the foot is measured as if for page 1 of 1. A foot
    // that is higher on another page would run into the margin. The function for it must be set.
    const double footHeight = document.foot(1, 1)(width).height;
    const auto pages = pagesOf(document, {width, bottom - footHeight - margin.top});
    QPainter painter{&writer};
    for (size_t i = 0; i < pages.size(); ++i) {
        // The writer already stands on its first page when the painter starts.
        if (i > 0) writer.newPage();
        pages[i].draw(painter, {margin.left, margin.top});
        document.foot(int(i) + 1, int(pages.size()))(width).draw(painter, {margin.left, bottom - footHeight});
    }
    // The end of the PDF is only written here, so the bytes can't be changed or returned before.
    painter.end();
    blankCreationDate(bytes);
    return bytes;
}

Task<void> printDocument(Context from, QString name, Task<QByteArray> document) {
    // Shown as it stands when the wait ends without a document. A failure replaces it, and a print
    // request that goes through returns before the toast.
    Toast outcome{.title = "Rien n’a été imprimé.",
                  .description = "Vous avez fait autre chose pendant la préparation du document.",
                  .isFailure = true};
    try {
        if (const auto ready = co_await awaited(from, std::move(document))) {
            const Json job = {{"name", name}, {"document", *ready}, {"folder", printingFolder()}};
            // Awaited within the try, so that a failure of the platform is reported like one of
            // the preparation.
            co_return void(co_await askPlatform(printingChannel, "print", job));
        }
    } catch (const std::exception& failure) {
        qDebug().noquote() << "Document non imprimé :" << failure.what();
        outcome = {.title = failureMessage(std::current_exception(), "Le document n’a pas pu être préparé."),
                   .isFailure = true};
    }
    showToast(orWindow(from), outcome);
}
