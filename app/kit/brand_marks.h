#pragma once

#include <QColor>

#include "engine/views/view.h"

class QPainter;

inline const QColor brandGreen{0x00, 0x88, 0x58}, brandWhite{0xFC, 0xFC, 0xFC};

// The product's sign: two overlapping phones.
struct BrandMark {
    double size = 32;
    QColor fill = {}, ink = {};  // the theme's accent when left out
    bool operator==(const BrandMark&) const = default;
    View build(Context& context) const;
};

// The sign and the name beside it.
struct BrandLogo {
    double size = 32;
    bool operator==(const BrandLogo&) const = default;
    View build(Context& context) const;
};

// The sign as a solid thing that turns about its upright axis.
struct BrandLogo3D {
    double angle = 0;  // radians
    bool operator==(const BrandLogo3D&) const = default;
    View build(Context& context) const;
};

inline constexpr double brandLogo3DSize = 96;
void paintBrandLogo3D(QPainter& painter, QPointF center, double angle);
void paintLogoMark(QPainter& painter, const QRectF& bounds, const QColor& color);
