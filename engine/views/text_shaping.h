#pragma once

#include <QFont>
#include <QFontMetricsF>
#include <QGlyphRun>
#include <QPainter>
#include <QTextLayout>

#include "engine/views/text.h"

// Fonts and shaped lines are kept, as the same names and amounts are measured and drawn again and again.

struct FontFace {
    QFont font;
    QFontMetricsF metrics;
    double size;         // logical pixels
    double figureWidth;  // the width that every figure gets where all have to be equally wide
};

const FontFace& fontFace(const TextStyle& style, const TextDefaults& defaults);

// For a layout of the text: some letters have a black form as well, which the program's faces would show instead.
QList<QTextLayout::FormatRange> emojiFormats(const QString& text, const QFont& font);

// Whether this computer has a picture of every letter, in the face or in one that stands in for it.
bool canDraw(const QString& text, const FontFace& face);

// One line of text that is ready to be drawn. Its glyphs are worked out when it is first drawn.
class ShapedLine {
public:
    ShapedLine(QString text, const FontFace& face, bool hasEqualFigures);

    double width() const { return width_; }
    void draw(QPainter& painter, QPointF topLeft) const;  // in the colour of the painter's pen

private:
    struct Piece {
        double x;
        QString text;
    };
    qsizetype addFigures(const QString& text, qsizetype begin);  // says where they end
    const FontFace& face_;
    std::vector<Piece> pieces_;
    double width_ = 0;
    mutable std::vector<std::pair<QPointF, QGlyphRun>> glyphs_;
};

std::shared_ptr<const ShapedLine> shapedLine(const QString& text, const FontFace& face, bool hasEqualFigures = false);
