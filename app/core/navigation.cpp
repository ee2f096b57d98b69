#include "app/core/navigation.h"

#include "app/core/redirect_guard.h"
#include "app/core/screens.h"

namespace {

const QStringList branchPaths{"/tableau-de-bord", "/mes-annonces", "/fil", "/boutiques", "/recherche"};

OpenPage newPage(const QString& location, const std::any& extra = {}) {
    static quint64 lastId = 0;
    return {.id = ++lastId, .location = location, .view = location.isEmpty() ? View{} : screenAt(location, extra)};
}

std::optional<int> branchOf(const QString& location) {
    const auto branch = branchPaths.indexOf(pathOf(location));
    return branch < 0 ? std::nullopt : std::optional{int(branch)};
}

bool holds(const std::vector<OpenPage>& pages, quint64 id) {
    return std::ranges::find(pages, id, &OpenPage::id) != pages.end();
}

bool holds(const OpenPages& pages, quint64 id) {
    return holds(pages.above, id) || std::ranges::any_of(pages.branches, [id](auto& each) { return holds(each, id); });
}

std::vector<OpenPage>& stackWith(OpenPages& pages, quint64 id) {
    for (auto& branch : pages.branches)
        if (holds(branch, id)) return branch;
    return pages.above;
}

// Whoever waits for a page that is gone learns what it closed with.
void change(const Providers& providers, OpenPages pages, const std::any& value = {}) {
    const OpenPages before = providers.read(openPagesProvider);
    providers.set(openPagesProvider, pages);
    const auto tell = [&](const std::vector<OpenPage>& all) {
        for (const OpenPage& page : all)
            if (!holds(pages, page.id)) page.closed.give(value);
    };
    tell(before.above);
    for (const auto& branch : before.branches) tell(branch);
}

// A page that stands there already keeps what it holds.
void leaveOnly(std::vector<OpenPage>& stack, const QString& location) {
    if (stack.empty() || stack.front().location != location) {
        stack = {newPage(location)};
        stack.front().transition = Transition::fade;
    }
    stack.resize(1);
}

void showOnly(const Providers& providers, const QString& location) {
    OpenPages pages = providers.read(openPagesProvider);
    if (const auto branch = branchOf(location)) {
        pages.branch = *branch;
        pages.above.clear();
        leaveOnly(pages.branches[*branch], location);
    } else {
        pages.branches = {};
        leaveOnly(pages.above, location);
    }
    change(providers, std::move(pages));
}

// False when the way leads elsewhere, and has been taken.
bool isOpen(const Providers& providers, const QString& location) {
    const QString settled = settledLocation(providers, location);
    if (settled == location && !branchOf(location)) return true;
    showOnly(providers, settled);
    return false;
}

// Asks the pages above, the latest first. One that refuses comes up, so that the user sees what it is about.
bool mayLeavePages(const Providers& providers, const std::function<void()>& again) {
    OpenPages pages = providers.read(openPagesProvider);
    for (auto page = pages.above.rbegin(); page != pages.above.rend(); ++page) {
        if (page->guards.mayClose(CloseBy::Back, again)) continue;
        std::rotate(page.base() - 1, page.base(), pages.above.end());
        change(providers, std::move(pages));
        return false;
    }
    return true;
}

quint64 pageAround(const Context& within) {
    if (!within.isShown()) return 0;
    const quint64 id = within.find<PageId>().id;
    return id ? id : within.providers().read(openPagesProvider).shown().back().id;
}

PageAnswer nowhere() {
    PageAnswer answer;
    answer.give({});
    return answer;
}

}  // namespace

const Provider<OpenPages> openPagesProvider{[](Ref&) { return OpenPages{.above = {newPage(startPath)}}; }};
const Provider<bool> isWideWindowProvider{[](Ref&) { return true; }};

QString pathOf(const QString& location) { return location.section('?', 0, 0); }

QString currentLocation(const Providers& providers) {
    const OpenPages& pages = providers.read(openPagesProvider);
    for (const auto* stack : {&pages.above, &pages.branches[pages.branch]})
        for (auto page = stack->rbegin(); page != stack->rend(); ++page)
            if (!page->location.isEmpty()) return page->location;
    return startPath;
}

void reviewLocation(const Providers& providers) {
    const QString location = currentLocation(providers), settled = settledLocation(providers, location);
    if (settled != location) showOnly(providers, settled);
}

void navigateTo(const Providers& providers, const QString& location) {
    showOnly(providers, settledLocation(providers, location));
}

void goOrPush(const Providers& providers, const QString& location) {
    const auto again = [providers, location] { goOrPush(providers, location); };
    if (branchOf(location) && !mayLeavePages(providers, again)) return;
    if (!isOpen(providers, location)) return;
    OpenPages pages = providers.read(openPagesProvider);
    if (pages.shown().back().location == location) return;
    OpenPage page = newPage(location);
    const auto older = std::ranges::find(pages.above, location, &OpenPage::location);
    if (older != pages.above.end() && !older->guards.all->empty()) page = *older;
    std::erase_if(pages.above, [&](const OpenPage& each) { return pathOf(each.location) == pathOf(location); });
    pages.above.push_back(std::move(page));
    change(providers, std::move(pages));
}

void replaceTop(const Providers& providers, const QString& location) {
    if (!isOpen(providers, location)) return;
    OpenPages pages = providers.read(openPagesProvider);
    if (!pages.above.empty()) pages.above.pop_back();
    pages.above.push_back(newPage(location));
    pages.above.back().transition = Transition::none;
    change(providers, std::move(pages));
}

PageAnswer openLocation(const Providers& providers, const QString& location, const std::any& extra,
                        const Transition& transition) {
    if (!isOpen(providers, location)) return nowhere();
    OpenPage page = newPage(location, extra);
    page.transition = transition;
    OpenPages pages = providers.read(openPagesProvider);
    pages.above.push_back(page);
    change(providers, std::move(pages));
    return page.closed;
}

PageAnswer openPage(const Context& from, View view, const Transition& transition) {
    OpenPage page = newPage({});
    page.view = std::move(view);
    page.transition = transition;
    OpenPages pages = from.providers().read(openPagesProvider);
    stackWith(pages, pageAround(from)).push_back(page);
    change(from.providers(), std::move(pages));
    return page.closed;
}

void closePage(const Context& within, const std::any& value) {
    const quint64 id = pageAround(within);
    if (!canPop(within)) return;
    OpenPages pages = within.providers().read(openPagesProvider);
    std::erase_if(stackWith(pages, id), [id](const OpenPage& page) { return page.id == id; });
    change(within.providers(), std::move(pages), value);
    reviewLocation(within.providers());
}

void popPage(const Context& within) { closePage(within, {}); }

bool canPop(const Context& within) {
    const quint64 id = pageAround(within);
    OpenPages pages = within.providers().read(openPagesProvider);
    if (!holds(pages, id)) return false;
    const bool hasBranchBelow = holds(pages.above, id) && !pages.branches[pages.branch].empty();
    return stackWith(pages, id).size() > 1 || hasBranchBelow;
}

bool isUppermost(const Context& within) {
    return pageAround(within) == within.providers().read(openPagesProvider).shown().back().id;
}

void popOrGoDashboard(const Context& within) {
    if (!within.isShown() || !mayClose(within, CloseBy::Back, [within] { popOrGoDashboard(within); })) return;
    if (canPop(within))
        popPage(within);
    else
        navigateTo(within.providers(), dashboardPath);
}
