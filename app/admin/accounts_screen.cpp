#include "app/admin/accounts_screen.h"

#include "app/frame/page_to_come.h"
#include "app/frame/shell.h"

View AdminAccountsScreen::build(Context&) const { return PageFrame{PageToCome{"/admin/comptes"}}; }
