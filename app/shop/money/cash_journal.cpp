#include "app/shop/money/cash_journal.h"

#include "app/frame/page_to_come.h"
#include "app/frame/shell.h"

View CashJournalScreen::build(Context&) const { return PageFrame{PageToCome{"/paiements"}}; }
