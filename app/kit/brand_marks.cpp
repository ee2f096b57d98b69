/*
 * Paints the sign flat or turned in space. Both forms end in paintBadge(), a rounded square with
 * paintLogoMark() inside it. The views hand their colours or angle to a paint closure by value,
 * and paintBrandLogo3D() can also be called directly with a painter.
 */
#include "app/kit/brand_marks.h"

#include <cmath>
#include <QMatrix4x4>
#include <QPainter>

#include "app/kit/theme.h"

const QColor deepGreen{0x00, 0x45, 0x2C};

static void paintBadge(QPainter& painter, const QRectF& bounds, const QColor& fill, const QColor& ink) {
    // A size of 32 gives an inset of 6 and leaves 20 for the mark.
    const double size = bounds.width(), inset = size * 3 / 16;
    paintBox(painter, bounds, fill, {}, size / 4);
    paintLogoMark(painter, bounds.adjusted(inset, inset, -inset, -inset), ink);
}

void paintLogoMark(QPainter& painter, const QRectF& bounds, const QColor& color) {
    painter.save();
    painter.translate(bounds.topLeft());
    // The mark is drawn on a field of 24 by 24 units. The width sets the scale of both axes, so
    // the bounds should be square; the lines grow with it, to 3.4 at a width of 48.
    painter.scale(bounds.width() / 24, bounds.width() / 24);
    painter.setBrush(Qt::NoBrush);
    painter.setPen(QPen{color, 1.7, Qt::SolidLine, Qt::FlatCap, Qt::RoundJoin});
    painter.drawRoundedRect(QRectF{QPointF{3.5, 2.5}, QPointF{12.5, 16.5}}, 2, 2);
    painter.setPen(QPen{faded(color, 0.6), 1.7, Qt::SolidLine, Qt::FlatCap, Qt::RoundJoin});
    painter.drawRoundedRect(QRectF{QPointF{11.5, 7.5}, QPointF{20.5, 21.5}}, 2, 2);
    painter.restore();
}

View BrandMark::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const QColor shownFill = fill.isValid() ? fill : theme.accent, shownInk = ink.isValid() ? ink : theme.onAccent;
    return Painted{
        .size = {size, size},
        .paint = [=](QPainter& painter, const QRectF& bounds) { paintBadge(painter, bounds, shownFill, shownInk); },
        .inputs = {shownFill, shownInk}};
}

View BrandLogo::build(Context&) const {
    const TextStyle style{.size = 0.675 * size, .weight = 600, .lineHeight = 1, .letterSpacing = -0.4};
    return Row{.gap = 10, .children = {BrandMark{size}, Text{"Tolvi", style}}};
}

void paintBrandLogo3D(QPainter& painter, QPointF center, double angle) {
    constexpr double size = brandLogo3DSize, depth = 10.56, tilt = -0.16, perspective = 0.0012;
    constexpr int layers = 8;
    QMatrix4x4 turned;
    // Makes points further along the depth axis larger or smaller. Set before the rotations, it
    // acts on points already turned, since each rotate() applies ahead of what the matrix holds:
    // first the angle, then the tilt, then this.
    turned(3, 2) = float(perspective);
    turned.rotate(float(qRadiansToDegrees(tilt)), 1, 0, 0);
    turned.rotate(float(qRadiansToDegrees(angle)), 0, 1, 0);
    painter.save();
    painter.translate(center);
    // Combined with the translation above, so that the sign turns about its centre and not the
    // painter's origin.
    painter.setTransform(turned.toTransform(), true);
    const QRectF face{-size / 2, -size / 2, size, size};
    // From the rearmost layer to the nearest, each covering the one before. At layer 8 the shift
    // is the full depth, at layer 1 an eighth, or 1.32 before the sines; at angle 0 the sideways
    // part vanishes.
    for (int layer = layers; layer >= 1; --layer) {
        const double far = double(layer) / layers;
        paintBox(painter, face.translated(-std::sin(angle) * depth * far, std::sin(tilt) * depth * far),
                 mixed(brandGreen, deepGreen, far), {}, size / 4);
    }
    // The face comes last, over all the layers.
    paintBadge(painter, face, brandWhite, brandGreen);
    painter.restore();
}

View BrandLogo3D::build(Context&) const {
    return Painted{
        .size = {brandLogo3DSize, brandLogo3DSize},
        .paint = [angle = angle](QPainter& painter,
                                 const QRectF& bounds) { paintBrandLogo3D(painter, bounds.center(), angle); },
        .inputs = {angle}};
}
