/*
 * Hangs a framed panel at a button and builds the menu that goes into it. A tap on
 * ActionsMenuButton wraps its actions in a MenuList and passes that to showAnchoredPopover, which
 * names the panel for screen readers and starts a task that waits for the overlay to end. MenuList
 * turns actions into tiles and measures their texts, so the panel is as wide as they need.
 */
#include "app/kit/popovers.h"

#include <cmath>

#include "app/kit/theme.h"
#include "app/kit/tiles.h"
#include "engine/views/scroll.h"
#include "engine/views/tab_stops.h"

namespace {

struct PopoverPanel {
    View content;
    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        return Box{.minWidth = 180,
                   .maxWidth = 320,
                   .padding = gap4,
                   .fill = theme.card,
                   .border = {theme.border},
                   .radius = theme.cardRadius,
                   .shadow = {faded(Qt::black, theme.isDark ? 0.4 : 0.12), 16, 4},
                   .child = Scroll{.child = content}};
    }
};

// Both parameters are taken by value: the coroutine outlives the call that started it, and
// references would dangle while it waits.
Task<void> openPopover(Context button, Overlay overlay) { co_await showOverlay<Nothing>(button, std::move(overlay)); }

}  // namespace

void showAnchoredPopover(const Context& button, const QString& name, View content, QPointF buttonCorner,
                         QPointF panelCorner) {
    const View panel = Spoken{.label = name, .child = PopoverPanel{std::move(content)}};
    start(openPopover(button, popover(button, panel, buttonCorner, panelCorner)));
}

View MenuList::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const TextDefaults& text = context.find<TextDefaults>();
    double widest = width;
    Column list{};
    for (const auto& actions : groups) {
        // Empty groups add no line: {A}, {}, {B} gives one between A and B, and an empty first or
        // last group gives none.
        if (!list.children.empty() && !actions.empty())
            list.children.push_back(Box{.padding = {0, gap4}, .child = Box{.height = 1, .fill = theme.hairline}});
        for (const Action& action : actions) {
            constexpr double besideLabel = 56, usualWidth = 296;  // the icon and the gaps of a tile
            const double label = measureText(action.label, {.weight = 500}, text).width();
            const double more = measureText(action.subtitle, {.size = theme.text.small}, text).width();
            // A label counts in full, a subtitle only up to the usual width. With a label of 150
            // and a subtitle of 300 the tile wants max(206, min(356, 296)) = 296; a label of 260
            // widens it to 316. A width given by the caller stays as it is.
            if (!width) widest = std::max({widest, besideLabel + label, std::min(besideLabel + more, usualWidth)});
            list.children.push_back(
                ActionTile{.icon = action.icon,
                           .title = action.label,
                           .subtitle = action.whyNot.isEmpty() ? action.subtitle : action.whyNot,
                           .isDestructive = action.isDestructive,
                           .onTap = actionIf(action.whyNot.isEmpty(), closingFirst(context, action.onTap)),
                           .role = Role::MenuItem});
        }
    }
    return Box{.width = std::ceil(widest), .child = ArrowRows{list}};
}

View ActionsMenuButton::build(Context& context) const {
    const double side = IconOnlyButton::side(ButtonSize::Small, themeOf(context));
    if (actions.empty()) return Box{.width = side, .height = side};
    // Copies the menu and the context, as the tap comes after this build has returned. All actions
    // form one group, so no line parts them.
    const auto open = [context, menu = *this] { showAnchoredPopover(context, menu.label, MenuList{{menu.actions}}); };
    return IconOnlyButton{
        .icon = "ellipsis", .label = label, .size = ButtonSize::Small, .isRound = isRound, .onTap = open};
}
