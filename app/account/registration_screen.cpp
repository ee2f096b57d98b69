#include "app/account/registration_screen.h"

#include "app/frame/page_to_come.h"

View RegistrationScreen::build(Context&) const { return PageToCome{"/inscription"}; }
