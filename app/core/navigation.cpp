/*
 * Keeps the open pages as places, each a stack with its root first, in one provider whose last
 * place is the one shown. Each change ends in setPages(), which publishes the new state and
 * resolves the promises of pages that are gone, so that tasks waiting on them go on. Menu entries
 * run through openPlace(), other locations are pushed on the last place. openPlace() asks the
 * guards before it closes pages; closePage() and showOnly() close without asking. Much of the code
 * takes the first or last element unchecked, so there must be at least one place, and no empty
 * one.
 */
#include "app/core/navigation.h"

#include "app/core/destinations.h"
#include "app/core/held_pages.h"
#include "app/core/redirect_guard.h"
#include "app/core/screens.h"

namespace {

using Place = std::vector<OpenPage>;

// The menu leads there, and back there.
bool isPlace(const QString& location) {
    const Destination* destination = destinationAt(pathOf(location));
    return destination && destination->isPlace();
}

bool isHome(const QString& location) { return frameAround(pathOf(location)) == Frame::Home; }

// Ids begin at 1, which leaves 0 to mean "in no page", as PageId has it by default. An empty
// location gets no view here, because openPage() puts in its own.
OpenPage newPage(const QString& location, const std::any& extra = {}) {
    static quint64 lastId = 0;
    return {.id = ++lastId, .location = location, .view = location.isEmpty() ? View{} : screenAt(location, extra)};
}

OpenPage newRoot(const QString& location) {
    OpenPage page = newPage(location);
    page.transition = Transition::fade;
    return page;
}

bool isIn(const Place& place, quint64 id) { return std::ranges::find(place, id, &OpenPage::id) != place.end(); }

bool holdsEntry(const Place& pages) {
    return std::ranges::any_of(pages, [](const OpenPage& page) { return page.guards.hold(); });
}

// Gives the last place when none has this id, so a caller that must know whether the page is there
// asks isIn() as well, as setPages() does.
Place& placeWith(OpenPages& pages, quint64 id) {
    const auto place = std::ranges::find_if(pages.places, [id](const Place& each) { return isIn(each, id); });
    return place == pages.places.end() ? pages.places.back() : *place;
}

// Tasks that wait for closed pages go on with the values that these closed with.
void setPages(const Providers& providers, OpenPages pages, const std::any& value = {}) {
    // closePage() and goOrPush() may leave a place empty and count on its removal here.
    std::erase_if(pages.places, [](const Place& place) { return place.empty(); });
    // A copy, to be compared with the new pages. These are set before a promise resolves, so that
    // a task that goes on finds the closed page gone. A page that only moved to another place
    // keeps its id and does not count as closed.
    const OpenPages before = providers.read(openPagesProvider);
    providers.set(openPagesProvider, pages);
    for (const Place& place : before.places)
        for (const OpenPage& page : place)
            if (!isIn(placeWith(pages, page.id), page.id)) page.closed.resolve(value);
}

// The index comes from the address, so `place` must be the element of pages.places itself, not a
// copy. With places A, B, C and B given, the rotation leaves A, C, B.
void bringUp(OpenPages& pages, const Place& place) {
    const auto moved = pages.places.begin() + (&place - pages.places.data());
    std::rotate(moved, moved + 1, pages.places.end());
}

// A page that stands there already keeps what it holds.
void showOnly(const Providers& providers, const QString& location) {
    OpenPage only = newRoot(location);
    // Only roots are compared, and with their query. The one that matches keeps its id, so
    // setPages() does not resolve it; all other pages close with an empty value.
    for (const Place& place : providers.read(openPagesProvider).places)
        if (place.front().location == location) only = place.front();
    setPages(providers, {{{only}}});
}

// Asks the latest page first. A page that refuses comes up, so that the user sees what the question is about.
bool mayClose(const Providers& providers, const Place& leaving, const std::function<void()>& again) {
    for (auto page = leaving.rbegin(); page != leaving.rend(); ++page) {
        if (page->guards.mayClose(CloseBy::Back, again)) continue;
        // Read anew, since the caller works on a copy that it drops when this gives false. If a
        // place holds pages 1, 2, 3 and 2 refuses, 3 closes and the place comes up with 1 and 2.
        // Pages of other places stay open, even those that agreed.
        OpenPages pages = providers.read(openPagesProvider);
        Place& place = placeWith(pages, page->id);
        place.erase(std::ranges::find(place, page->id, &OpenPage::id) + 1, place.end());
        bringUp(pages, place);
        setPages(providers, std::move(pages));
        return false;
    }
    return true;
}

// A form with a location keeps what was typed, and shows it when it is opened again.
Place withoutKept(Place leaving, OpenPages& pages) {
    std::erase_if(leaving, [&pages](const OpenPage& page) {
        const bool isKept = !page.location.isEmpty() && !isPlace(page.location) && page.guards.hold();
        // The page becomes a place of its own at the very bottom, where goOrPush() finds it by its
        // location. As it is still among `pages`, the task waiting for it is not resolved.
        if (isKept) pages.places.insert(pages.places.begin(), {page});
        return isKept;
    });
    return leaving;
}

// Has three outcomes: a place that holds something typed and was not shown comes back whole; one
// with the same root loses the pages above it; otherwise a new root takes its place.
void openPlace(const Providers& providers, const QString& location) {
    OpenPages pages = providers.read(openPagesProvider);
    // Only paths are compared, so "/imei" and "/imei?numero=1" share one place.
    const auto known = std::ranges::find_if(
        pages.places, [&](const Place& each) { return pathOf(each.front().location) == pathOf(location); });
    Place place = known == pages.places.end() ? Place{newRoot(location)} : *known;
    // A location that asks something, as "/imei?numero=…", is answered anew.
    const bool isSamePage = place.front().location == location && !location.contains('?'),
               isShown = place == pages.places.back();
    // The pages that may have to close: of root A with b and c above it, these are b and c when A
    // itself is asked for, and all three when A is asked for with a query.
    const Place opened(place.begin() + (isSamePage ? 1 : 0), place.end());
    const bool comesBack = isSamePage && !isShown && holdsEntry(opened);
    // Comes before withoutKept(), whose insertion into the same vector would make `known` invalid.
    // `place` and `opened` are copies and stay usable.
    if (known != pages.places.end()) pages.places.erase(known);
    if (!comesBack) {
        const Place closing = withoutKept(opened, pages);
        // On a refusal nothing of the local `pages` is published; mayClose() has set its own
        // state, and a later call begins again from what is open then.
        if (!mayClose(providers, closing, [=] { openPlace(providers, location); })) return;
        place = {isSamePage ? place.front() : newRoot(location)};
    }
    pages.places.push_back(std::move(place));
    setPages(providers, std::move(pages));
}

// Null when the context is no longer shown or its page has closed. The pointer leads into the
// provider's state, so take what you need from it before the pages are set again.
const OpenPage* pageAround(const Context& within) {
    if (!within.isShown()) return nullptr;
    const quint64 id = within.find<PageId>().id;
    const OpenPages& pages = within.providers().read(openPagesProvider);
    if (!id) return &pages.shown();
    for (const Place& place : pages.places)
        for (const OpenPage& page : place)
            if (page.id == id) return &page;
    return nullptr;
}

bool isRoot(const Providers& providers, const OpenPage& page) {
    return std::ranges::any_of(providers.read(openPagesProvider).places,
                               [&page](const Place& place) { return place.front() == page; });
}

// The user's access has changed: pages that are closed to them now go, unless they hold something typed.
void leaveClosedPlaces(const Providers& providers) {
    openPlace(providers, dashboardPath);
    OpenPages pages = providers.read(openPagesProvider);
    // A place is judged by its root's location alone, and the pages above go with it, unasked.
    std::erase_if(pages.places, [&providers](const Place& place) {
        const QString& location = place.front().location;
        return redirectedLocation(providers, location) != location && !holdsEntry(place);
    });
    setPages(providers, std::move(pages));
}

// Already resolved with an empty value, so that valueOf() gives nothing instead of waiting for a
// page that was never opened for the caller.
PagePromise nowhere() {
    PagePromise answer;
    answer.resolve({});
    return answer;
}

}  // namespace

const Provider<OpenPages> openPagesProvider{[](Ref&) { return OpenPages{{{newPage(startPath)}}}; }};
const Provider<bool> isWideWindowProvider{[](Ref&) { return true; }};

QString pathOf(const QString& location) { return location.section('?', 0, 0); }

QString currentLocation(const Providers& providers) {
    const auto& places = providers.read(openPagesProvider).places;
    // Pages opened by their view have no location, so the search goes on down the place and then
    // into the places below.
    for (auto place = places.rbegin(); place != places.rend(); ++place)
        for (auto page = place->rbegin(); page != place->rend(); ++page)
            if (!page->location.isEmpty()) return page->location;
    return startPath;
}

void reviewLocation(const Providers& providers) {
    holdOrReturnPages(providers);
    // Read after the call above, which may have changed the pages.
    const QString location = currentLocation(providers), settled = redirectedLocation(providers, location);
    if (settled == location) return;
    // Only a page that is neither the start nor for visitors, and now leads to the dashboard,
    // keeps the other places open. In all other cases everything closes but the page led to.
    const bool wasUsers = location != startPath && !isForVisitors(location);
    if (wasUsers && settled == dashboardPath)
        leaveClosedPlaces(providers);
    else
        showOnly(providers, settled);
}

void navigateTo(const Providers& providers, const QString& location) {
    showOnly(providers, redirectedLocation(providers, location));
}

void goOrPush(const Providers& providers, const QString& asked) {
    const QString location = redirectedLocation(providers, asked);
    if (isPlace(location)) return openPlace(providers, location);
    OpenPages pages = providers.read(openPagesProvider);
    if (pages.shown().location == location) return;
    OpenPage page = newPage(location);
    for (Place& place : pages.places) {
        const auto older = std::ranges::find(place, location, &OpenPage::location);
        // The older page is taken over with its id and promise, so whoever waits for it goes on
        // waiting.
        if (older != place.end() && older->guards.hold()) page = *older;
        // Takes the page out of its old position, so that it isn't there twice, and drops pages
        // with the same path that hold nothing: "/factures?page=1" gives way to
        // "/factures?page=2".
        std::erase_if(place, [&](const OpenPage& each) {
            return each == page || (pathOf(each.location) == pathOf(location) && !each.guards.hold());
        });
    }
    pages.places.back().push_back(std::move(page));
    setPages(providers, std::move(pages));
}

PagePromise openLocation(const Providers& providers, const QString& location, const std::any& extra,
                         const Transition& transition) {
    const QString settled = redirectedLocation(providers, location);
    // The caller asked for a page that won't open as such, so it gets an empty answer at once and
    // goOrPush() does the rest.
    if (settled != location || isHome(location)) {
        goOrPush(providers, settled);
        return nowhere();
    }
    OpenPage page = newPage(location, extra);
    page.transition = transition;
    OpenPages pages = providers.read(openPagesProvider);
    pages.places.back().push_back(page);
    setPages(providers, std::move(pages));
    return page.closed;
}

PagePromise openPage(const Context& from, View view, const Transition& transition) {
    OpenPage page = newPage({});
    page.view = std::move(view);
    page.transition = transition;
    OpenPages pages = from.providers().read(openPagesProvider);
    const OpenPage* below = pageAround(from);
    // Id 0 is in no place, so without a page around `from` the new one lands on the last place.
    // Otherwise it joins the place of its opener, even if another place is shown by now.
    placeWith(pages, below ? below->id : 0).push_back(page);
    setPages(from.providers(), std::move(pages));
    return page.closed;
}

void closePage(const Context& within, const std::any& value) {
    if (!canPop(within)) return;
    // The id is copied, as the page it comes from goes with the next setPages().
    const quint64 id = pageAround(within)->id;
    OpenPages pages = within.providers().read(openPagesProvider);
    std::erase_if(placeWith(pages, id), [id](const OpenPage& page) { return page.id == id; });
    setPages(within.providers(), std::move(pages), value);
    // The page that comes up may be closed to the user by now.
    reviewLocation(within.providers());
}

void popPage(const Context& within) { closePage(within, {}); }

bool canPop(const Context& within) {
    const OpenPage* page = pageAround(within);
    if (!page) return false;
    const bool hasPlaceBelow = within.providers().read(openPagesProvider).places.size() > 1;
    // A page above a root can always close. A root needs another place to remain and must not be
    // of the home frame, so the last page never goes.
    return !isRoot(within, *page) || (hasPlaceBelow && !isHome(page->location));
}

bool isUppermost(const Context& within) {
    const OpenPage* page = pageAround(within);
    return page && *page == within.providers().read(openPagesProvider).shown();
}

Subscription onReturnTo(const Context& within, std::function<void()> call) {
    // Shared, because the callback has to remember it between calls. It begins as true, so the
    // page must first be covered: up, covered, up calls once, while changes that leave it up call
    // nothing.
    const auto wasUp = std::make_shared<bool>(true);
    return within.providers().listen(
        [=] {
            if (const bool isUp = isUppermost(within); std::exchange(*wasUp, isUp) != isUp && isUp) call();
        },
        openPagesProvider);
}

std::function<void()> wayTo(const Providers& providers, const QString& location) {
    return [providers, location] { goOrPush(providers, location); };
}

void popOrGoDashboard(const Context& within) {
    const OpenPage* page = pageAround(within);
    if (!page) return;
    // Such a page is left without a question, since openPlace() brings its place back as it was.
    // It must then not be popped, so the way goes to the dashboard instead.
    const bool isKept =
        isRoot(within, *page) && isPlace(page->location) && page->guards.hold();  // for the user's return
    if (!isKept && !mayClose(within, CloseBy::Back, [within] { popOrGoDashboard(within); })) return;
    if (!isKept && canPop(within))
        popPage(within);
    else
        goOrPush(within, dashboardPath);
}

bool holdsEntry(const OpenPages& pages) {
    return std::ranges::any_of(pages.places, [](const Place& place) { return holdsEntry(place); });
}

bool mayCloseAllPages(const Providers& providers, const std::function<void()>& again) {
    Place all;
    // Gathered from the bottom up; mayClose() goes through them from the end and so begins with
    // the page that is shown.
    for (const Place& place : providers.read(openPagesProvider).places)
        all.insert(all.end(), place.begin(), place.end());
    return mayClose(providers, all, again);
}

const Provider<CloseGuards> lastingWorkProvider{[](Ref&) { return CloseGuards::none(); }};

void signOutFromPages(const Providers& providers) {
    // Starts over from the pages, since others may have been opened while the user was asked.
    const auto again = [providers] { signOutFromPages(providers); };
    if (!mayCloseAllPages(providers, again)) return;
    if (providers.read(lastingWorkProvider).mayClose(CloseBy::Back, again)) start(signOut(providers));
}
