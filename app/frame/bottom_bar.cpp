/*
 * Builds the foot of a narrow window in two shapes: a plain bar across the full width, or a
 * floating pill with the menu button beside it when the look is iOS. Both take their entries from
 * the paths that the session may open, and a tap goes through goFrom, which also puts the open
 * pages in order. The floating shape has a mark behind the selected entry; its last position is
 * kept in a provider, because the next page builds a new bar. The menu button leads to the quick
 * actions and the side menu, and to the network sheet when held down.
 */
#include "app/frame/frame_parts.h"

#include "app/core/destinations.h"
#include "app/core/redirect_guard.h"
#include "app/kit/adaptive_sheet.h"
#include "app/kit/popovers.h"
#include "app/kit/screen.h"
#include "engine/views/stage.h"
#include "engine/views/tab_stops.h"

namespace {

// Only paths the session may open are kept, in this order. Positions in this list are also the
// positions of the sliding mark.
std::vector<Destination> itemsFor(const Context& context) {
    const auto& session = context.read(sessionProvider).session;
    std::vector<Destination> items;
    for (const char* path : {dashboardPath, "/stock", "/ventes", "/admin/comptes"})
        if (canAccess(path, session)) items.push_back(*destinationAt(path));
    // The first entry gets a shorter label to fit the bar. This needs at least one path that the
    // user may open.
    items.front().label = "Tableau";
    return items;
}

// From one entry to the next the way back stays the same: it leads to where the user was before the first of them.
void goFrom(const Context& context, const QString& path, const QString& next) {
    // A tap on the entry that is already shown does nothing.
    if (path == next) return;
    context.part()->stage().beginTabsIn(context);  // who comes back isn't on the way to the next page
    goOrPush(context, next);
    const auto items = itemsFor(context);
    // This is a copy, read after the navigation so that it holds the new page too. It is changed
    // below and then set as a whole, which lets listeners know.
    OpenPages pages = context.read(openPagesProvider);
    const auto left =
        std::ranges::find(pages.places, path, [](const auto& place) { return pathOf(place[0].location); });
    // Only a move between entries is rearranged. The dashboard stays where it is, so that back
    // leads to it, and nothing is touched if the navigation ended somewhere other than the wanted
    // page.
    const bool isEntry = path != dashboardPath && std::ranges::count(items, path, &Destination::path) > 0;
    if (!isEntry || left == pages.places.end() || pathOf(pages.shown().location) != next) return;
    // Moves the place just left to the very front, out of the way back. Dashboard, /stock, /ventes
    // becomes /stock, dashboard, /ventes: back from /ventes now leads to the dashboard, and /stock
    // stays open.
    std::rotate(pages.places.begin(), left, left + 1);
    context.providers().set(openPagesProvider, pages);
}

// The entry that the mark of the floating bar was last at: on the next page it slides on from there.
const Provider<int> lastMark{[](Ref&) { return -1; }};

// Stands out from the cards that pass below.
QColor floatingFill(const Theme& theme) { return theme.isDark ? theme.secondary : theme.card; }

// The page fades out behind the floating bar: no halves of lines show below it.
QBrush floatingGround(const Theme& theme) {
    QLinearGradient fade{0, 0, 0, 1};
    // The coordinates run from 0 to 1 over whatever is painted, so the fade fits any height. It is
    // opaque from 70 percent downwards.
    fade.setCoordinateMode(QGradient::ObjectMode);
    fade.setColorAt(0, faded(theme.background, 0));
    fade.setColorAt(0.7, theme.background);
    return fade;
}

// One entry of the bar, an icon above its label. It knows nothing of pages: the bar tells it
// whether it is selected and what a tap does.
struct ItemButton {
    Destination item;
    bool isSelected = false, isFloating = false;
    std::function<void()> onTap;

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        const QColor ink = isSelected ? theme.accent : isFloating ? theme.foreground : theme.mutedText;
        const TextStyle style{.size = 10,
                              .weight = isFloating && isSelected ? 600 : 500,
                              .color = ink,
                              .maxLines = 1,
                              .lineHeight = 1.2,
                              .shrinks = true};
        const Column stack{.gap = 2,
                           .across = Across::Center,
                           .children = {Icon{item.icon, isFloating ? 22.0 : 20.0, ink},
                                        Box{.padding = {2, 0}, .child = Text{item.label, style}}}};
        return Tap{.onTap = onTap,
                   .role = Role::Tab,
                   .isSelected = isSelected,
                   .radius = isFloating ? 999.0 : 0.0,
                   .child = Aligned{.child = stack}};
    }
};

// Slides from its last position, a little wider on the way.
struct PillMark {
    // Positions count in entries, not pixels: 0 is the first entry, and count says among how many
    // the width is shared.
    double from = 0, to = 0;
    int count = 1;
    class State;
};

class PillMark::State final : public ViewState<PillMark> {
    void opened() override {
        // With nowhere to slide, the motion starts at its end and the mark stands still.
        motion_.set(view().from == view().to);
        motion_.run(380ms);
    }
    View build(Context& context) override {
        const QColor fill = faded(themeOf(context).foreground, 0.07);
        const auto& [from, to, count] = view();
        // The curve may run past its end, so the mark can go a little beyond the entry before it
        // settles.
        const double step = Curve::overshoot.at(motion_.position()), at = from + (to - from) * step;
        // Equal ends would divide by zero, so they count as arrived. The clamp keeps an overshoot
        // from making the sine negative, which would squeeze the mark below its normal width.
        const double share = from == to ? 1 : std::clamp(std::abs((at - from) / (to - from)), 0.0, 1.0);
        // Widest halfway: from 0 to 2 with the mark at 1, the share is 0.5 and the stretch 1.22.
        // At both ends it is back to 1.
        const double stretch = 1 + 0.22 * std::sin(M_PI * share);
        return Painted{.paint = [=, count = count](QPainter& painter, const QRectF& bounds) {
            const double width = bounds.width() / count;
            // Half of the extra width goes to the left, so the mark stays centred on its position.
            // An entry 80 wide at stretch 1.22 gives a mark of 97.6 that starts 8.8 further left.
            const QRectF mark{bounds.left() + at * width + (1 - stretch) * width / 2, bounds.top(), width * stretch,
                              bounds.height()};
            paintBox(painter, mark, fill, {}, bounds.height() / 2);
        }};
    }
    Motion motion_{[this] { rebuild(); }};
};

// The round button in either shape of the bar. Its word "Menu" stands below it only in the plain
// one.
struct MenuButton {
    std::vector<Action> actions;
    bool isFloating = false;

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        const auto open = [context, actions = actions] {
            const Action pages{
                .label = "Toutes les pages", .icon = "menu", .onTap = [context] { openSideMenu(context); }};
            // With no quick actions the popover would hold a single choice, so the tap opens the
            // side menu at once.
            if (actions.empty()) return pages.onTap();
            showAnchoredPopover(context, "Menu", MenuList{.groups = {actions, {pages}}, .width = 220}, {1, 0}, {1, 1});
        };
        const double size = isFloating ? 62 : 44, iconSize = isFloating ? 24 : 22;
        const QColor ink = isFloating ? theme.accent : theme.onAccent;
        const View button = Tap{.onTap = open,
                                .onLongPress = [context] { start(openNetworkSheet(context)); },
                                .spokenLabel = "Ouvrir le menu",
                                .tints = strongTints(ink),
                                .radius = size / 2,
                                .child = Aligned{.child = Icon{"menu", iconSize, ink}}};
        const View round = Box{.width = size,
                               .height = size,
                               .fill = isFloating ? floatingFill(theme) : theme.accent,
                               .border = isFloating ? Border{theme.hairline} : Border{theme.background, 4},
                               .radius = size / 2,
                               .shadow = {faded(Qt::black, isFloating ? 0.1 : 0.2), 12, 4},
                               .child = button};
        const TextStyle word{.size = 10, .weight = 600, .color = theme.accent, .lineHeight = 1.2};
        return Column{.across = Across::Center, .children = {round, isFloating ? View{} : Text{"Menu", word}}};
    }
};

// Ways to the network's pages. A tile appears only if its page would really open for this user.
struct NetworkSheet {
    View build(Context& context) const {
        // The path must be a known destination with a counting function. The same function feeds
        // the subtitle and the badge, so the two agree.
        const auto unreadMessages = destinationAt("/messagerie")->count;
        const qint64 unread = unreadMessages(context);
        TileGroup group{.dividers = Dividers::Indented};
        const auto offer = [&](const QString& path, ActionTile tile) {
            // A path that the guard would send elsewhere is left out, rather than shown as a tile
            // that leads to another page.
            if (redirectedLocation(context, path) != path) return;
            tile.onTap = [context, path] {
                // The sheet closes first, so that it doesn't lie over the page that opens.
                closeOverlay(context);
                goOrPush(context, path);
            };
            group.tiles.push_back(std::move(tile));
        };
        offer("/publier",
              {.icon = "plus", .title = "Publier une annonce", .subtitle = "Un appareil à montrer au réseau"});
        offer("/messagerie",
              {.icon = "messages-square",
               .title = "Messagerie",
               .subtitle = unread < 1 ? "Vos négociations en cours" : QString{"%1 message(s) non lus"}.arg(unread),
               .trailing = WaitingCount{unreadMessages}});
        offer("/imei", {.icon = "scan-barcode", .title = "Vérifier un IMEI", .subtitle = "D’où vient cet appareil ?"});
        offer("/ma-boutique",
              {.icon = "store", .title = "Ma boutique", .subtitle = "Ma vitrine, telle que le réseau la voit"});
        return Scroll{.child = Box{.padding = {gap16, gap12, gap16, 20}, .child = group}};
    }
};

}  // namespace

// Must follow the sizes in build. The plain bar is 56 high; the floating one takes 62 for the pill
// and 8 below it, which makes 70, and 6 more keep the page clear of it.
double BottomBar::height(const Context& context) { return themeOf(context).look == Look::Ios ? 76 : 56; }

View BottomBar::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const bool isFloating = theme.look == Look::Ios;
    const std::vector<Destination> items = itemsFor(context);
    const auto own = std::ranges::find(items, path, &Destination::path);
    // On a page that is no entry this is -1: no button is selected and no mark is drawn.
    const int selected = own == items.end() ? -1 : int(own - items.begin());
    Row buttons{.across = Across::Stretch};
    for (const Destination& item : items)
        buttons.children.push_back(Expanded{
            Layer{.child = ItemButton{item, item.path == path, isFloating,
                                      [context, from = path, to = item.path] { goFrom(context, from, to); }}}});
    if (!isFloating) {
        const Row menu{.along = Along::Center, .children = {Layer{.child = MenuButton{quickActions}}}};
        // The menu takes an equal share of the row as one more column, and its round button rises
        // 8 above the bar's upper edge.
        buttons.children.push_back(Expanded{Stack{{Pinned{.left = 0, .top = -8, .right = 0, .child = menu}}}});
        // Its shadow falls on the page's own buttons, and leaves them their clicks.
        const Layer ground{.takesInput = false,
                           .child = Box{.height = 56,
                                        .fill = theme.background,
                                        .border = {theme.border, 1, Qt::TopEdge},
                                        .shadow = {faded(theme.foreground, 0.1), 14, -3}}};
        return Stack{{ground, Box{.height = 56, .child = TabGroup{buttons}}}};
    }
    // Must be read before the next line overwrites it, or the mark would have nowhere to slide
    // from. A page that is no entry leaves it alone, so the mark later slides on from the last
    // real entry.
    const int last = context.read(lastMark);
    if (selected >= 0) context.providers().set(lastMark, selected);
    // Without an earlier position the mark starts where it ends. The pill holds the entries alone,
    // since the menu button stands beside it, so their number divides its width correctly.
    const View mark =
        selected < 0 ? View{} : PillMark{double(last < 0 ? selected : last), double(selected), int(items.size())};
    const Box pill{.height = 62,
                   .padding = 4,
                   .fill = floatingFill(theme),
                   .border = {theme.hairline},
                   .radius = 31,
                   .shadow = {faded(Qt::black, 0.1), 12, 4},
                   .child = Stack{{mark, TabGroup{buttons}}}};
    // The fade covers the page's last lines but takes no input, so what lies beside the pill can
    // still be clicked.
    const Layer ground{.takesInput = false, .child = Box{.height = 70, .fill = floatingGround(theme)}};
    const Box bar{.padding = {16, 0, 16, 8},
                  .child = Row{.gap = 10, .children = {Expanded{pill}, MenuButton{quickActions, true}}}};
    return Stack{{ground, Layer{.child = bar}}};
}

// The sheet holds only tiles and no fields, so there is no input to guard. The task ends when the
// sheet is closed.
Task<void> openNetworkSheet(Context from) {
    co_await showAdaptiveSheet<Nothing>(from, NetworkSheet{}, {.guardsInput = false});
}
