#pragma once

#include "engine/tasks.h"

class Context;

// What the accounts with a shop have sold, earned and hold in stock.
Task<void> openSellers(Context from);
