/*
 * Turns a requested location into the one to show by applying nextStop until it gives back its own
 * input. nextStop holds back what must wait for the session and the startup values, then hands
 * over to forVisitor or forUser. Both may use up rememberedLocation, which nextStop fills during
 * startup.
 */
#include "app/core/redirect_guard.h"

#include "app/core/counter_view.h"
#include "app/core/destinations.h"
#include "app/core/navigation.h"
#include "app/core/startup_values.h"

namespace {

constexpr Millis startAnimation = 2420ms;

// The first location that was asked for while the program started.
const Provider<QString> rememberedLocation{[](Ref&) { return QString{}; }};

// Reading also forgets, so a second call gives an empty text: the caller must use the result or
// lose it.
QString takeRemembered(const Providers& providers) {
    const QString location = providers.read(rememberedLocation);
    providers.set(rememberedLocation, {});
    return location;
}

Audience audienceOf(const QString& path) {
    const Destination* destination = destinationAt(path);
    // A path without a destination counts as closed to visitors.
    return destination ? destination->audience : Audience::SignedIn;
}

// Pages that a user leaves by signing in.
bool isSignInPage(const QString& path) { return path == u"/" || audienceOf(path) == Audience::Visitors; }

QString landing(const Providers& providers, const SessionModel& session) {
    // Taken out even if it is dropped below. Access to it isn't checked here; the next round of
    // nextStop does that.
    const QString remembered = takeRemembered(providers);
    if (!remembered.isEmpty() && !isSignInPage(pathOf(remembered))) return remembered;
    const bool startsAtCounter = providers.read(isWideWindowProvider) && providers.read(counterViewProvider);
    return startsAtCounter && canAccess(counterPath, session) ? counterPath : dashboardPath;
}

QString forVisitor(const Providers& providers, const QString& location) {
    if (isForVisitors(location)) return location;
    const QString remembered = pathOf(location) == startPath ? takeRemembered(providers) : QString{};
    return remembered.isEmpty() ? signInPath : remembered;
}

// The order counts: the provisional password and the choice of a shop return before landing, and
// so leave the remembered location in place.
QString forUser(const Providers& providers, const SessionModel& session, const QString& location) {
    const QString path = pathOf(location);
    if (session.utilisateur.motDePasseProvisoire) return "/compte/mot-de-passe";
    if (mustChooseShop(providers, session)) return "/espaces";
    if (isSignInPage(path)) return landing(providers, session);
    // An administrator's menu is short, but nothing is closed to them.
    const bool isOpen = session.utilisateur.isAdministrator() ? !isClosed(path) : canAccess(path, session);
    return isOpen ? location : dashboardPath;
}

QString nextStop(const Providers& providers, const QString& location) {
    const QString path = pathOf(location);
    const SessionState& state = providers.read(sessionProvider);
    const bool isStart = path == startPath;
    if (state.isLoading) return isStart || isForVisitors(location) ? location : startPath;
    if (!providers.read(startupGate).hasData()) {
        if (!isStart && providers.read(rememberedLocation).isEmpty()) providers.set(rememberedLocation, location);
        return startPath;
    }
    return state.session ? forUser(providers, *state.session, location) : forVisitor(providers, location);
}

}  // namespace

const Loader<Nothing> startupGate{[](Ref ref) -> Task<Nothing> {
    // Called before the delay and awaited after it: the gate has data only when the animation time
    // is over and the values are in.
    const auto values = readStartupValues(ref);
    co_await delay(startAnimation);
    co_await values;
    co_return {};
}};

bool isForVisitors(const QString& location) {
    // The start screen never counts, whatever its audience, since forVisitor would then keep a
    // visitor there.
    const QString path = pathOf(location);
    const Audience audience = audienceOf(path);
    return path != startPath && (audience == Audience::Visitors || audience == Audience::Anybody);
}

bool mustChooseShop(const Providers& providers, const SessionModel& session) {
    return session.espaces.size() > 1 && !providers.read(activeSpaceIdProvider);
}

// Each rule must in the end accept what it returns, or the loop goes on forever. With a
// provisional password, /espaces becomes /compte/mot-de-passe in the first round and stays so in
// the second, which ends it.
QString redirectedLocation(const Providers& providers, QString location) {
    for (QString next = nextStop(providers, location); next != location; next = nextStop(providers, location))
        location = next;
    return location;
}
