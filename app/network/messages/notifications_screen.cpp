#include "app/network/messages/notifications_screen.h"

#include "app/frame/page_to_come.h"
#include "app/frame/shell.h"

View NotificationsScreen::build(Context&) const { return PageFrame{PageToCome{"/notifications"}}; }
