#pragma once

#include "engine/tasks.h"

class Context;

// The ways to reach somebody by their number. The message is written in advance for chats.
Task<void> showContactSheet(Context from, QString name, QString phone, QString message = {});
