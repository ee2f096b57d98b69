#pragma once

#include "app/records/orders.h"
#include "engine/tasks.h"
#include "engine/views/view.h"

// "/commandes/7": where one order stands, and what takes it further.
struct OrderDetailScreen {
    qint64 id = 0;
    class State;
    static OpenedPart open();
};

Task<void> openOrder(Context from, CommandeModel order);
