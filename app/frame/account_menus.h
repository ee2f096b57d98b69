#pragma once

#include "app/records/account.h"
#include "engine/views/view.h"

// At the foot of the sidebar: who is signed in, the way to the account, the other working view, and out.
struct UserMenu {
    bool operator==(const UserMenu&) const = default;
    View build(Context& context) const;
};

// In the top bars of narrow windows, with how the program looks.
struct AccountMenu {
    bool operator==(const AccountMenu&) const = default;
    View build(Context& context) const;
};

QString userPhotoPath(const UtilisateurModel& user);  // the shop's logo, or else the user's own photo
