/*
 * Draws the animated picture of the start and its closing. Three motions are read into one Moment,
 * from which the painting functions derive positions, sizes and opacity without keeping state. The
 * costly background of pictograms is drawn into an image off the event loop, and the logo is
 * painted directly over the latest finished image. exitSignal sets off the closing motion.
 */
#include "app/frame/start_screen.h"

#include <cmath>
#include <numbers>
#include <QMatrix4x4>
#include <QPainter>

#include "app/frame/frame_parts.h"
#include "app/kit/brand_marks.h"
#include "app/kit/pictograms.h"
#include "engine/views/motion.h"
#include "engine/views/stage.h"
#include "engine/views/text_shaping.h"

namespace {

using std::numbers::pi;

constexpr Millis introTime = 1500ms, floatTime = 2800ms, exitTime = 650ms, exitStart = 1770ms;

// Has data once the screen is to close.
const Loader<Nothing> exitSignal{[](Ref) -> Task<Nothing> {
    co_await delay(exitStart);
    co_return {};
}};

// How far the three motions have come.
struct Moment {
    double intro = 0, floating = 0, exit = 0;

    // Turns a stretch of the intro into progress from 0 to 1; start and length are shares of
    // introTime. At an even pace since(0.1, 0.4) begins at 150 ms, is complete at 750 ms and stays
    // 1 after that.
    double since(double start, double length) const { return std::clamp((intro - start) / length, 0.0, 1.0); }
};

// Positions and sizes are shares of the window; a turn is in radians.
struct Floating {
    PictogramKind kind;
    double x, y, size, turn, opacity;
};
constexpr Floating floatings[] = {
    {PictogramKind::Tablette, 0.17, 0.20, 0.19, -0.20, 0.85}, {PictogramKind::Telephone, 0.82, 0.26, 0.22, 0.16, 1.0},
    {PictogramKind::CarteSim, 0.10, 0.55, 0.15, 0.22, 0.55},  {PictogramKind::Montre, 0.90, 0.60, 0.16, -0.18, 0.6},
    {PictogramKind::Casque, 0.26, 0.82, 0.21, 0.12, 0.9},     {PictogramKind::Batterie, 0.76, 0.86, 0.18, -0.24, 0.7},
    {PictogramKind::Ecouteurs, 0.48, 0.08, 0.14, 0.18, 0.5},  {PictogramKind::Puce, 0.06, 0.34, 0.12, -0.26, 0.45},
    {PictogramKind::Chargeur, 0.94, 0.80, 0.13, 0.20, 0.5},   {PictogramKind::Carton, 0.52, 0.96, 0.17, -0.14, 0.75}};

// The start is a dark window in which the green opens as a circle.
void paintIris(QPainter& painter, QSizeF size, const Moment& now) {
    const double open = Curve::easeOutCubic.at(now.since(0, 0.32));
    if (open >= 1) return;
    QPainterPath closed;
    closed.addRect(QRectF{{0, 0}, size});
    // Half the diagonal just reaches the corners: 250 in a window of 300 by 400. The path fills by
    // the odd-even rule, so the circle is a hole in the dark.
    const double radius = open * std::hypot(size.width(), size.height()) / 2;
    closed.addEllipse(QPointF{size.width() / 2, size.height() / 2}, radius, radius);
    painter.fillPath(closed, startScreenDark);
}

// Spirals out of the middle, floats at its position, and is drawn back in the end.
void paintFloating(QPainter& painter, QSizeF window, const Moment& now, int index) {
    const auto& [kind, x, y, size, turn, opacity] = floatings[index];
    // The pictograms start 45 ms apart, index 0 at 150 ms and index 9 at 555 ms, and take 600 ms
    // each.
    const double time = now.since(0.1 + 0.03 * index, 0.4);
    const double out = Curve::easeOutExpo.at(time), grown = Curve::overshoot.at(time);
    const double back = Curve::easeInOutCubic.at(now.exit), there = out * (1 - back);
    if (there <= 0) return;

    const double wave = now.floating * 2 * pi, own = 0.61 * index;
    // Speeds and phases depend on the index so that neighbours don't move in step: index 0 bobs at
    // 0.8 times the wave, index 1 at 1.05, index 2 at 1.3.
    const double bob = std::sin(((index % 3) * 0.25 + 0.8) * wave + own), sway = std::sin(0.7 * wave + own),
                 tilt = std::sin(0.5 * wave + own);
    // Odd and even indexes wind in opposite directions, by half a turn at first. Once there is 1
    // the spiral is 0, and angle and distance give back exactly the x and y of the table.
    const double spiral = (1 - there) * pi * (index % 2 ? -1 : 1);
    const double angle = std::atan2(y - 0.5, x - 0.5) + spiral, distance = there * std::hypot(x - 0.5, y - 0.5);
    const double width = size * window.width() * (0.85 * grown + 0.15) * (1 - 0.7 * back);
    const double height = width * pictogramRatio(kind);

    QMatrix4x4 turned;
    // Adds perspective: a point that the rotations bring to z = 100 is divided by 1.16. It is set
    // first because rotate multiplies on the right, so the rotations act on a point before this
    // does.
    turned(3, 2) = 0.0016f;
    const auto rotate = [&](double radians, int x, int y, int z) {
        turned.rotate(float(qRadiansToDegrees(radians)), float(x), float(y), float(z));
    };
    rotate((1 - grown) * pi / 2.2 + 0.22 * out * tilt + back * pi / 2, 0, 1, 0);
    rotate(std::sin(0.4 * wave + 1.3 * own) * 0.1 * out, 1, 0, 0);
    rotate(turn * out + 0.06 * out * sway + 0.5 * spiral, 0, 0, 1);

    painter.save();
    painter.setOpacity(std::clamp(there * opacity, 0.0, 1.0));
    painter.translate((std::cos(angle) * distance + 0.5) * window.width(),
                      (std::sin(angle) * distance + 0.5) * window.height() + bob * (4 + 2 * (index % 4)) * out);
    // Combines with the translation instead of replacing it, so the shape turns about its own
    // middle; the rectangle below is centred on the origin for that. toTransform drops z but keeps
    // the perspective.
    painter.setTransform(turned.toTransform(), true);
    paintPictogram(painter, {-width / 2, -height / 2, width, height}, kind);
    painter.restore();
}

void paintCentered(QPainter& painter, const QString& text, const TextStyle& style, double top) {
    const FontFace& face = fontFace(style, {.family = "Outfit"});
    const auto line = shapedLine(text, face);
    painter.setPen(style.color);
    line->draw(painter, {-line->width() / 2, top - (face.metrics.height() - face.size) / 2});
}

void paintLogoBlock(QPainter& painter, QSizeF window, const Moment& now) {
    const double seen = Curve::easeOutCubic.at(now.since(0.1, 0.5)), gone = Curve::easeOutCubic.at(now.exit);
    if (seen <= 0) return;
    const double breath = 1 + 0.015 * seen * std::sin(now.floating * pi);
    // Grows from 0 to 1.1 and shrinks to 1 during the exit; the breath adds or takes at most 1.5
    // percent.
    const double scale = (1.1 * seen - 0.1 * gone) * breath;
    constexpr double nameSize = 34, lineSize = 13, height = brandLogo3DSize + 16 + nameSize + 8 + lineSize;

    painter.save();
    painter.setOpacity(seen);
    painter.translate(window.width() / 2, window.height() / 2);
    painter.scale(scale, scale);
    painter.translate(0, -height / 2);
    paintBrandLogo3D(painter, {0, brandLogo3DSize / 2}, (1 - Curve::easeOutQuart.at(seen)) * 2 * pi);
    paintCentered(painter, "Tolvi", {.size = nameSize, .weight = 600, .color = brandWhite, .letterSpacing = -0.6},
                  brandLogo3DSize + 16);
    paintCentered(painter, "Le réseau des professionnels", {.size = lineSize, .color = faded(brandWhite, 0.72)},
                  height - lineSize);
    painter.restore();
}

// Comes nearer, and goes on doing so in the end.
void zoom(QPainter& painter, QSizeF window, const Moment& now) {
    // The factor falls from 1.18 to 1 between 150 and 1200 ms of the intro, then rises to 1.08
    // with the exit.
    const double zoom =
        1.18 - 0.18 * Curve::easeOutCubic.at(now.since(0.1, 0.7)) + 0.08 * Curve::easeInOutCubic.at(now.exit);
    painter.translate(window.width() / 2, window.height() / 2);
    painter.scale(zoom, zoom);
    painter.translate(-window.width() / 2, -window.height() / 2);
}

QImage ground(QSizeF window, double ratio, const Moment& now) {
    QImage image{(window * ratio).toSize(), QImage::Format_RGB32};
    // Set before the painter begins, so that drawing stays in window units: a window of 400 by 800
    // at ratio 2 fills 800 by 1600 pixels.
    image.setDevicePixelRatio(ratio);
    image.fill(brandGreen);
    QPainter painter{&image};
    painter.setRenderHint(QPainter::Antialiasing);
    zoom(painter, window, now);
    paintIris(painter, window, now);
    for (int i = 0; i < int(std::size(floatings)); ++i) paintFloating(painter, window, now, i);
    return image;
}

}  // namespace

class StartScreen::State final : public ViewState<StartScreen> {
    void opened() override {
        intro_.run(introTime);
        floating_.swing(floatTime);
        listening_ = providers().listen([this] { closeIfTold(); }, exitSignal);
        // The signal may have data already, so it is also checked once without waiting for a
        // change.
        closeIfTold();
    }
    void closeIfTold() {
        if (providers().read(exitSignal).hasData()) exit_.run(exitTime);
    }
    View build(Context& context) override {
        context.watch(usageHabitsProvider);  // the dashboard that comes next is ordered by them
        const Moment now{intro_.position(), floating_.position(), exit_.position()};
        // Only one drawing runs at a time. Builds in between show the previous image under a
        // current logo, and before the first image is ready only the dark fill lies behind it.
        if (!isDrawing_ && !context.bounds().isEmpty())
            start(drawGround(now, context.part()->stage().devicePixelRatioF()));
        return Painted{.paint = [now, ground = ground_](QPainter& painter, const QRectF& bounds) {
            painter.fillRect(bounds, startScreenDark);
            painter.drawImage(bounds.topLeft(), ground);
            // The clip comes before the translation because bounds is still in the painter's
            // original coordinates. The zoom below affects the logo alone, as the image already
            // contains its own.
            painter.setClipRect(bounds);
            painter.translate(bounds.topLeft());
            zoom(painter, bounds.size(), now);
            paintLogoBlock(painter, bounds.size(), now);
        }};
    }

    // So many large shapes take longer than a frame, and the program has to start meanwhile.
    Task<void> drawGround(Moment now, double ratio) {
        isDrawing_ = true;
        // Read before the drawing leaves the event loop; the work there gets copies and touches no
        // member.
        const QSizeF window = context().bounds().size();
        ground_ = co_await offLoop<QImage>([=] { return ground(window, ratio, now); });
        isDrawing_ = false;
    }

    Motion intro_{[] {}}, exit_{[] {}};
    Motion floating_{[this] { rebuild(); }};  // goes on throughout, so that one clock draws all three
    QImage ground_;
    bool isDrawing_ = false;
    Subscription listening_;
};

OpenedPart StartScreen::open() { return openState<StartScreen>(); }
