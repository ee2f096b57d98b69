#pragma once

#include "app/kit/figures.h"

// Parts that the administrators' screens share.

QString formatSeenTime(const std::optional<DateTime>& time);  // hier 18:05
QString screenName(const QString& location);                  // as the menus call it; "/stock/:produitId" is one too

// Side by side, or in pairs in a narrow window.
View fourFigures(const Context& context, std::vector<FigureTile> tiles);

// Figures of the last days up to today: of how many, the reader chooses.
struct PeriodPage {
    QString title, subtitle = {};
    const Provider<int>& days;
    std::vector<int> choices;
    View body;
    View build(Context& context) const;
};
