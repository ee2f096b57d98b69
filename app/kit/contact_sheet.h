#pragma once

#include "engine/views/view.h"

// The ways to reach somebody by their number. The message is written in advance for chats.
Task<void> showContactSheet(Context from, QString name, QString phone, QString message = {});

// Where this computer has no program for it, they say so.
Task<void> callNumber(Context from, QString phone);
Task<void> shareWithOthers(Context from, QString text);
