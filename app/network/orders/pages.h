#pragma once

#include "app/records/listings.h"
#include "app/records/orders.h"
#include "engine/views/view.h"

// "/commandes": what other shops order here, and what is ordered from them.
struct OrdersScreen {
    class State;
    static OpenedPart open();
};

// "/commandes/7": where one order stands, and what takes it further.
struct OrderDetailScreen {
    qint64 id = 0;
    class State;
    static OpenedPart open();
};

Task<void> openOrder(Context from, CommandeModel order);

// "/commandes/nouvelle": ordering phones from another shop.
struct OrderForm {
    std::optional<PublicationModel> listing = {};  // to begin with
    class State;
    static OpenedPart open();
};
