#include "app/account/profile_edit.h"

#include "app/frame/page_to_come.h"
#include "app/frame/shell.h"

View ProfileEditScreen::build(Context&) const { return PageFrame{PageToCome{"/compte/modifier"}}; }
