#include "app/frame/shell.h"

#include "app/core/counter_view.h"
#include "app/core/destinations.h"
#include "app/core/navigation.h"
#include "app/core/redirect_guard.h"
#include "app/core/session.h"
#include "app/frame/bottom_bar.h"
#include "app/frame/menu_drawer.h"
#include "app/frame/quick_actions.h"
#include "app/frame/round_button.h"
#include "app/frame/sidebar.h"
#include "app/frame/title_bar.h"
#include "app/kit/page_layout.h"
#include "app/kit/theme.h"
#include "engine/views/box.h"
#include "engine/views/layout.h"
#include "engine/views/pages.h"

namespace {

// Above whatever the pages consist of.
View floating(Pinned place, View child) {
    place.child = Layer{.child = std::move(child)};
    return place;
}

View scanButton(const Context& context, double right, double bottom) {
    if (!canScanImei(context)) return nullptr;
    const auto scan = [context] { start(scanImeiAndCheck(context)); };
    return floating({.right = right, .bottom = bottom}, RoundButton{"scan-barcode", "Scanner un IMEI", scan});
}

// The dashboard and the market's pages, over which a narrow window has its bar.
struct TabPage {
    View child;
    bool isDashboard;

    View build(Context& context) const {
        if (isWideLayout(context)) return Layers{{child}};
        const int selected = isDashboard ? 0 : -1;
        const BottomBar bar{selected, [context, selected](int position) {
                                if (position != selected) goOrPush(context, pathOfTab(context, position));
                            }};
        return Layers{{child, floating({.left = 0, .right = 0, .bottom = 0}, bar), scanButton(context, 16, 92)}};
    }
};

struct AllPages {
    bool isFramed = false;
    bool operator==(const AllPages&) const = default;

    View build(Context& context) const {
        PageStack stack{.background = themeOf(context).background, .isFramed = isFramed};
        for (const auto& place : context.watch(openPagesProvider).places) {
            const QString& root = place.front().location;
            for (const OpenPage& page : place) {
                const View content = frameAround(pathOf(root)) == Frame::Home
                                         ? View{TabPage{page.view, root == dashboardPath}}
                                         : page.view;
                stack.pages.push_back({page.id, Provide<PageId>{{page.id}, content}, page.transition, page.guards});
            }
        }
        return stack;
    }
};

Task<void> runOneOf(Context context, PageFrame frame) {
    if (frame.actions.size() > 1)
        co_await openActionSheet(context, frame.actionsTitle, frame.actions);
    else
        frame.actions.front().onTap();
}

View addButton(const Context& context, const PageFrame& frame) {
    if (frame.actions.empty()) return nullptr;
    const bool isWide = isWideLayout(context);
    const RoundButton add{.icon = "plus",
                          .label = frame.actions.size() == 1 ? frame.actions.front().label : "Ajouter",
                          .onTap = [context, frame] { start(runOneOf(context, frame)); }};
    return floating({.right = isWide ? 92 : 16, .bottom = isWide ? 24 : 92}, add);
}

}  // namespace

bool isPageFramed(Context& context) {
    context.watch(openPagesProvider);
    const auto& session = context.watch(sessionProvider).session;
    return session && frameAround(pathOf(currentLocation(context))) != Frame::None &&
           !mustChooseShop(context, *session);
}

View Shell::build(Context& context) const {
    const Theme& theme = themeOf(context);
    context.watch(openPagesProvider);
    const QString path = pathOf(currentLocation(context));
    const auto& session = context.watch(sessionProvider).session;
    const View sidebar = isFramed ? View{Sidebar{path, context.watch(counterViewProvider)}} : View{};
    const View header = isFramed ? View{SectionHeaderBar{path}} : View{};
    const Frame frame = frameAround(path);
    const View scan = isFramed && frame != Frame::Desk ? scanButton(context, 24, 24) : View{};
    const ShellInsets insets{.bottom = scan ? 64.0 : 0.0};
    const View pages = Provide<ShellInsets>{insets, AllPages{isFramed}};
    const Box panel{.padding = isFramed ? Insets{1, 1, 0, 0} : Insets{},
                    .fill = theme.background,
                    .border = isFramed ? Border{theme.border, 1, Qt::TopEdge | Qt::LeftEdge} : Border{},
                    .radius = isFramed ? Corners{8, 0, 0, 0} : Corners{},
                    .child = Column{.across = Across::Stretch, .children = {header, Expanded{Layers{{pages, scan}}}}}};
    const Box all{.fill = chromeBackground(theme),
                  .child = Row{.across = Across::Stretch, .children = {sidebar, Expanded{panel}}}};
    return MenuDrawerHost{.isOn = !isWide && session && frame != Frame::None, .child = all};
}

// The same tree in narrow and wide windows, so that the screen keeps what it holds.
View PageFrame::build(Context& context) const {
    const bool isWide = isWideLayout(context);
    const bool isOverlaid = isBarOverlaid && themeOf(context).look == Look::Ios;
    const auto goTo = [context, selected = selectedTab](int position) {
        if (position != selected) goOrPush(context, pathOfTab(context, position));
    };
    const View bar = isWide ? View{} : BottomBar{selectedTab, goTo};
    const bool hasAddButton = !isWide && !actions.empty();
    const double covered = (hasAddButton ? 88 : 0) + (isOverlaid ? BottomBar::height(context) : 0);
    const ShellInsets insets{.bottom = isWide ? context.find<ShellInsets>().bottom : covered,
                             .hasAddButton = hasAddButton};
    // Its round button stands out above the bar, so the bar lies over the screen, which keeps clear of it.
    const View room = bar && !isOverlaid ? View{Box{.height = BottomBar::height(context)}} : View{};
    const Column screen{.across = Across::Stretch, .children = {Expanded{child}, room}};
    const View over = bar ? floating({.left = 0, .right = 0, .bottom = 0}, bar) : View{};
    return Provide<ShellInsets>{insets, Layers{{screen, over, addButton(context, *this)}}};
}
