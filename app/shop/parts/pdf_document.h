#pragma once

#include <functional>
#include <QColor>
#include <QImage>

#include "engine/views/box.h"

class QPainter;

// Documents on A4 paper, put together of parts that stand one below the other. Measures are points. They may be made on
// any thread; their text stays text, in the program's own faces.

struct PdfBlock {
    double height = 0;
    std::function<void(QPainter& painter, QPointF topLeft)> draw;
};
using PdfPart = std::function<PdfBlock(double width)>;  // takes the width it is given

struct PdfStyle {
    double size = 12;
    bool isBold = false, isItalic = false;
    QColor color = Qt::black;
    Qt::Alignment align = Qt::AlignLeft;
    bool isOneLine = false;  // never broken, as amounts are
    int maxLines = 0;        // where there is room for no more, or a word is too long, its letters get smaller
};
struct PdfRun {
    QString text;
    PdfStyle style;
};
PdfPart pdfText(const QString& text, const PdfStyle& style);
PdfPart pdfParagraph(std::vector<PdfRun> runs);
double pdfTextWidth(const QString& text, const PdfStyle& style);  // on one line
QString pdfAmountText(double amount);  // 1 250 000 F, with plain blanks: they are searched for

PdfPart pdfGap(double height);
PdfPart pdfRule(double thickness, const QColor& color);
PdfPart pdfImage(const QImage& image, QSizeF box);  // whole within the box

struct PdfFrame {
    Insets padding = {};
    double radius = 0;  // what it holds is cut at round corners
    QColor fill = {};
    Border border = {};  // within the padding
    double height = 0;   // when it is fixed: what it holds stands in the middle
};
PdfPart pdfBox(const PdfFrame& frame, PdfPart child);

struct PdfCell {
    PdfPart part;
    double width = 0;  // 0: a share of what the others leave
    double share = 1;
};
PdfPart pdfRow(std::vector<PdfCell> cells, Qt::Alignment vertical = Qt::AlignTop);
PdfPart pdfColumn(std::vector<PdfPart> parts);

// --- A whole document

// A part that no page's end cuts. One higher than a page is drawn smaller.
struct PdfStrip {
    PdfPart part;
    PdfPart heading = {};          // stands above it once more when it begins a page
    bool followsPrevious = false;  // and takes it along to the next page
};

// Texts in a black grid, a strip for each row.
struct PdfTable {
    struct Column {
        QString title;
        double share = 1;
        Qt::Alignment align = Qt::AlignLeft;
    };
    std::vector<Column> columns;
    std::vector<QStringList> rows;
    PdfStyle headingStyle, style;
    QColor headingFill;
};
std::vector<PdfStrip> pdfTable(const PdfTable& table);

struct PdfDocument {
    QString title;
    Insets margin = 36;
    std::vector<PdfStrip> strips = {};
    std::function<PdfPart(int page, int pages)> foot;  // of each page, counted from 1; as high on all of them

    void add(PdfPart part) { strips.push_back({std::move(part)}); }
};
QByteArray writePdf(const PdfDocument& document);

// Once it is there, the system asks what to print it on. Whoever has turned to something else isn't asked. The user is
// told when nothing was printed.
Task<void> printDocument(Context from, QString name, Task<QByteArray> document);
