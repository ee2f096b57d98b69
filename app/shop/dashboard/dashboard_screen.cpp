#include "app/shop/dashboard/dashboard_screen.h"

#include "app/frame/page_to_come.h"

View DashboardScreen::build(Context&) const { return PageToCome{"/tableau-de-bord"}; }
