#pragma once

#include "engine/tasks.h"

class Context;

// Talks with other sellers, opened from anywhere. Each opens as a page of its own, and ends with it.

Task<void> openConversation(Context from, qint64 id, QString title);
Task<void> openConversationWith(Context from, qint64 user, QString title);  // begun when there is none yet
