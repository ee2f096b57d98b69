#include "app/admin/usage_screen.h"

#include "app/frame/page_to_come.h"
#include "app/frame/shell.h"

View AdminUsageScreen::build(Context&) const { return PageFrame{PageToCome{"/admin/usage"}}; }
