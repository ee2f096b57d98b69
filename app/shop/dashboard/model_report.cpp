#include "app/shop/dashboard/model_report.h"

#include "app/frame/page_to_come.h"
#include "app/frame/shell.h"

View ModelReportScreen::build(Context&) const { return PageFrame{PageToCome{"/bilan-modeles"}}; }
