#pragma once

#include "app/kit/option_picker.h"
#include "app/records/parties.h"
#include "engine/views/field.h"

// Fields that name who a sum, a payment or a stock movement is with.

// A client of the book, found by name or number, or added on the way.
struct ClientPickerField {
    std::optional<ClientModel> client;
    QString placeholder = "Choisir un client";
    QString error = {};
    std::function<void(const ClientModel& client)> onChanged;
    std::function<void()> onRemoved = {};  // where there may be none
    View build(Context& context) const;
};

// Whom goods come from: any name, with those offered that the current depot knows.
struct SupplierNameField {
    TextControl name;
    QString error = {};
    std::function<void()> onChanged = {};
    std::function<void()> onSubmitted = {};
    class State;
    static OpenedPart open();
};

Picker<ClientModel> clientPicker(const Context& from);  // to be completed with its title
PickerOption<ClientModel> clientOption(const ClientModel& client);
