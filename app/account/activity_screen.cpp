#include "app/account/activity_screen.h"

#include "app/frame/page_to_come.h"
#include "app/frame/shell.h"

View ActivityScreen::build(Context&) const { return PageFrame{PageToCome{"/equipe/activite"}}; }
