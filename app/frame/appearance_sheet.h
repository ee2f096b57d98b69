#pragma once

#include "app/records/enumerations.h"
#include "engine/tasks.h"

class Context;

// Where the user chooses how the program looks: light or dark, and the style. A choice holds at once.
Task<void> showAppearanceSheet(Context from);

QString labelOf(ModeTheme mode);
