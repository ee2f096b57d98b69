#include "app/shop/parties/suppliers_screen.h"

#include "app/frame/page_to_come.h"
#include "app/frame/shell.h"

View SupplierListScreen::build(Context&) const { return PageFrame{PageToCome{"/fournisseurs"}}; }
