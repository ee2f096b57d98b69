#pragma once

#include "engine/views/view.h"

// "/admin/comptes": everybody who has an account.
struct AdminAccountsScreen {
    View build(Context& context) const;
};
