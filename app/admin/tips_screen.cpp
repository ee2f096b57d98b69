#include "app/admin/tips_screen.h"

#include "app/frame/page_to_come.h"
#include "app/frame/shell.h"

View AdminTipsScreen::build(Context&) const { return PageFrame{PageToCome{"/admin/astuces"}}; }
