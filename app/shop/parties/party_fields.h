#pragma once

#include "app/kit/option_picker.h"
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

Picker<ClientModel> clientPicker(const Context& from);  // to be completed with its title
PickerOption<ClientModel> clientOption(const ClientModel& client);
