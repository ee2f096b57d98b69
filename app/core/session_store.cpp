/*
 * Keeps the session in storedSessionProvider and carries its changes over to the key store, the
 * mark of the valid session and the active shop. Sessions come in through openSession and
 * storeSession, and go through endSession or, when a token is refused, onTokenRefused. The
 * providers for the current user and shop are derived from the stored session, so whatever needs
 * their old values must read them before it is replaced. Two counters tell the rest of the program
 * about a replaced session and a changed user.
 */
#include "app/core/session_store.h"

#include "app/core/secure_storage.h"
#include "app/core/startup_values.h"
#include "app/core/valid_session.h"
#include "engine/timeout.h"

namespace {

constexpr auto sessionKey = "tolvi_session";
constexpr Millis keyStorePatience = 3s;  // it may be locked, and ask for its password

Task<std::optional<SessionModel>> readStoredSession() {
    // Taken before the read, which may last: if the mark is another one afterwards, a new session
    // is being stored, and deleting the key could destroy it.
    const QByteArray mark = validSessionMark();
    const QString text = (co_await readStoredText(sessionKey)).value_or(QString{});
    if (text.isEmpty()) co_return std::nullopt;
    try {
        auto session = readRecord<SessionModel>(parseJson(text.toUtf8()));
        // A session that can be read but whose token is no longer valid is treated like a damaged
        // one: it falls through to the deletion.
        if (isValidSession(session.token)) co_return session;
    } catch (const JsonFailure&) {
    }
    const bool isAnotherBeingStored = validSessionMark() != mark;
    if (!isAnotherBeingStored) keepText(sessionKey, std::nullopt);
    co_return std::nullopt;
}

QString storedText(const SessionModel& session) { return QString::fromUtf8(writeJson(writeRecord(session))); }

Task<Nothing> keepSession(SessionModel session) {
    co_await writeStoredText(sessionKey, storedText(session));
    co_return {};
}

// None as well when the key store fails or takes its time.
Task<std::optional<SessionModel>> sessionInStoreNow() {
    try {
        // The outer none stands for the timeout, the inner one for a store without a usable
        // session; both become the same none.
        co_return (co_await withTimeout(keyStorePatience, readStoredSession())).value_or(std::nullopt);
    } catch (const ChannelFailure&) {
        co_return std::nullopt;
    }
}

Task<bool> isCurrentToken(Providers providers, QString token) {
    // Loads the provider directly, because loadStoredSession may call onTokenRefused, which itself
    // asks here.
    const auto session = co_await providers.load(storedSessionProvider);
    co_return session && session->token == token;
}

void clearStoredSession(const Providers& providers) {
    const auto& known = providers.read(storedSessionProvider);
    // Must be known before the provider is emptied. If the token held here is no longer valid, the
    // key store and the mark are left alone, and only the active shop is read again.
    const bool hasAnotherWindowStoredOne = known.hasData() && *known && !isValidSession((*known)->token);
    providers.setData(storedSessionProvider, std::nullopt);
    if (hasAnotherWindowStoredOne) return rereadActiveSpace(providers);
    setActiveSpace(providers, std::nullopt);
    setValidSession({});
    keepText(sessionKey, std::nullopt);
}

void countSession(const Providers& providers) {
    providers.set(sessionRevisionProvider, providers.read(sessionRevisionProvider) + 1);
}

void changeUser(const Providers& providers) { providers.set(userChangesProvider, providers.changeOwner()); }

// The shop that the user worked in, as long as it is still open to them.
std::optional<qint64> spaceToGoOnIn(const ExpiredSession& expired, const SessionModel& session) {
    // An expired session without a shop matches nothing. With shop 7 expired, a user of shops 3
    // and 7 goes on in 7, and a user of shop 3 alone gets none.
    const auto isMeant = [&expired](const EspaceCompte& space) { return space.boutiqueId == expired.space; };
    return std::ranges::any_of(session.espaces, isMeant) ? expired.space : std::nullopt;
}

}  // namespace

const Loader<std::optional<SessionModel>> storedSessionProvider{[](Ref) { return readStoredSession(); }};

// A sign-out in one window holds for all of them, also while the service can't be told.
Task<std::optional<SessionModel>> loadStoredSession(Providers providers) {
    const auto session = co_await providers.load(storedSessionProvider);
    if (!session || isValidSession(session->token)) co_return session;
    // Handled as if the service had refused the token; the second load then gives what that has
    // left, a newer session or none. While the token is being changed, the session stays and comes
    // back unchanged.
    co_await onTokenRefused(providers, session->token);
    co_return co_await providers.load(storedSessionProvider);
}

Task<void> openSession(Providers providers, SessionModel session) {
    const auto expired = providers.read(expiredSessionProvider);
    // The same user coming back after an expiry keeps the shop, and userChangesProvider doesn't
    // move, so what they had begun is still there.
    const bool goesOn = expired && expired->user == session.utilisateur.id;
    setValidSession(session.token);
    setActiveSpace(providers, goesOn ? spaceToGoOnIn(*expired, session) : std::nullopt);
    // Stored first, so that the user is still signed in after a restart.
    co_await withTimeout(keyStorePatience, keepSession(session));
    // Those who watch the session see it only now, when the mark and the shop already fit it.
    providers.setData(storedSessionProvider, session);
    providers.set(expiredSessionProvider, std::nullopt);
    if (!goesOn) changeUser(providers);
    countSession(providers);
}

// Moves neither counter. A caller whose new session changes the visible shop has to call
// bumpSessionRevision as well.
void storeSession(const Providers& providers, const SessionModel& session) {
    // Remembered first: a request that is refused with the old token must not end the session.
    providers.setData(storedSessionProvider, session);
    setValidSession(session.token);
    keepText(sessionKey, storedText(session));
}

void endSession(const Providers& providers) {
    // Without an expired session, the next sign-in counts as a change of user, even if the same
    // person returns.
    providers.set(expiredSessionProvider, std::nullopt);
    clearStoredSession(providers);
    changeUser(providers);
    countSession(providers);
}

const Provider<int> sessionRevisionProvider{countedChanges};
const Provider<qint64> currentUserProvider{[](Ref& ref) {
    const auto& stored = ref.watch(storedSessionProvider);
    // Also 0 while the stored session is still being read.
    return stored.hasData() && *stored ? (*stored)->utilisateur.id : 0;
}};
const Provider<std::optional<qint64>> currentShopProvider{[](Ref& ref) {
    const auto chosen = ref.watch(activeSpaceIdProvider);
    const auto& stored = ref.watch(storedSessionProvider);
    // The chosen shop wins: with 9 chosen and 4 as boutiqueActive this is 9, with none chosen it
    // is 4.
    return chosen || !stored.hasData() || !*stored ? chosen : (*stored)->boutiqueActive;
}};
const Provider<int> userChangesProvider{[](Ref&) { return 0; }};

// Changes the owner but leaves userChangesProvider alone, since the user is still the same.
void bumpSessionRevision(const Providers& providers) {
    providers.changeOwner();
    countSession(providers);
}

Task<void> onTokenRefused(Providers providers, QString token) {
    if (providers.read(isTokenChangingProvider) || !co_await isCurrentToken(providers, token)) co_return;
    // This can take up to three seconds, in which another refusal may have ended or replaced the
    // session; hence the second look at the token.
    const auto inStore = co_await sessionInStoreNow();
    // Of several requests refused together, only the first ends the session.
    if (!co_await isCurrentToken(providers, token)) co_return;
    const qint64 user = providers.read(currentUserProvider);
    // A session of another user is not taken over; this window's session then expires.
    if (inStore && inStore->token != token && inStore->utilisateur.id == user) {
        // Read before the session is replaced, to tell whether the shop changes with it. If it
        // doesn't, counting is enough and the owner stays.
        const auto shop = providers.read(currentShopProvider);
        providers.setData(storedSessionProvider, inStore);
        providers.read(currentShopProvider) == shop ? countSession(providers) : bumpSessionRevision(providers);
        co_return;
    }
    // Noted before the clearing, after which the user would be 0. Neither counter moves here:
    // openSession counts once somebody signs in.
    providers.set(expiredSessionProvider, ExpiredSession{user, providers.read(currentShopProvider)});
    clearStoredSession(providers);
    const QString whatToDo = providers.read(codeInDoubtProvider).isEmpty()
                                 ? "Reconnectez-vous pour continuer."
                                 : "Si votre ancien code secret est refusé, essayez le nouveau.";
    providers.set(sessionMessageProvider, "Votre session a expiré. " + whatToDo);
}

const Provider<bool> isTokenChangingProvider{[](Ref&) { return false; }};
const Provider<std::optional<ExpiredSession>> expiredSessionProvider{
    [](Ref&) { return std::optional<ExpiredSession>{}; }};
// Watching the revision empties this when a session is replaced. An expiry doesn't count as that,
// so the doubt lasts until the next sign-in.
const Provider<QString> codeInDoubtProvider{[](Ref& ref) {
    ref.watch(sessionRevisionProvider);
    return QString{};
}};
const Provider<QString> sessionMessageProvider{[](Ref&) { return QString{}; }};
