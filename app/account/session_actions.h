#pragma once

#include "app/account/auth_service.h"
#include "engine/views/view.h"

// What changes who is signed in here, and where they work. The pages follow by themselves: see redirect_guard.h.

// These don't fail: their outcome is the state of sessionProvider.
Task<void> signIn(Providers providers, QString identifier, QString secret);
Task<void> registerShop(Providers providers, Registration registration);

// The user's other devices have to sign in again.
Task<void> changeCode(Providers providers, QString current, QString newCode, QString confirmation);

// The shop that everything shown from now on is about.
Task<void> switchSpace(Providers providers, qint64 shop);

Task<void> confirmLogout(Context from);  // asks first

// For pages that nothing else leads away from.
struct SignOutButton {
    bool operator==(const SignOutButton&) const = default;
    View build(Context& context) const;
};
