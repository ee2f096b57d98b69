/*
 * Paints pictograms from shapes given as shares of their bounds, so they fit any size.
 * paintPictogram() makes a Drawing and lets the table's entry for the kind add shapes to it:
 * bodies are filled at once, while their outlines and the other lines gather in one path that the
 * destructor paints on top. A kind's number is its index in the table, so the order of the entries
 * must match that of PictogramKind.
 */
#include "app/kit/pictograms.h"

#include <QPainter>
#include <QPainterPath>

#include "app/kit/theme.h"

namespace {

// Positions are shares of the width and of the height; radii are shares of the width. All lines are painted together at
// the end: where translucent ones cross they would show brighter.
class Drawing {
public:
    static constexpr double lineWidth = 0.055;

    Drawing(QPainter& painter, const QRectF& bounds) : painter_{painter}, bounds_{bounds} {
        painter_.setPen(Qt::NoPen);
        // With the default odd-even rule, places where two strokes overlap would be left as holes.
        lines_.setFillRule(Qt::WindingFill);
    }
    // The painter must still be active when the drawing goes out of scope, or the lines are lost.
    ~Drawing() { painter_.fillPath(lines_, faded(ink, 0.55)); }

    void body(const QRectF& box, double radius) { fill(frame(box, radius)); }
    // The outline needs at least one corner, for front().
    void body(const QPolygonF& outline) {
        QPainterPath path;
        path.moveTo(at(outline.front()));
        for (const QPointF& corner : outline) path.lineTo(at(corner));
        path.closeSubpath();
        fill(draw(path));
    }
    QPainterPath frame(const QRectF& box, double radius) {
        QPainterPath path;
        // Taken from the width for both directions, so corners stay round when the bounds aren't
        // square.
        const double corner = radius * bounds_.width();
        path.addRoundedRect(placed(box), corner, corner);
        return draw(path);
    }
    void line(QPointF from, QPointF to, double weight = 1) {
        QPainterPath path{at(from)};
        path.lineTo(at(to));
        draw(path, weight);
    }
    void ring(QPointF center, double radius) {
        QPainterPath path;
        path.addEllipse(at(center), radius * bounds_.width(), radius * bounds_.width());
        draw(path);
    }
    void arch(const QRectF& oval) {
        QPainterPath path;
        // An arc begins at the right end of the oval and 180 degrees lead over the top to the left
        // end. Without this move a line would come in from the path's origin.
        path.arcMoveTo(placed(oval), 0);
        path.arcTo(placed(oval), 0, 180);
        draw(path);
    }

private:
    QPointF at(QPointF share) const {
        return bounds_.topLeft() + QPointF{share.x() * bounds_.width(), share.y() * bounds_.height()};
    }
    QRectF placed(const QRectF& box) const { return {at(box.topLeft()), at(box.bottomRight())}; }

    // Adds the stroke's outline to the lines and gives back the bare path, which body() fills. At
    // a width of 40 and weight 1 the stroke is 2.2 wide, half of it on either side, so a shape
    // along the bounds reaches 1.1 beyond them.
    QPainterPath draw(const QPainterPath& path, double weight = 1) {
        QPainterPathStroker stroker;
        stroker.setWidth(lineWidth * weight * bounds_.width());
        stroker.setCapStyle(Qt::RoundCap);
        stroker.setJoinStyle(Qt::RoundJoin);
        lines_.addPath(stroker.createStroke(path));
        return path;
    }
    void fill(const QPainterPath& path) { painter_.fillPath(path, faded(ink, 0.07)); }

    static inline const QColor ink{0xFC, 0xFC, 0xFC};
    QPainter& painter_;
    QRectF bounds_;
    QPainterPath lines_;
};

// Takes the edges, where QRectF's own four numbers would be a corner and a size.
QRectF between(double left, double top, double right, double bottom) {
    return {QPointF{left, top}, QPointF{right, bottom}};
}
const QRectF all = between(0, 0, 1, 1);

// The drawing is a plain function pointer, so the lambdas below can't capture anything.
struct Pictogram {
    double ratio;  // height to width
    void (*draw)(Drawing&);
};

const Pictogram pictograms[] = {
    {1.9,
     [](Drawing& d) {
         d.body(all, 0.2), d.line({0.36, 0.085}, {0.64, 0.085}, 1.4);
     }},
    {1.35,
     [](Drawing& d) {
         d.body(all, 0.1), d.line({0.4, 0.945}, {0.6, 0.945});
     }},
    {1.6,
     [](Drawing& d) {
         d.frame(between(0.22, 0, 0.78, 0.26), 0.08), d.frame(between(0.22, 0.74, 0.78, 1), 0.08);
         d.body(between(0, 0.22, 1, 0.78), 0.24);
         // Gives 0.967. The thicker line then covers about 0.931 to 1.003 of the width and stays
         // within the body's outline, which reaches 1.0275.
         const double crown = 1 - 0.6 * Drawing::lineWidth;
         d.line({crown, 0.42}, {crown, 0.54}, 1.3);
     }},
    {1,
     [](Drawing& d) {
         // Just the upper half of this oval is drawn. Its ends are at half its height, 0.54, and
         // at x = 0.14 and 0.86, where the two bodies are centred and cover them.
         d.arch(between(0.14, 0.06, 0.86, 1.02));
         for (const double x : {0.14, 0.86}) d.body(between(x - 0.14, 0.45, x + 0.14, 0.87), 0.12);
     }},
    {0.85,
     [](Drawing& d) {
         d.body(between(0, 0.18, 1, 1), 0.26), d.line({0.08, 0.42}, {0.92, 0.42});
         d.ring({0.34, 0.72}, 0.11), d.ring({0.66, 0.72}, 0.11);
     }},
    {0.55,
     [](Drawing& d) {
         d.body(all, 0.09);
         for (const double x : {0.16, 0.26, 0.36, 0.46}) d.ring({x, 0.5}, 0.022);
         d.frame(between(0.76, 0.38, 0.9, 0.62), 0.02);
     }},
    {1.3,
     [](Drawing& d) {
         // The step from (0.7, 0) to (1, 0.22) cuts off the upper right corner.
         d.body(QPolygonF{{{0, 0}, {0.7, 0}, {1, 0.22}, {1, 1}, {0, 1}}});
         d.frame(between(0.22, 0.34, 0.78, 0.76), 0.05), d.line({0.22, 0.55}, {0.78, 0.55});
     }},
    {1,
     [](Drawing& d) {
         d.body(between(0.22, 0.22, 0.78, 0.78), 0.07), d.frame(between(0.38, 0.38, 0.62, 0.62), 0.03);
         for (const double y : {0.34, 0.5, 0.66}) d.line({0.22, y}, {0.06, y}), d.line({0.78, y}, {0.94, y});
     }},
    {1,
     [](Drawing& d) {
         d.body(between(0, 0.3, 1, 1), 0.2);
         for (const double x : {0.34, 0.66}) d.line({x, 0.3}, {x, 0.04}, 1.2);
     }},
    {0.95,
     [](Drawing& d) {
         d.body(between(0, 0.3, 1, 1), 0);
         d.line({0, 0.3}, {0.5, 0.06}), d.line({1, 0.3}, {0.5, 0.06}), d.line({0.5, 0.06}, {0.5, 1});
     }},
};

}  // namespace

// The kind isn't checked against the table, so a new one needs an entry here first.
double pictogramRatio(PictogramKind kind) { return pictograms[int(kind)].ratio; }

void paintPictogram(QPainter& painter, const QRectF& bounds, PictogramKind kind) {
    // Its end of life at the closing brace is what paints the lines, after the entry has added
    // them all.
    Drawing drawing{painter, bounds};
    pictograms[int(kind)].draw(drawing);
}

// The height follows from the ratio, which keeps the proportions: 100 wide with 1.9 is 190 high.
View PictogramBox::build(Context&) const {
    return Painted{
        .size = {width, width * pictogramRatio(kind)},
        .paint = [kind = kind](QPainter& painter, const QRectF& bounds) { paintPictogram(painter, bounds, kind); },
        .inputs = {int(kind)}};
}
