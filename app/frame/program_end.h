#pragma once

#include "engine/views/view.h"

// Before the program ends: what was typed may be on pages, in dialogs, or put aside for the user of an expired session.

bool isEntryHeld(const Context& from);  // without asking anybody

// False while the user is asked whether to give it up. `again` is called once that is agreed.
bool mayEndProgram(const Context& from, const std::function<void()>& again);
