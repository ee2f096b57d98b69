#include "app/shop/parties/purchases_screen.h"

#include "app/frame/page_to_come.h"
#include "app/frame/shell.h"

View PurchasesScreen::build(Context&) const { return PageFrame{PageToCome{"/achats"}}; }
