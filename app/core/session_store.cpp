#include "app/core/session_store.h"

#include "app/core/secure_storage.h"
#include "app/core/startup_values.h"
#include "engine/clock.h"

namespace {

constexpr auto sessionKey = "tolvi_session";

Task<std::optional<SessionModel>> readStoredSession() {
    const QString text = (co_await readStoredText(sessionKey)).value_or(QString{});
    if (text.isEmpty()) co_return std::nullopt;
    try {
        co_return readRecord<SessionModel>(parseJson(text.toUtf8()));
    } catch (const JsonFailure&) {
        keepText(sessionKey, std::nullopt);
        co_return std::nullopt;
    }
}

QString storedText(const SessionModel& session) { return QString::fromUtf8(writeJson(writeRecord(session))); }

// None as well when the key store fails or takes its time.
Task<std::optional<SessionModel>> sessionInStoreNow() {
    try {
        co_return (co_await within(3s, readStoredSession())).value_or(std::nullopt);
    } catch (const ChannelFailure&) {
        co_return std::nullopt;
    }
}

Task<bool> isCurrentToken(Providers providers, QString token) {
    const auto session = co_await loadStoredSession(providers);
    co_return session && session->token == token;
}

void forget(const Providers& providers) {
    providers.setData(storedSessionProvider, std::nullopt);
    keepText(sessionKey, std::nullopt);
    setActiveSpace(providers, std::nullopt);
}

}  // namespace

const Loader<std::optional<SessionModel>> storedSessionProvider{[](Ref) { return readStoredSession(); }};

Task<std::optional<SessionModel>> loadStoredSession(Providers providers) {
    if (providers.read(storedSessionProvider).hasFailed()) providers.invalidate(storedSessionProvider);
    co_return co_await providers.load(storedSessionProvider);
}

Task<void> openSession(Providers providers, SessionModel session) {
    // Stored first: whoever is signed in now is so after a restart, too.
    co_await writeStoredText(sessionKey, storedText(session));
    setActiveSpace(providers, std::nullopt);
    providers.setData(storedSessionProvider, session);
    bumpSessionRevision(providers);
}

void storeSession(const Providers& providers, const SessionModel& session) {
    // Remembered first: a request that is refused with the old token must not end the session.
    providers.setData(storedSessionProvider, session);
    keepText(sessionKey, storedText(session));
}

void endSession(const Providers& providers) {
    forget(providers);
    bumpSessionRevision(providers);
}

const Provider<int> sessionRevisionProvider{[](Ref&) { return 0; }};

void bumpSessionRevision(const Providers& providers) {
    providers.changeOwner();
    providers.set(sessionRevisionProvider, providers.read(sessionRevisionProvider) + 1);
}

Task<void> onTokenRefused(Providers providers, QString token) {
    if (!co_await isCurrentToken(providers, token)) co_return;
    const auto inStore = co_await sessionInStoreNow();
    // Of several requests refused together, only the first ends the session.
    if (!co_await isCurrentToken(providers, token)) co_return;
    if (inStore && inStore->token != token) {
        rereadActiveSpace(providers);
        providers.setData(storedSessionProvider, inStore);
        bumpSessionRevision(providers);
    } else {
        forget(providers);
        providers.set(sessionMessageProvider, "Votre session a expiré. Reconnectez-vous pour continuer.");
    }
}

const Provider<QString> sessionMessageProvider{[](Ref&) { return QString{}; }};
