#include "app/network/orders/orders_screen.h"

#include "app/frame/page_to_come.h"
#include "app/frame/shell.h"

View OrdersScreen::build(Context&) const { return PageFrame{PageToCome{"/commandes"}}; }
