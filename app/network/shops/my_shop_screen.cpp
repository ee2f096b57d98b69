#include "app/network/shops/my_shop_screen.h"

#include "app/frame/page_to_come.h"
#include "app/frame/shell.h"

View MyShopScreen::build(Context&) const { return PageFrame{PageToCome{"/ma-boutique"}}; }
