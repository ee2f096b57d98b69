#pragma once

#include "app/records/parties.h"
#include "engine/views/view.h"

// Fields that name who a sum, a payment or a stock movement is with.

// A client of the book, found by name or number, or added on the way.
struct ClientPickerField {
    std::optional<ClientModel> client;
    QString placeholder = "Choisir un client";
    QString error = {};
    std::function<void(const ClientModel& client)> onChanged;
    View build(Context& context) const;
};
