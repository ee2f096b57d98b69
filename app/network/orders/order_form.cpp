#include "app/network/orders/order_form.h"

#include "app/frame/page_to_come.h"
#include "app/frame/shell.h"

View OrderForm::build(Context&) const { return PageFrame{PageToCome{"/commandes/nouvelle"}}; }
