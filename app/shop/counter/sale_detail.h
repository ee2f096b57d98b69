#pragma once

#include "engine/tasks.h"

class Context;

// One sale: what was sold, what is still to collect, its papers, and how it is corrected or cancelled.
Task<void> openSaleDetail(Context from, qint64 id);
