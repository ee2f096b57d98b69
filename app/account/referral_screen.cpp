#include "app/account/referral_screen.h"

#include "app/frame/page_to_come.h"
#include "app/frame/shell.h"

View ReferralScreen::build(Context&) const { return PageFrame{PageToCome{"/parrainage"}}; }
