#pragma once

#include "app/records/stock.h"
#include "engine/tasks.h"

class Context;

Task<void> openStockEntry(Context from);  // goods that arrive, whichever page is open

// A model and how many of it, for whoever sells at the counter: the numbers are typed at the sale. True once recorded.
Task<bool> openNewStockForm(Context from);

// What is known of the state of a device. Of several it asks first which one is meant.
Task<void> openDeviceConditions(Context from, std::vector<AppareilModel> devices);
