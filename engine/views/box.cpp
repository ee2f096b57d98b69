/*
 * Lays out and paints boxes, and areas that a callback paints. When a new view is shown, a part
 * compares it with the previous one to tell a changed look from a changed layout. Arranging then
 * turns the limits from outside into a size, with the child fitted first. Painting goes from the
 * back to the front: shadow, fill, border. Shadow tiles are shared through Qt's pixmap cache.
 */
#include "engine/views/box.h"

#include <QPainter>
#include <QPixmapCache>

#include "engine/views/motion.h"
#include "engine/views/part.h"

QPainterPath Corners::path(const QRectF& bounds) const {
    // No radius exceeds half the shorter side, so two corners never overlap: on 100 by 30, a
    // wanted radius of 40 becomes 15 and the ends are half circles.
    const double most = std::min(bounds.width(), bounds.height()) / 2;
    const auto radius = [most](double wanted) { return std::min(wanted, most); };
    const double tl = radius(topLeft), tr = radius(topRight), br = radius(bottomRight), bl = radius(bottomLeft);
    QPainterPath path;
    path.moveTo(bounds.left() + tl, bounds.top());
    path.lineTo(bounds.right() - tr, bounds.top());
    // The outline runs clockwise from the top left, while Qt counts angles counter-clockwise:
    // hence each sweep of -90. A radius of zero leaves out the arc, and the two lines meet in a
    // sharp corner.
    if (tr > 0) path.arcTo(bounds.right() - 2 * tr, bounds.top(), 2 * tr, 2 * tr, 90, -90);
    path.lineTo(bounds.right(), bounds.bottom() - br);
    if (br > 0) path.arcTo(bounds.right() - 2 * br, bounds.bottom() - 2 * br, 2 * br, 2 * br, 0, -90);
    path.lineTo(bounds.left() + bl, bounds.bottom());
    if (bl > 0) path.arcTo(bounds.left(), bounds.bottom() - 2 * bl, 2 * bl, 2 * bl, 270, -90);
    path.lineTo(bounds.left(), bounds.top() + tl);
    if (tl > 0) path.arcTo(bounds.left(), bounds.top(), 2 * tl, 2 * tl, 180, -90);
    path.closeSubpath();
    return path;
}

namespace {

// A soft shadow, drawn once per size and kept: nine parts of it are stretched over any box.
QPixmap shadowTile(const Shadow& shadow, double radius) {
    // Each half has room for the blur on both sides of the box's edge and for the corner, with one
    // pixel between the halves to be stretched. Blur 8 and radius 4 give 2 * (16 + 4) + 1 = 41.
    const int reach = int(shadow.blur), side = 2 * (2 * reach + int(radius)) + 1;
    // Holds what the tile's pixels depend on. The box's size and the shift down only matter when
    // the tile is laid out, so boxes that differ in these share it.
    const QString key = QString("shadow %1 %2 %3").arg(shadow.color.rgba()).arg(reach).arg(radius);
    QPixmap tile;
    if (QPixmapCache::find(key, &tile)) return tile;
    tile = QPixmap{side, side};
    tile.fill(Qt::transparent);
    QPainter painter{&tile};
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    // Rings from the outside in, each a little darker: close to a blurred edge and much cheaper.
    const int rings = 2 * reach;
    QColor ring = shadow.color;
    double covered = 0;
    for (int i = 0; i < rings; ++i) {
        // The wanted opacity rises smoothly from the outermost ring to the shadow's full alpha at
        // the last one, where t is 1.
        const double t = double(i + 1) / rings, wanted = shadow.color.alphaF() * t * t * (3 - 2 * t);
        // A ring is painted over those before it, so it adds just what is lacking. With 0.2
        // covered and 0.3 wanted, it needs 0.1 / 0.8 = 0.125.
        const double alpha = (wanted - covered) / (1 - covered);
        covered = wanted;
        ring.setAlphaF(float(std::clamp(alpha, 0.0, 1.0)));
        painter.setBrush(ring);
        const double inset = i;
        // At an inset of `reach` the ring lies on the box's own edge and has exactly its radius.
        // Rings further out are rounder, those further in sharper, down to square.
        const double corner = std::max(0.0, radius + reach - inset);
        painter.drawRoundedRect(QRectF{0, 0, double(side), double(side)}.adjusted(inset, inset, -inset, -inset), corner,
                                corner);
    }
    QPixmapCache::insert(key, tile);
    return tile;
}

void paintShadow(QPainter& painter, const QRectF& bounds, const Shadow& shadow, double radius) {
    const QPixmap tile = shadowTile(shadow, radius);
    const double reach = shadow.blur, edge = (tile.width() - 1) / 2.0;
    const QRectF outer = bounds.adjusted(-reach, -reach, reach, reach).translated(0, shadow.down);
    // The tile's corners keep their size where there is room. On a small box they shrink to half
    // of it, or they would overlap.
    const double corner = std::min({edge, outer.width() / 2, outer.height() / 2});
    const double xs[] = {outer.left(), outer.left() + corner, outer.right() - corner, outer.right()};
    const double ys[] = {outer.top(), outer.top() + corner, outer.bottom() - corner, outer.bottom()};
    // Cuts the tile around its middle pixel: 41 wide gives 0, 20, 21 and 41. Only the strip from
    // 20 to 21 is stretched over a long side, so the blur keeps its width there.
    const double from[] = {0, edge, edge + 1, double(tile.width())};
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 3; ++column)
            painter.drawPixmap(QRectF{QPointF{xs[column], ys[row]}, QPointF{xs[column + 1], ys[row + 1]}}, tile,
                               QRectF{QPointF{from[column], from[row]}, QPointF{from[column + 1], from[row + 1]}});
}

// Gradients laid onto their bounds: left to Qt, they misplace the next text (a painter's emulation lasts too long).
QBrush placedOn(const QRectF& bounds, const QBrush& fill) {
    if (!fill.gradient() || fill.gradient()->coordinateMode() == QGradient::LogicalMode) return fill;
    QGradient gradient = *fill.gradient();
    gradient.setCoordinateMode(QGradient::LogicalMode);
    QBrush placed{gradient};
    // Maps the unit square onto the bounds, scaling before moving: a gradient's point (0.5, 0.5)
    // lands in their centre.
    placed.setTransform(QTransform::fromTranslate(bounds.left(), bounds.top()).scale(bounds.width(), bounds.height()));
    return placed;
}

Corners inset(const Corners& corners, double by) {
    // Keeps an inner outline parallel to the outer one: radius 8 becomes 6 inside a border of 2. A
    // square corner stays square.
    const auto within = [by](double corner) { return std::max(0.0, corner - by); };
    return {within(corners.topLeft), within(corners.topRight), within(corners.bottomRight), within(corners.bottomLeft)};
}

// The colour of a translucent line on an opaque ground. Qt shares translucent areas out to other threads as soon as
// they are some 50 pixels high, and waits for them: for the outline of a card that takes longer than its painting.
QColor laidOn(const QBrush& ground, const QColor& line) {
    // An opaque line needs no mixing. On a gradient or a translucent ground there is no single
    // colour to mix it with, so the line stays translucent.
    if (line.alpha() == 255 || ground.style() != Qt::SolidPattern || !ground.isOpaque()) return line;
    const QColor opaque = QColor::fromRgb(line.rgb());
    return mix(ground.color(), opaque, line.alphaF());
}

// A line as thick as its neighbours, whatever the screen's scale: in whole pixels of it.
void paintLine(QPainter& painter, const QRectF& line, const QColor& color) {
    // An edge that isn't wanted arrives here with no thickness. It has to stop before the rounding
    // below, which would make it a whole pixel.
    if (line.isEmpty()) return;
    const QTransform toScreen = painter.deviceTransform();
    const QRectF onScreen = toScreen.mapRect(line);
    const QRectF whole{std::round(onScreen.left()), std::round(onScreen.top()),
                       std::max(1.0, std::round(onScreen.width())), std::max(1.0, std::round(onScreen.height()))};
    painter.fillRect(toScreen.inverted().mapRect(whole), color);
}

}  // namespace

void paintBox(QPainter& painter, const QRectF& bounds, const QBrush& fill, const Border& border,
              const Corners& radius) {
    constexpr Qt::Edges allEdges = Qt::TopEdge | Qt::LeftEdge | Qt::RightEdge | Qt::BottomEdge;
    const bool hasBorder = border.color.isValid() && border.width > 0;
    const QColor lineColor = laidOn(fill, border.color);
    const bool isFramed = hasBorder && border.edges == allEdges;
    if (isFramed) {
        // A pen paints to both sides of its path. Moved in by half its width, a border of 2 covers
        // the outermost 2 units of the bounds and nothing beyond them.
        const double half = border.width / 2;
        painter.setPen(QPen{lineColor, border.width});
        painter.setBrush(placedOn(bounds, fill));
        painter.drawPath(inset(radius, half).path(bounds.adjusted(half, half, -half, -half)));
        return;
    }
    if (fill.style() != Qt::NoBrush) {
        painter.setPen(Qt::NoPen);
        painter.setBrush(placedOn(bounds, fill));
        if (radius.areSquare())
            painter.drawRect(bounds);
        else
            painter.drawPath(radius.path(bounds));
    }
    if (!hasBorder) return;
    const auto line = [&](Qt::Edge edge) { return border.edges & edge ? border.width : 0; };
    // What the wanted edges leave over: with only a bottom edge of 1, a box of 100 by 40 keeps 100
    // by 39.
    const QRectF inner =
        bounds.adjusted(line(Qt::LeftEdge), line(Qt::TopEdge), -line(Qt::RightEdge), -line(Qt::BottomEdge));
    if (radius.areSquare()) {  // an outline would leave slivers of the missing edges between two pixels
        paintLine(painter, QRectF{bounds.topLeft(), QPointF{bounds.right(), inner.top()}}, lineColor);
        paintLine(painter, QRectF{QPointF{bounds.left(), inner.bottom()}, bounds.bottomRight()}, lineColor);
        // The sides run only between the top and the bottom line. A translucent colour would
        // otherwise be laid on twice in the corners, and look darker there.
        paintLine(painter, QRectF{QPointF{bounds.left(), inner.top()}, inner.bottomLeft()}, lineColor);
        paintLine(painter, QRectF{inner.topRight(), QPointF{bounds.right(), inner.bottom()}}, lineColor);
        return;
    }
    QPainterPath lines = radius.path(bounds);
    lines.addPath(inset(radius, border.width).path(inner));
    // Fills only what lies between the two outlines. Along the straight part of a missing edge
    // they coincide, so nothing is painted there.
    lines.setFillRule(Qt::OddEvenFill);
    painter.fillPath(lines, lineColor);
}

class BoxPart final : public WrappingPart<Box> {
public:
    std::optional<double> baseline() const override {
        const auto inner = child() ? child()->baseline() : std::nullopt;
        // The child measures from its own top, which lies below the box's by the padding.
        return inner ? std::optional{*inner + view().padding.top} : std::nullopt;
    }

private:
    void shown(const Box* previous) override {
        if (previous && !looksLike(*previous)) lookChanged();
        // These are the fields that arrange reads. One that it comes to use belongs in this list
        // too.
        showLaidOutBy(previous, &Box::width, &Box::height, &Box::minWidth, &Box::maxWidth, &Box::minHeight,
                      &Box::maxHeight, &Box::padding);
    }

    bool looksLike(const Box& other) const {
        return other.fill == view().fill && other.border == view().border && other.radius == view().radius &&
               other.shadow == view().shadow;
    }

    QSizeF arrange(const Constraints& constraints) override {
        const Box& box = view();
        Constraints own = constraints;
        const auto narrow = [](double& least, double& most, double min, double max) {
            const double outerLeast = least, outerMost = most;
            // The outer limits win over the box's own, and its least over its most: within 0 to
            // 300, a least of 100 and a most of 50 give 100 for both. Starting the second range at
            // `least` also keeps it valid for std::clamp.
            least = std::clamp(min, outerLeast, outerMost);
            most = std::clamp(max, least, outerMost);
        };
        // A fixed width serves as both limits and overrides minWidth and maxWidth. Within 0 to
        // 300, a width of 80 leaves only 80, and one of 400 only 300.
        narrow(own.minWidth, own.maxWidth, box.width.value_or(std::max(box.minWidth, constraints.minWidth)),
               box.width.value_or(box.maxWidth));
        narrow(own.minHeight, own.maxHeight, box.height.value_or(std::max(box.minHeight, constraints.minHeight)),
               box.height.value_or(box.maxHeight));
        const double sides = box.padding.left + box.padding.right, ends = box.padding.top + box.padding.bottom;
        QSizeF inner{0, 0};
        if (child()) {
            inner = child()->fit(own.inset(sides, ends));
            child()->moveTo({box.padding.left, box.padding.top});
        }
        // Without limits that say otherwise the box wraps its content: a child 50 wide with 10 of
        // padding on each side makes 70. A box with no child falls back on its padding, raised to
        // its least size.
        return own.clamp({inner.width() + sides, inner.height() + ends});
    }

    bool paintsItself() const override {
        return view().fill.style() != Qt::NoBrush || view().border.color.isValid() || view().shadow.blur > 0;
    }
    // One margin for all sides, set by the bottom, where the blur and the shift add up: 8 and 2
    // reach 10 beyond the box.
    double paintMargin() const override { return view().shadow.blur + view().shadow.down; }
    void paint(QPainter& painter, const QRectF& bounds) const override {
        // The shadow comes first, as it also lies beneath the box. Its tile has the same rounding
        // at each corner, taken from the top left.
        if (view().shadow.blur > 0) paintShadow(painter, bounds, view().shadow, view().radius.topLeft);
        paintBox(painter, bounds, view().fill, view().border, view().radius);
    }
    void paintChildren(QPainter& painter, const QRectF& exposed) const override {
        if (!view().clips) return Part::paintChildren(painter, exposed);
        painter.save();
        // Intersecting keeps the clip of a box further out, so a nested one can only narrow it.
        // The restore below ends it before anything else is painted.
        painter.setClipPath(view().radius.path(boundsOnHost()), Qt::IntersectClip);
        Part::paintChildren(painter, exposed);
        painter.restore();
    }
};

class PaintedPart final : public WrappingPart<Painted> {
    void shown(const Painted* previous) override {
        // Two paint functions can't be compared, so the inputs stand for what is drawn. With none
        // given, each new view counts as a changed look.
        if (!previous || view().inputs.empty() || previous->inputs != view().inputs) lookChanged();
        showLaidOutBy(previous, &Painted::size);
    }
    QSizeF arrange(const Constraints& constraints) override {
        // A length that isn't given takes all the room, or nothing where the room has no end: a
        // size of 0 by 24 within a width of 300 becomes 300 by 24.
        const auto length = [](double own, double most) { return own > 0 ? own : most == unbounded ? 0 : most; };
        QSizeF size = view().size;
        // Around a child the size is only the least: 40 by 40 with a child of 60 by 20 gives 60 by
        // 40.
        if (child())
            size = size.expandedTo(child()->fit(constraints));
        else
            size = {length(size.width(), constraints.maxWidth), length(size.height(), constraints.maxHeight)};
        return size;
    }
    bool paintsItself() const override { return true; }
    void paint(QPainter& painter, const QRectF& bounds) const override {
        painter.save();
        // A failure in the callback ends in the log and not in Qt's painting, so the restore is
        // reached after it too.
        callSafely(view().paint, painter, bounds);
        painter.restore();
    }
};

OpenedPart Box::open() { return std::make_unique<BoxPart>(); }
OpenedPart Painted::open() { return std::make_unique<PaintedPart>(); }
