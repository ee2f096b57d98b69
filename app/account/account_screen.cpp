#include "app/account/account_screen.h"

#include "app/frame/page_to_come.h"
#include "app/frame/shell.h"

View AccountScreen::build(Context&) const { return PageFrame{PageToCome{"/compte"}}; }
