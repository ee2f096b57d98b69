/*
 * Builds the frame around the pages: sidebar and header where the shell is framed, the menu drawer
 * in narrow windows, and the stack of open pages within. Pages that are places of the menu get the
 * bottom bar and the scan button, others get Escape as a way back. The parts that don't apply
 * become empty views in the same position instead of changing the tree, which is what lets pages
 * keep their state when the window changes its width.
 */
#include "app/frame/shell.h"

#include "app/core/counter_view.h"
#include "app/core/destinations.h"
#include "app/core/redirect_guard.h"
#include "app/frame/frame_parts.h"
#include "app/kit/round_button.h"
#include "app/kit/screen.h"
#include "engine/views/pages.h"

namespace {

// A page with the bottom bar that narrow windows have. A floating bar lies over the page, which keeps clear of it. The
// tree is the same at every width, so that the page keeps its state.
struct BarredPage {
    QString path;
    View page;

    View build(Context& context) const {
        const double barHeight = BottomBar::height(context);
        const bool isWide = isWideLayout(context), isFloating = themeOf(context).look == Look::Ios;
        // The corner button needs both the home frame and the right to scan. Otherwise the action
        // is empty, but CornerButton stays in the tree.
        const bool hasScan = frameAround(path) == Frame::Home && canScanImei(context);
        const auto scan = actionIf(hasScan, [context] { start(scanImeiAndCheck(context)); });
        // The height of the bar is counted once: with the iOS look as covered space that the page
        // is told of, otherwise as room left free below it. In a wide window it is neither.
        const CoveredBelow covered{!isWide && isFloating ? barHeight : 0};
        const View room = isWide || isFloating ? View{} : Box{.height = barHeight};
        // The page's own context, since it tells how they ended: the bar goes when the window is widened meanwhile.
        const View bar =
            isWide ? View{}
                   : Pinned{.left = 0, .right = 0, .bottom = 0, .child = BottomBar{path, quickActionsFor(context)}};
        const CornerButton body{page, {"scan-barcode", "Scanner un IMEI", scan}};
        return Provide<CoveredBelow>{covered, Stack{{Column{.children = {Expanded{body}, room}}, bar}}};
    }
};

// Opened above another one: Escape leads back, as it closes a dialog.
struct OpenedPage {
    View page;

    View build(Context& context) const {
        const auto leave = [context] {
            // Without a page to go back to, Escape does nothing here, and doesn't lead to the
            // dashboard.
            if (canPop(context)) popOrGoDashboard(context);
        };
        return Shortcuts{{{Qt::Key_Escape, leave}}, page};
    }
};

struct AllPages {
    bool isFramed = false;
    bool operator==(const AllPages&) const = default;

    View build(Context& context) const {
        PageStack stack{.background = themeOf(context).background, .isFramed = isFramed};
        // All places go into one stack, so the pages of a place that isn't in front are kept as
        // well. The page's id is its identity there and is provided to what lies within it.
        for (const auto& place : context.watch(openPagesProvider).places) {
            for (const OpenPage& page : place)
                stack.pages.push_back(
                    {page.id, Provide<PageId>{{page.id}, framed(page)}, page.transition, page.guards});
        }
        return stack;
    }
    static View framed(const OpenPage& page) {
        const QString path = pathOf(page.location);
        const Destination* destination = destinationAt(path);
        // A path without a destination counts as an opened page too.
        return destination && destination->isPlace() ? View{BarredPage{path, page.view}} : OpenedPage{page.view};
    }
};

}  // namespace

bool isPageFramed(Context& context) {
    // Watched for the sake of being built again when the pages change; the value itself isn't
    // used.
    context.watch(openPagesProvider);
    const auto& session = context.watch(sessionProvider).session;
    // While a shop must still be chosen there is no frame, even on a page that would have one.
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
    const Box panel{.padding = isFramed ? Insets{1, 1, 0, 0} : Insets{},
                    .fill = theme.background,
                    .border = isFramed ? Border{theme.border, 1, Qt::TopEdge | Qt::LeftEdge} : Border{},
                    .radius = isFramed ? Corners{8, 0, 0, 0} : Corners{},
                    .child = Column{.children = {header, Expanded{AllPages{isFramed}}}}};
    const Box all{.fill = chromeBackground(theme),
                  .child = Row{.across = Across::Stretch, .children = {sidebar, Expanded{panel}}}};
    // The drawer doesn't depend on isFramed, which may be false in a narrow window. It needs a
    // session and a page with some frame. The host itself is there in any case, so the tree below
    // it stays the same.
    return MenuDrawerHost{.isOn = !isWide && session && frameAround(path) != Frame::None, .child = all};
}
