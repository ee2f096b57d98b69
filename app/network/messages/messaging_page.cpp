#include "app/network/messages/messaging_page.h"

#include "app/frame/page_to_come.h"
#include "app/frame/shell.h"

View MessagingPage::build(Context&) const { return PageFrame{PageToCome{"/messagerie"}}; }
