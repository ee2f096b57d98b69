#pragma once

#include "engine/tasks.h"

class Context;

// A talk with another seller, opened from anywhere: a page of its own.
Task<void> openConversation(Context from, qint64 id, QString title);

// The talk with somebody, begun if there was none yet: about a listing, if one is given. What goes wrong is told.
Task<void> writeTo(Context from, qint64 user, QString name, std::optional<qint64> listing = {});
