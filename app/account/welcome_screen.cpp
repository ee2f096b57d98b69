#include "app/account/welcome_screen.h"

#include "app/frame/page_to_come.h"

View WelcomeScreen::build(Context&) const { return PageToCome{"/bienvenue"}; }
