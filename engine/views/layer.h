#pragma once

#include <QPainterPath>
#include <QPixmap>

#include "engine/views/view.h"

// Fades, scales, turns, moves and clips a whole part, with the widgets in it. They keep their focus and their text, and
// the part keeps its room in the layout. Clicks follow a shift, but neither a scale nor a turn.
//
// The part stands above the widgets of earlier neighbours. Children that reach beyond its edges are shown whole.
struct Layer {
    double opacity = 1;
    double scale = 1;
    double turn = 0;              // degrees, clockwise
    QPointF origin = {0.5, 0.5};  // what it scales and turns around, in shares of its size
    QPointF shift = {};           // in pixels
    QPointF slide = {};           // the same, in shares of its size
    std::function<QPainterPath(const QRectF& bounds)> clip = {};  // its edge is smooth
    bool takesInput = true;                                       // or lets clicks through to what lies below
    View child;
    static OpenedPart open();
};

// Takes the size it likes, and is shown smaller where there isn't room for it; never larger.
struct Fitted {
    View child;
    static OpenedPart open();
};

// A picture of a part as it is now, or none once it is gone. The ratio says how many pixels stand for one of the
// screen's measure: 0 as on its screen, 3 for a picture three times as wide as the part.
QPixmap pictureOf(const Context& part, double ratio = 0);
