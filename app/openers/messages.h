#pragma once

#include "engine/tasks.h"

class Context;

// A talk with another seller, opened from anywhere: a page of its own.
Task<void> openConversation(Context from, qint64 id, QString title);
