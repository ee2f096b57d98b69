#include "app/frame/shell.h"

#include "app/frame/counter_view.h"
#include "app/frame/navigation.h"
#include "app/frame/redirect_guard.h"
#include "app/frame/round_button.h"
#include "app/frame/session.h"
#include "app/frame/sidebar.h"
#include "app/frame/title_bar.h"
#include "app/kit/choice_sheet.h"
#include "app/kit/theme.h"
#include "engine/views/box.h"
#include "engine/views/layout.h"
#include "engine/views/pages.h"

namespace {

// Shown without a frame, even to whoever is signed in.
const QStringList barePaths{"/demarrage",   "/bienvenue",  "/connexion",
                            "/inscription", "/conditions", "/compte/mot-de-passe"};

PageStack stackOf(const std::vector<OpenPage>& pages, const Theme& theme) {
    PageStack stack{.background = theme.background};
    for (const OpenPage& page : pages)
        stack.pages.push_back({page.id, Provide<PageId>{{page.id}, page.view}, page.transition});
    return stack;
}

struct BranchPages {
    bool operator==(const BranchPages&) const = default;

    View build(Context& context) const {
        const OpenPages& pages = context.watch(openPagesProvider);
        Layers branches;
        for (int i = 0; i < int(pages.branches.size()); ++i)
            branches.children.push_back(Kept{i != pages.branch, stackOf(pages.branches[i], themeOf(context))});
        return branches;
    }
};

struct AllPages {
    bool operator==(const AllPages&) const = default;

    View build(Context& context) const {
        const OpenPages& pages = context.watch(openPagesProvider);
        PageStack stack = stackOf(pages.above, themeOf(context));
        const bool hasBranches = std::ranges::any_of(pages.branches, [](auto& branch) { return !branch.empty(); });
        if (hasBranches) stack.pages.insert(stack.pages.begin(), {0, BranchPages{}});
        return stack;
    }
};

Task<void> runFrameAction(Context context, PageFrame frame) {
    std::optional<int> chosen = 0;
    if (frame.actions.size() > 1) {
        std::vector<Choice> choices;
        for (const FrameAction& action : frame.actions)
            choices.push_back({action.label, action.icon, action.description});
        chosen = co_await openChoiceSheet(context, frame.actionsTitle, choices);
    }
    if (chosen) frame.actions[*chosen].onTap();
}

}  // namespace

View Shell::build(Context& context) const {
    const Theme& theme = themeOf(context);
    context.watch(openPagesProvider);
    const QString path = pathOf(currentLocation(context));
    const auto& session = context.watch(sessionProvider).session;
    const bool isFramed = isWide && session && !barePaths.contains(path) && !mustChooseShop(context, *session);
    const View sidebar = isFramed ? View{Sidebar{path, context.watch(counterViewProvider)}} : View{};
    const View header = isFramed ? View{SectionHeaderBar{path}} : View{};
    const Box panel{.padding = isFramed ? Insets{1, 1, 0, 0} : Insets{},
                    .fill = theme.background,
                    .border = isFramed ? Border{theme.border, 1, Qt::TopEdge | Qt::LeftEdge} : Border{},
                    .radius = isFramed ? Corners{8, 0, 0, 0} : Corners{},
                    .child = Column{.across = Across::Stretch, .children = {header, Expanded{AllPages{}}}}};
    return Box{.fill = chromeBackground(theme),
               .child = Row{.across = Across::Stretch, .children = {sidebar, Expanded{panel}}}};
}

View PageFrame::build(Context& context) const {
    if (actions.empty()) return Layers{{child}};
    const RoundButton add{.icon = "plus",
                          .label = actions.size() == 1 ? actions.front().label : "Ajouter",
                          .onTap = [context, frame = *this] { start(runFrameAction(context, frame)); }};
    return Layers{{child, Pinned{.right = 68, .bottom = 24, .child = add}}};
}
