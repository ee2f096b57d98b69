#include "app/network/orders/order_detail_screen.h"

#include "app/frame/page_to_come.h"
#include "app/frame/shell.h"

View OrderDetailScreen::build(Context&) const { return PageFrame{PageToCome{"/commandes"}}; }
