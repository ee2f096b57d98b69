#pragma once

#include <QPen>

#include "app/records/documents.h"
#include "app/shop/parts/pdf_document.h"

// The common part of the layouts for shops with a template of their own. Both look like a page of an invoice book, with
// as many ruled lines on each page, written on or not.

struct SocialNetwork {
    QString type, text;
};

struct TemplateInvoice {
    FactureModel invoice;
    QImage picture;
    QColor brand;
    QString subtitle, remarks, footNote, whatsApp, phones;
    QStringList specialities, paymentModes;
    std::vector<SocialNetwork> networks;
    bool hasHeadPicture = false;  // the picture is the whole head, not a logo
};
TemplateInvoice readTemplate(const FactureModel& invoice, const QImage& picture);  // fails when it can't be read

// More articles than lines go on to further pages, the last of which tells the total.
struct TemplatePage {
    std::vector<QStringList> lines;  // quantity, article, price, total
    int number = 1, count = 1;

    bool isLast() const { return number == count; }
};
using TemplateLayout = PdfPart (*)(const TemplateInvoice& form, const TemplatePage& page);
PdfDocument templateDocument(const TemplateInvoice& form, const Insets& margin, TemplateLayout layout,
                             const PdfPart& foot);
QString totalText(const TemplateInvoice& form, const TemplatePage& page);
PdfPart settlementLine(const FactureModel& invoice);  // what the total was worked out of, and what is left to pay

// --- its pieces

struct RuledLine {
    double height;
    std::vector<double> shares;
    std::vector<Qt::Alignment> aligns;
    PdfStyle style;
    QColor fill = {};
};
PdfPart ruledLine(const RuledLine& line, const QStringList& texts);
PdfPart columnsRuled(PdfPart lines, const std::vector<double>& shares, const QPen& pen);  // from top to bottom

extern const QPen dottedLine;
PdfPart underlined(PdfPart part, const QPen& pen = dottedLine);
PdfCell gapCell(double width);
PdfCell labelCell(const QString& text, const PdfStyle& style);     // as wide as its text
PdfPart labelledText(const QString& text, const PdfStyle& style);  // "Réparation : écrans", bold up to the colon
PdfPart amountInWordsRow(const QString& lead, const PdfStyle& leadStyle, const FactureModel& invoice);

struct Watermark {
    PdfPart part;
    double width, opacity = 0.1, degrees = 0;
};
Watermark pictureMark(const QImage& picture, QSizeF box);
PdfPart watermarked(PdfPart part, const Watermark& mark);  // in the middle, above the part
