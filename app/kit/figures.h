#pragma once

#include "engine/views/view.h"

// Amounts and counts that a screen sums up: single tiles, or a strip above a list.

enum class FigureTone { Neutre, Accent, Positif, Alerte, Negatif };

struct FigureTile {
    QString label, value;  // the value shrinks rather than being cut
    QString caption = {};
    FigureTone tone = FigureTone::Neutre;
    QString icon = {};   // before the label
    View trailing = {};  // beside the label
    double share = 1;    // of the row's width
    bool isProminent = false;
    std::function<void()> onTap = {};
    View build(Context& context) const;
};

// "12 vente(s)"; a blank while it isn't known, so that nothing moves later.
QString countOrBlank(std::optional<double> count, const char* what);

// Tiles of equal height side by side.
struct FigureTilesRow {
    std::vector<FigureTile> tiles;
    QString note = {};
    View build(Context& context) const;
};

struct StripFigure {
    QString label, value, caption = {};
    FigureTone tone = FigureTone::Neutre;
    bool operator==(const StripFigure&) const = default;
};

// Amounts of one record, the main one first: a strip, or a card of lines where there is only a column for them.
struct RecordFigures {
    std::vector<StripFigure> figures;
    QString note = {};
    bool operator==(const RecordFigures&) const = default;
    View build(Context& context) const;
};
struct FigureLayout {
    bool isColumn = false;  // provided by the page
    bool operator==(const FigureLayout&) const = default;
};

struct FigureStrip {
    std::vector<StripFigure> figures;
    QString note = {};
    bool operator==(const FigureStrip&) const = default;
    View build(Context& context) const;
};
