#pragma once

#include "app/records/account.h"
#include "engine/providers.h"

// The session as the system's key store keeps it, whole and only there. It is read once; from then on this process
// remembers what it has written. What the store still holds of an earlier session counts for nothing.

// None when nobody is signed in. A damaged session is thrown away.
extern const Loader<std::optional<SessionModel>> storedSessionProvider;
Task<std::optional<SessionModel>> loadStoredSession(Providers providers);  // tries again after a failure

// Each keeps the new state: `openSession` when somebody signs in, `storeSession` when that person's details have
// changed, `endSession` when somebody signs out or the account is gone.
Task<void> openSession(Providers providers, SessionModel session);
void storeSession(const Providers& providers, const SessionModel& session);
void endSession(const Providers& providers);

// The shop that the user works in: the one they chose, or else the one that the service has opened to them.
extern const Provider<std::optional<qint64>> currentShopProvider;

// The number of whoever is signed in; 0 for nobody. What the computer keeps for one user is never shown to another.
extern const Provider<qint64> currentUserProvider;

// The number of the owner (see Providers) who was the first since a user has left or another one has come. What a user
// began and didn't finish watches it, so that it is gone then. Somebody whose session has expired hasn't left yet.
extern const Provider<int> userChangesProvider;

// Counts how often another session has replaced the last.
extern const Provider<int> sessionRevisionProvider;
void bumpSessionRevision(const Providers& providers);

// The service has refused a token. If it is the current one, the session ends, unless another window of the program has
// stored a newer one of the same user since: then this window goes on with that one.
Task<void> onTokenRefused(Providers providers, QString token);

// A change of the secret code brings another token. While it is under way the refusal of the old one says nothing, and
// when its answer was lost, nobody knows whether the new code holds, which stands in codeInDoubtProvider.
extern const Provider<bool> isTokenChangingProvider;
extern const Provider<QString> codeInDoubtProvider;

// The session that the service ended last, until somebody signs in: its user goes on where they were.
struct ExpiredSession {
    qint64 user = 0;
    std::optional<qint64> space;
    bool operator==(const ExpiredSession&) const = default;
};
extern const Provider<std::optional<ExpiredSession>> expiredSessionProvider;

// The reason why the user has to sign in again; the sign-in screen shows it once and empties it.
extern const Provider<QString> sessionMessageProvider;
