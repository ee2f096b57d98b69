#pragma once

#include "app/core/session_store.h"

// The session of the user who is signed in. It follows the stored one: storing another one changes it everywhere.

struct SessionState {
    std::optional<SessionModel> session;  // none: nobody, or not known yet
    bool isLoading = false;               // the stored session is being read, or somebody is signing in
    std::exception_ptr failure;           // of the last sign-in

    bool operator==(const SessionState&) const = default;
};

// A sign-in sets `{.isLoading = true}`, then `{.failure = ...}` or calls `openSession`.
extern const Provider<SessionState> sessionProvider;

// Costs and margins are for the owner to know. Members with limited access see neither.
inline bool seesMargins(const SessionState& now) { return !now.session || !now.session->hasAccessList(); }

// The session as the service tells it now, which is stored; none when it has ended.
Task<std::optional<SessionModel>> reloadSession(Providers providers);
Task<void> refreshSession(Providers providers);  // the same; a failure only reaches the debug log

// The shop that everything shown from now on is about. All stays as it is until the service has let the user in there,
// and when the user doesn't want it any more by then.
using StillWanted = std::function<bool()>;
Task<void> switchSpace(Providers providers, qint64 shop, StillWanted isWanted = {});

// The owner may open more to an employee, or less, at any time. To be told of every answer: the session is read again
// after a refusal that is new, and now and then while the user has not all access.
void reviewAccess(const Providers& providers, const QString& path, int status);
bool isRefused(const Providers& providers, const QString& path);  // it was, under the access that the user has now

Task<void> signOut(Providers providers);  // at once; the service is told, but not waited for

// Tells the system who is signed in and how wrong its clock is: it shows only that user's notifications, at the right
// time.
Task<void> claimNotifications(Providers providers);
