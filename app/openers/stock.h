#pragma once

#include "app/records/stock.h"
#include "engine/tasks.h"

class Context;

Task<void> openStockEntry(Context from);  // goods that arrive, whichever page is open

// Adds a model and a count of it, for sellers at the counter: the devices' numbers are typed at the sale. True once it
// is recorded.
Task<bool> openNewStockForm(Context from);

// One device that arrives, with what is known of it. True once it is recorded, if only for the next connection.
struct ArrivedDevice {
    QString number;
    std::optional<qint64> price;
    QString supplier;
};
Task<bool> openDeviceEntry(Context from, ArrivedDevice device);

// What is known of the state of a device. Of several it asks first which one is meant.
Task<void> openDeviceConditions(Context from, std::vector<AppareilModel> devices);
