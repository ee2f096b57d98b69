#include "app/account/team_screen.h"

#include "app/frame/page_to_come.h"
#include "app/frame/shell.h"

View TeamScreen::build(Context&) const { return PageFrame{PageToCome{"/equipe"}}; }
