#include "app/shop/dashboard/statistics_screen.h"

#include "app/frame/page_to_come.h"
#include "app/frame/shell.h"

View StatisticsScreen::build(Context&) const { return PageFrame{PageToCome{"/statistiques"}}; }
