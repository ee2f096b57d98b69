/*
 * Builds the window's own title bar: a grip with brand and notices that moves the window, and
 * beside it three caption buttons drawn by hand. WindowTitleBar picks the theme and hands it down,
 * and each button derives its colours from that theme and its tap state, then paints its glyph in
 * whole screen pixels. The taps and drags start tasks that act on the window. The grip and the
 * maximise button carry object names on their widgets.
 */
#include "app/frame/frame_parts.h"

#include <cmath>
#include <QPainter>

#include "app/core/destinations.h"
#include "app/frame/window_control.h"
#include "app/kit/brand_marks.h"
#include "app/kit/screen.h"
#include "engine/channels/channel_names.h"
#include "engine/views/drag.h"

namespace {

// Names the widget that it is painted on.
struct PartOfFrame {
    const char* name;
    View child;
    View build(Context& context) const {
        context.part()->host()->setObjectName(name);
        return child;
    }
};

enum class Glyph { Minimise, Maximise, Close };

struct CaptionColors {
    QColor hoveredFill, pressedFill;
    QColor idleInk, hoveredInk, pressedInk;
};

// Apart from the red of the close button, the fills are faint layers that let the bar show
// through: black at 0.0373 has an alpha of about 10 out of 255.
CaptionColors colorsOf(Glyph glyph, bool isDark) {
    const QColor black{Qt::black}, white{Qt::white}, red{0xC4, 0x2B, 0x1C};
    if (glyph == Glyph::Close)
        return {red, faded(red, 0.9), isDark ? white : faded(black, 0.8956), white, faded(white, isDark ? 0.786 : 0.7)};
    if (isDark) return {faded(white, 0.0605), faded(white, 0.0419), white, white, faded(white, 0.786)};
    return {faded(black, 0.0373), faded(black, 0.0241), faded(black, 0.8956), faded(black, 0.8956),
            faded(black, 0.6063)};
}

// Thin lines that fall on whole pixels of the screen, however it enlarges, as the system draws them.
void paintGlyph(QPainter& painter, const QRectF& bounds, Glyph glyph, const QColor& ink) {
    const QTransform toScreen = painter.deviceTransform();
    // A line is a whole number of pixels wide, and at least one: at scale 1.5 it is 1 pixel or
    // 0.67 units, at scale 2 it is 2 pixels or 1 unit.
    const double scale = toScreen.m11(), line = std::max(1.0, std::floor(scale)) / scale;
    // Rounds the corner to a whole pixel on the screen and maps it back into the painter's units.
    const QPointF corner = toScreen.inverted().map(QPointF{toScreen.map(bounds.topLeft()).toPoint()});
    // The strokes are centred on the box, so it is one line smaller than the glyph and starts half
    // a line inside. At scale 1.5 and width 10 the box measures 14 pixels and its strokes cover
    // 15.
    const double side = std::round(bounds.width() * scale) / scale - line;
    const QRectF box{corner + QPointF{line, line} / 2, QSizeF{side, side}};
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen{ink, line, Qt::SolidLine, Qt::FlatCap, Qt::MiterJoin});
    // A whole number of pixels below the box's top, so this line falls on the pixel grid just as
    // the top edge does.
    const double middle = box.top() + std::round(side * scale / 2) / scale;
    switch (glyph) {
        case Glyph::Minimise:
            // Half a line longer at both ends, because the flat caps would otherwise stop short of
            // the width that the square's strokes reach.
            painter.drawLine(QLineF{box.left() - line / 2, middle, box.right() + line / 2, middle});
            break;
        case Glyph::Maximise: painter.drawRect(box); break;
        case Glyph::Close:
            painter.setPen(QPen{ink, 1.3 * line});  // slanted lines look thinner
            painter.drawLine(QLineF{box.topLeft(), box.bottomRight()});
            painter.drawLine(QLineF{box.topRight(), box.bottomLeft()});
            break;
    }
}

struct CaptionButton {
    Glyph glyph;
    QString label;
    // A plain function pointer can be compared, which the defaulted equality needs; std::function
    // can't.
    Task<void> (*action)();
    bool operator==(const CaptionButton&) const = default;

    View build(Context& context) const {
        const CaptionColors colors = colorsOf(glyph, themeOf(context).isDark);
        const auto look = [glyph = glyph, colors](const TapState& now) -> View {
            // Pressed is asked first, since a pressed button is usually hovered as well. The idle
            // fill stays an invalid colour.
            const QColor ink = now.isPressed ? colors.pressedInk : now.isHovered ? colors.hoveredInk : colors.idleInk;
            const QColor fill = now.isPressed ? colors.pressedFill : now.isHovered ? colors.hoveredFill : QColor{};
            const View drawing = Painted{
                .size = {10, 10},
                .paint = [=](QPainter& painter, const QRectF& bounds) { paintGlyph(painter, bounds, glyph, ink); },
                .inputs = {ink}};
            const View button = Box{.width = 46,
                                    .height = 32,
                                    .fill = fill.isValid() ? QBrush{fill} : QBrush{},
                                    .child = Aligned{.child = drawing}};
            // In a maximised window the corner of the screen closes it.
            const View area = Box{.width = 46, .height = titleBarHeight, .child = Aligned{.child = button}};
            return glyph == Glyph::Maximise ? PartOfFrame{maximiseButtonName, area} : area;
        };
        return Tap{.onTap = [action = action] { start(action()); },
                   .spokenLabel = label,
                   .takesFocus = false,
                   .tooltip = label,
                   .look = look};
    }
};

}  // namespace

QColor chromeBackground(const Theme& theme) {
    return mixed(theme.foreground, theme.background, theme.isDark ? 0.035 : 0.045);
}

View WindowTitleBar::build(Context& context) const {
    // Notices may stand at the other end.
    const View notice = Aligned{.x = 0, .child = Row{.children = {OfflineNotice{}, OldDataNotice{}}}};
    const View content = Box{.height = titleBarHeight,
                             .padding = {14, 0, 0, 0},
                             .child = Row{.gap = gap12, .children = {BrandLogo{20}, Expanded{notice}}}};
    // The grip wraps only the content and not the caption buttons, so a press on those doesn't
    // start a drag.
    const View grip = Drag{.onStart = [] { start(startWindowDrag()); },
                           .onDoubleTap = [](QPointF) { start(toggleMaximised()); },
                           .child = PartOfFrame{titleBarName, content}};
    // Makes the bar build again when the pages change, so that it leaves the dark theme once the
    // start path is left.
    context.watch(openPagesProvider);
    const bool isStarting = pathOf(currentLocation(context)) == startPath;
    const Theme& theme = isStarting ? chooseTheme(true, true) : themeOf(context);  // the start screen is always dark
    const Box bar{.height = titleBarHeight,
                  .fill = chromeBackground(theme),
                  .child = Row{.children = {Expanded{grip}, CaptionButton{Glyph::Minimise, "Réduire", minimiseWindow},
                                            CaptionButton{Glyph::Maximise, "Agrandir", toggleMaximised},
                                            CaptionButton{Glyph::Close, "Fermer", closeWindow}}}};
    // The buttons ask their context for the theme. Without this a light theme would give them
    // black ink on the dark bar of the start.
    return withTheme(theme, bar);
}
