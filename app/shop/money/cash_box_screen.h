#pragma once

#include "engine/views/view.h"

// One cash box: what it holds, what went in and out, and its settings.
Task<void> openCashBox(Context from, qint64 id);
