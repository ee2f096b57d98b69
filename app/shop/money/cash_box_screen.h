#pragma once

#include "engine/tasks.h"

class Context;

// One cash box: what it holds, what went in and out, and its settings.
Task<void> openCashBox(Context from, qint64 id);
