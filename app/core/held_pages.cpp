/*
 * Moves the user's pages between the open set and a held copy as the session comes and goes. Each
 * call of holdOrReturnPages reads both states and does at most one thing: it puts the pages aside
 * and goes to signing in, or restores them once there is a session. The round number is held with
 * them, and only the same user in the same shop gets it back.
 */
#include "app/core/held_pages.h"

#include "app/core/destinations.h"
#include "app/core/redirect_guard.h"

namespace {

// When a session expires behind the start screen, there are no pages to come back to.
bool hasPagesOfUser(const Providers& providers) {
    const auto isOfUser = [](const OpenPage& page) {
        return !page.location.isEmpty() && page.location != startPath && !isForVisitors(page.location);
    };
    return std::ranges::any_of(providers.read(openPagesProvider).places,
                               [&](const auto& place) { return std::ranges::any_of(place, isOfUser); });
}

void holdPages(const Providers& providers, const ExpiredSession& session) {
    // Read before startPageRound raises it: with round 4 held, the pages for signing in open under
    // 5.
    const quint64 round = providers.read(pageRoundProvider);
    providers.set(heldPagesProvider, HeldPages{providers.read(openPagesProvider), round, session});
    startPageRound(providers);
    providers.invalidate(openPagesProvider);  // nothing closes
    navigateTo(providers, signInPath);
}

void returnPages(const Providers& providers, const HeldPages& held, const ExpiredSession& now) {
    navigateTo(providers, "/");  // closes those for signing in
    providers.set(heldPagesProvider, std::nullopt);
    providers.set(openPagesProvider, held.pages);
    if (now == held.session)
        providers.set(pageRoundProvider, held.round);
    else
        navigateTo(providers, "/");
}

}  // namespace

const Provider<std::optional<HeldPages>> heldPagesProvider{[](Ref&) { return std::optional<HeldPages>{}; }};
const Provider<quint64> pageRoundProvider{[](Ref&) { return quint64{1}; }};

void startPageRound(const Providers& providers) {
    providers.set(pageRoundProvider, providers.read(pageRoundProvider) + 1);
}

void holdOrReturnPages(const Providers& providers) {
    // A copy, so it outlives the reset of its provider in returnPages and still keeps the second
    // condition false.
    const auto held = providers.read(heldPagesProvider);
    const auto expired = providers.read(expiredSessionProvider);
    const auto session = providers.read(sessionProvider).session;
    if (held && session) returnPages(providers, *held, {session->utilisateur.id, providers.read(currentShopProvider)});
    if (!held && !session && expired && hasPagesOfUser(providers)) holdPages(providers, *expired);
}
