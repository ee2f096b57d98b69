#pragma once

#include "app/account/services/auth.h"

// Signing in and out. The pages follow by themselves: see redirect_guard.h.

// Doesn't fail: its outcome is the state of sessionProvider.
Task<void> signIn(Providers providers, QString identifier, QString secret);

// Opens the account and signs in. An account that was opened though its answer was lost is found, not opened twice.
Task<void> registerShop(Providers providers, Registration registration);

// The same with the identity that the user has with Apple. There is none when they cancel, and signing in fails with
// SocialSignUpRequired when it has no account yet.
struct AppleIdentityNotConfirmed : std::exception {};
Task<std::optional<AppleIdentity>> askForAppleIdentity();
Task<void> signInWithApple(Providers providers, AppleIdentity identity);

struct AppleRegistration {
    AppleIdentity identity;
    SocialSignUpRequired known;
    QString name, phone, shopName;
};
Task<void> registerWithApple(Providers providers, AppleRegistration registration);

// The number of a user who found out while registering that they have an account already.
extern const Provider<QString> typedNumberProvider;

// The user's other devices have to sign in again.
Task<void> changeCode(Providers providers, QString current, QString newCode, QString confirmation);

// Whether this session still holds: somebody else may have signed in during a wait.
bool isCurrent(const Providers& providers, const SessionModel& session);

// For good. The secret proves that it is the user; an account that opens with an identity has none.
Task<void> deleteAccount(Providers providers, std::optional<QString> secret);
