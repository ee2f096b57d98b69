#pragma once

#include <cmath>
#include <optional>
#include <QBrush>
#include <QPainterPath>
#include <QVariant>

#include "engine/views/view.h"

// Distances from four edges: {12} all, {16, 12} sides and ends, {left, top, right, bottom}.
struct Insets {
    constexpr Insets() = default;
    constexpr Insets(double all) : Insets{all, all, all, all} {}
    constexpr Insets(double horizontal, double vertical) : Insets{horizontal, vertical, horizontal, vertical} {}
    constexpr Insets(double left, double top, double right, double bottom)
        : left{left}, top{top}, right{right}, bottom{bottom} {}
    bool operator==(const Insets&) const = default;

    double left = 0, top = 0, right = 0, bottom = 0;
};

// {8} all corners, or one by one from the top left, clockwise.
struct Corners {
    constexpr Corners() = default;
    constexpr Corners(double all) : Corners{all, all, all, all} {}
    constexpr Corners(double topLeft, double topRight, double bottomRight, double bottomLeft)
        : topLeft{topLeft}, topRight{topRight}, bottomRight{bottomRight}, bottomLeft{bottomLeft} {}
    bool operator==(const Corners&) const = default;

    bool areSquare() const { return *this == Corners{}; }
    QPainterPath path(const QRectF& bounds) const;

    double topLeft = 0, topRight = 0, bottomRight = 0, bottomLeft = 0;
};

struct Border {
    QColor color;
    double width = 1;
    Qt::Edges edges = Qt::TopEdge | Qt::LeftEdge | Qt::RightEdge | Qt::BottomEdge;
    bool operator==(const Border&) const = default;
};

struct Shadow {
    QColor color;
    double blur = 0;
    double down = 0;
    bool operator==(const Shadow&) const = default;
};

// Room around a child, and what is painted behind it. Without a child it is as small as it may be.
struct Box {
    std::optional<double> width = {}, height = {};
    double minWidth = 0, maxWidth = INFINITY, minHeight = 0, maxHeight = INFINITY;
    Insets padding = {};
    QBrush fill = {};  // a colour, or a gradient in QGradient::ObjectMode
    Border border = {};
    Corners radius = {};
    Shadow shadow = {};
    bool clips = false;  // cuts painted children at the rounded edge
    View child;
    static OpenedPart open();
};

// Paints `bounds` in its own way: again only when `inputs` differ from the last.
struct Painted {
    QSizeF size = {};  // takes all the room there is in a direction given as 0
    std::function<void(QPainter&, const QRectF& bounds)> paint;
    std::vector<QVariant> inputs = {};  // none: again at every build
    View child;
    static OpenedPart open();
};

void paintBox(QPainter& painter, const QRectF& bounds, const QBrush& fill, const Border& border, const Corners& radius);
