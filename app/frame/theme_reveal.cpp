/*
 * Covers a change of theme or frame with a picture of the old look, which is cut away or faded
 * while the new look already stands beneath. The toggle button leaves its centre in circleCenter
 * and then changes the mode; the update that follows takes the point out, keeps the picture and
 * runs the motion. Each step rebuilds the stack, and the picture is dropped at the end.
 */
#include "app/frame/frame_parts.h"

#include <QApplication>
#include <QPainter>

#include "app/core/preferences.h"
#include "engine/views/motion.h"

namespace {

constexpr Millis circleTime = 450ms, fadeTime = 200ms;

// The point of the window from which the next look spreads.
const Provider<std::optional<QPointF>> circleCenter{[](Ref&) { return std::optional<QPointF>{}; }};

// The radius at which a circle covers all of the bounds: from the top right corner of a 400 by 300
// window it is 500, the way to the bottom left.
double farthestCorner(const QRectF& bounds, QPointF from) {
    double farthest = 0;
    for (const QPointF corner : {bounds.topLeft(), bounds.topRight(), bounds.bottomLeft(), bounds.bottomRight()})
        farthest = std::max(farthest, QLineF{from, corner}.length());
    return farthest;
}

// Colours for the parts that Qt draws by itself, such as the menu of a text field.
void colorSystemParts(const Theme& theme) {
    QPalette palette{theme.card, theme.card};
    palette.setColor(QPalette::Base, theme.card);
    palette.setColor(QPalette::Highlight, theme.accent);
    palette.setColor(QPalette::HighlightedText, theme.onAccent);
    for (const auto role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText}) {
        palette.setColor(role, theme.foreground);
        // Has to follow the line above, which sets the role for all groups, the disabled one
        // included.
        palette.setColor(QPalette::Disabled, role, theme.mutedText);
    }
    QApplication::setPalette(palette);
}

}  // namespace

class ThemeReveal::State final : public ViewState<ThemeReveal> {
    void opened() override { colorSystemParts(view().theme); }
    void updated(const ThemeReveal& previous) override {
        if (view().theme != previous.theme) colorSystemParts(view().theme);
        const bool isOther = view().theme != previous.theme || view().isFramed != previous.isFramed;
        if (!isOther || view().theme.isTouch != previous.theme.isTouch) return;
        const auto from = providers().read(circleCenter);
        // Cleared even when no motion follows, or a later change from elsewhere would spread from
        // an old tap.
        providers().set(circleCenter, std::nullopt);
        // A change during a running reveal keeps the first picture and its motion; the new theme
        // still appears beneath.
        if (isMotionReduced() || !before_.isNull()) return;
        before_ = pictureOf(context());  // what is shown is still the old look
        center_ = from;
        // The position is still 1 after an earlier run, and build would drop the new picture at
        // once.
        motion_.set(0);
        motion_.run(center_ ? circleTime : fadeTime);
    }

    View build(Context&) override {
        if (motion_.position() == 1) before_ = {};
        return Stack{{withTheme(view().theme, view().child), before_.isNull() ? View{} : oldLook()}};
    }
    View oldLook() const {
        const double step = motion_.position();
        // With a centre, the circle is a hole in the rectangle by the odd-even rule and the
        // picture stays opaque. Without one, the whole picture fades: at step 0.25 its opacity is
        // 0.75.
        const auto paint = [before = before_, center = center_, step](QPainter& painter, const QRectF& bounds) {
            painter.setOpacity(center ? 1 : 1 - step);
            QPainterPath left;
            left.addRect(bounds);
            if (center) {
                const double radius = farthestCorner(bounds, *center) * Curve::easeInOut.at(step);
                left.addEllipse(*center, radius, radius);
            }
            painter.fillPath(left, before);
        };
        return Layer{.takesInput = false, .child = Painted{.paint = paint}};
    }

    QPixmap before_;
    std::optional<QPointF> center_;
    Motion motion_{[this] { rebuild(); }};
};

OpenedPart ThemeReveal::open() { return openState<ThemeReveal>(); }

View ThemeToggleButton::build(Context& context) const {
    const bool isDark = themeOf(context).isDark;
    return IconOnlyButton{.icon = isDark ? "sun" : "moon",
                          .label = isDark ? "Passer en clair" : "Passer en sombre",
                          .onTap = [context, isDark] {
                              // Comes before the change of mode, because the update that follows
                              // reads the point.
                              context.providers().set(circleCenter, context.bounds().center());
                              setThemeMode(context, isDark ? ModeTheme::clair : ModeTheme::sombre);
                          }};
}
