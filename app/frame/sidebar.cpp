/*
 * Builds the sidebar of wide windows and the header bar above the pages. The sidebar turns the
 * menu for the session into groups of entries, marks the one that the current path lies within and
 * scrolls to it. The stock entry is special: it folds open into the kinds of article, and these
 * choose what the stock page shows. The header names the section and holds the tools. Both get the
 * path from outside and watch the session, so they follow navigation as well as a change of user.
 */
#include "app/frame/frame_parts.h"

#include "app/core/destinations.h"
#include "app/core/navigation.h"
#include "app/kit/stock_kinds.h"
#include "app/shop/services/stock.h"
#include "engine/views/scroll.h"
#include "engine/views/tab_stops.h"

namespace {

constexpr auto stockPath = "/stock";

// Scrolls the menu to the entry of the page that is shown, however that was opened.
struct InSightOnceChosen {
    // The change from false to true is what scrolls, not the value itself.
    bool isChosen = false;
    View child;
    class State;
};

class InSightOnceChosen::State final : public ViewState<InSightOnceChosen> {
    // Passing false makes an entry that is chosen from the start count as newly chosen, so it is
    // scrolled to as well.
    void opened() override { revealOnceChosen(false); }
    void updated(const InSightOnceChosen& previous) override { revealOnceChosen(previous.isChosen); }
    void revealOnceChosen(bool wasChosen) {
        // An entry that stays chosen isn't revealed again, or each rebuild would undo the user's
        // own scrolling.
        if (!view().isChosen || wasChosen) return;
        // Waits for the frame, since the part has no place to scroll to before it is laid out.
        afterFrame([this] { reveal(*context().part()); });
    }
    View build(Context&) override { return view().child; }
};

struct SidebarEntry {
    QString label, icon = {};
    bool isSelected = false;
    std::optional<bool> isUnfolded = {};  // has entries of its own below it
    bool isSubEntry = false;
    View count = {};
    std::function<void()> onTap;

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        const Tinted selected = tinted(theme.accent, chromeBackground(theme));
        // A selected entry has its icon in the colour of its text. Otherwise the icon is muted and
        // the text is not.
        const QColor ink = isSelected ? selected.ink : theme.foreground, mark = isSelected ? ink : theme.mutedText;
        const TextStyle style{.weight = isSelected ? 600 : 500, .color = ink, .maxLines = 1};
        const View fold =
            !isUnfolded ? View{}
                        : Spoken{.label = *isUnfolded ? "déplié" : "replié",
                                 .child = Icon{*isUnfolded ? "chevron-down" : "chevron-right", 16, theme.mutedText}};
        const View row =
            Box{.fill = isSelected ? QBrush{selected.fill} : QBrush{},
                .radius = theme.controlRadius,
                .child = Tap{.onTap = onTap,
                             .role = Role::MenuItem,
                             .isSelected = isSelected,
                             .radius = theme.controlRadius,
                             .child = Box{.height = isSubEntry ? 28.0 : 32.0,
                                          .padding = {10, 0},
                                          .child = Row{.gap = 10,
                                                       .children = {icon.isEmpty() ? View{} : Icon{icon, 18, mark},
                                                                    Expanded{Text{label, style}}, count, fold}}}}};
        // Every entry is wrapped, selected or not, so that its state is there to notice the
        // change.
        return InSightOnceChosen{isSelected, row};
    }
};

struct SidebarGroup {
    QString title;
    std::vector<View> entries;

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        const TextStyle style{.size = theme.text.extraSmall, .weight = 600, .color = theme.mutedText, .maxLines = 1};
        // Works on its own column, so the title can go in front without touching the entries of
        // the group.
        Column column{.gap = 2, .children = entries};
        column.children.insert(column.children.begin(), Box{.padding = {10, 0, 10, 4}, .child = Text{title, style}});
        return column;
    }
};

// Stock opens into the kinds of article.
struct StockEntry {
    Destination entry;
    bool isSelected = false;
    class State;
};

class StockEntry::State final : public ViewState<StockEntry> {
    // Opened on the stock page, the kinds are visible from the start.
    void opened() override { isUnfolded_ = view().isSelected; }
    void updated(const StockEntry& previous) override {
        // Follows the selection when that changes, and otherwise leaves the fold as the user set
        // it. Leaving the stock page folds it up.
        if (view().isSelected != previous.isSelected) isUnfolded_ = view().isSelected;
    }
    View build(Context& context) override {
        const auto& [entry, isSelected] = view();
        // The first entry stands for the whole stock and carries no kind. The others follow from
        // the members of Rayon, so a new member appears here by itself, with the label and icon
        // that lookOf has for it.
        Column kinds{.children = {kind(context, "Tout le stock", {}, std::nullopt)}};
        for (const Rayon each : membersOf<Rayon>())
            kinds.children.push_back(kind(context, lookOf(each).label, lookOf(each).icon, each));
        // The stock entry itself doesn't navigate: a tap folds it, and the entries below lead to
        // the page.
        const auto fold = [this] {
            isUnfolded_ = !isUnfolded_;
            rebuild();
        };
        // AnimatedHeight stays in the tree and just its child becomes empty, so that the height
        // can move both when folding and when unfolding.
        const View below = isUnfolded_ ? View{Box{.padding = {26, 2, 0, 4}, .child = kinds}} : View{};
        return Column{.children = {SidebarEntry{.label = entry.label,
                                                .icon = entry.icon,
                                                .isSelected = isSelected,
                                                .isUnfolded = isUnfolded_,
                                                .onTap = fold},
                                   AnimatedHeight{.child = below}}};
    }
    static View kind(const Context& context, const QString& label, const QString& icon, std::optional<Rayon> kind) {
        return SidebarEntry{.label = label, .icon = icon, .isSubEntry = true, .onTap = [context, kind] {
                                // The kind is set before the page is opened, so that the page
                                // finds it in place. On the stock page itself, this is what
                                // changes the list.
                                showStockOf(context, kind);
                                goOrPush(context, stockPath);
                            }};
    }

    bool isUnfolded_ = false;
};

// These names are for display in the sidebar alone. The check for second ways in Sidebar::build
// compares the labels of the destinations, not these.
QString labelInSidebar(const Destination& entry) {
    if (entry.path == u"/compte") return "Profil";
    if (entry.path == u"/imei") return "IMEI";
    return entry.label;
}

// Selection is by isWithin, not by equality, so the entry stays marked on pages below its own
// path. The stock path gets the folding entry, which shows no waiting count.
View shownEntry(const Context& context, const Destination& entry, const QString& path) {
    const bool isSelected = isWithin(path, entry.path);
    if (entry.path == stockPath) return StockEntry{entry, isSelected};
    return SidebarEntry{.label = labelInSidebar(entry),
                        .icon = entry.icon,
                        .isSelected = isSelected,
                        .count = WaitingCount{entry.count},
                        .onTap = wayTo(context, entry.path)};
}

}  // namespace

View Sidebar::build(Context& context) const {
    const auto& session = context.watch(sessionProvider).session;
    Column groups{.gap = gap16};
    // Stands above the sections of the menu, and needs both the counter view and access to its
    // path.
    if (isCounterView && canAccess(counterPath, session))
        groups.children.push_back(SidebarGroup{"Comptoir", {shownEntry(context, *destinationAt(counterPath), path)}});
    for (const MenuSection& section : menuFor(session)) {
        SidebarGroup group{section.title};
        for (const Destination& entry : section.entries) {
            // Several entries may lead to one path. The one whose label is that of the destination
            // stays, and the others are left out here, though the drawer lists them. The path of a
            // menu entry must be known to destinationAt, as the result is used without a check.
            const bool isSecondWay = destinationAt(entry.path)->label != entry.label;
            if (!isSecondWay) group.entries.push_back(shownEntry(context, entry, path));
        }
        // The title as key keeps a group the same when the counter group above it comes or goes,
        // and with it the fold of the stock entry.
        groups.children.push_back(keyed(section.title, group));
    }
    const Theme& theme = themeOf(context);
    const ScrollBarLook quiet{faded(theme.foreground, 0.1)};
    const View menu = Scroll{.child = Box{.padding = {12, 8, 12, 16}, .child = groups}};
    const View foot = Box{.padding = 8, .border = {theme.hairline, 1, Qt::TopEdge}, .child = UserMenu{}};
    // The user menu lies outside the scrolled part, so it stays at the foot however long the menu
    // is.
    return Box{.width = 256,
               .fill = chromeBackground(theme),
               .child = TabGroup{Column{.children = {Expanded{Provide<ScrollBarLook>{quiet, menu}}, foot}}}};
}

View SectionHeaderBar::build(Context& context) const {
    const Theme& theme = themeOf(context);
    // May be null, and then the crumbs end after their first text.
    const Destination* section = entryAbove(path);
    Row crumbs{.gap = gap8, .children = {Text{"Espace pro", {.color = theme.mutedText, .maxLines = 1}}}};
    if (section && section->isPlace() && !isClosed(path)) {
        crumbs.children.push_back(Icon{"chevron-right", 14, theme.mutedText});
        crumbs.children.push_back(Shrinking{Text{section->label, {.weight = 500, .maxLines = 1}}});
    }
    const bool hasOwnField = frameAround(path) == Frame::Desk;
    // A page framed as a desk gets no scan button in the header, even where scanning is allowed.
    const View scan = hasOwnField || !canScanImei(context)
                          ? View{}
                          : AppButton{.label = "Scanner un IMEI",
                                      .look = ButtonLook::Outline,
                                      .size = ButtonSize::Small,
                                      .icon = "scan-barcode",
                                      .onTap = [context] { start(scanImeiAndCheck(context)); }};
    const Row tools{.gap = gap8, .children = {scan, AssistantButton{}, ThemeToggleButton{}, NotificationsButton{}}};
    // The crumbs take what the tools leave, and the section's label may shrink, so a long one
    // doesn't push the tools out.
    return Box{.height = 56,
               .padding = {16, 0},
               .border = {theme.border, 1, Qt::BottomEdge},
               .child = Row{.gap = gap8, .children = {Expanded{crumbs}, TabGroup{tools}}}};
}
