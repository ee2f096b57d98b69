#pragma once

#include "engine/views/close_guard.h"

// What its user has begun on no page, such as a message for a conversation that was left, is held by guards that gather
// here. They are asked before the program ends or its user leaves.
extern const Provider<CloseGuards> lastingWorkProvider;
