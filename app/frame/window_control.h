#pragma once

#include "engine/tasks.h"

// Control of the program's window. Its state is asked for each time, as the system may change it as well.

Task<void> setUpWindow();  // shows it maximised, once the first frame stands

Task<void> startWindowDrag();  // the window follows the pointer until the button is let go
Task<void> toggleMaximised();
Task<void> minimiseWindow();
Task<void> closeWindow();
Task<std::optional<bool>> isSystemDark();  // none where the system doesn't say
