#pragma once

#include "app/records/account.h"
#include "engine/providers.h"

// The session as the system's key store keeps it, whole and only there. It is read once; from then on this process
// remembers what it has written.

// None when nobody is signed in. A damaged session is thrown away.
extern const Loader<std::optional<SessionModel>> storedSessionProvider;
Task<std::optional<SessionModel>> loadStoredSession(Providers providers);  // tries again after a failure

// Somebody signs in; the same person's details are others; somebody signs out, or the account is gone.
Task<void> openSession(Providers providers, SessionModel session);
void storeSession(const Providers& providers, const SessionModel& session);
void endSession(const Providers& providers);

// Counts how often another session took the place of the last.
extern const Provider<int> sessionRevisionProvider;
void bumpSessionRevision(const Providers& providers);

// The service has refused a token. If it is the current one, the session ends, unless another window of the program has
// stored a newer one since: then that goes on here, too.
Task<void> onTokenRefused(Providers providers, QString token);

// Why the user has to sign in again; the sign-in screen shows it once and empties it.
extern const Provider<QString> sessionMessageProvider;
