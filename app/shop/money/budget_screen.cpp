#include "app/shop/money/budget_screen.h"

#include "app/frame/page_to_come.h"
#include "app/frame/shell.h"

View BudgetScreen::build(Context&) const { return PageFrame{PageToCome{"/budget"}}; }
