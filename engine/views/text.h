#pragma once

#include <QColor>

#include "engine/views/view.h"

enum class TextAlign { Start, Center, End };

// Members that a style leaves open come from the TextDefaults above it.
struct TextStyle {
    double size = 0;
    int weight = 0;  // 100 to 900
    QColor color = {};
    int maxLines = 0;  // 0: as many as it needs; the last one ends with "…"
    TextAlign align = TextAlign::Start;
    double lineHeight = 0;  // times the size
    double letterSpacing = 0;
    bool equalFigures = false;  // figures of equal width, so that amounts line up
    bool shrinks = false;       // one line, drawn smaller rather than cut
    QString shrinksWith = {};   // as small as this text would have to be: the longest of a column
    bool isStruck = false;
    bool isUnderlined = false;
    bool isItalic = false;
    QString family = {};
    bool operator==(const TextStyle&) const = default;
};

struct TextDefaults {
    QString family;
    QColor color = Qt::black;
    double size = 14;
    int weight = 400;
    double lineHeight = 1.4;
    bool operator==(const TextDefaults&) const = default;
};

struct Text {
    QString text;
    TextStyle style = {};
    bool operator==(const Text&) const = default;
    static OpenedPart open();
};

// Differently styled runs that flow as one text. A run with an action is a link.
struct TextRun {
    QString text;
    TextStyle style = {};
    std::function<void()> onTap = {};
};
struct Paragraph {
    std::vector<TextRun> runs;
    TextStyle style = {};  // for all runs
    static OpenedPart open();
};

// The size a text takes within a width.
QSizeF measureText(const QString& text, const TextStyle& style, const TextDefaults& defaults, double width = 1e9);
