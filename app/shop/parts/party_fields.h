#pragma once

#include "app/kit/option_picker.h"
#include "app/records/parties.h"

// Fields that name who a sum, a payment or a stock movement is with.

// A client of the book, found by name or number, or added on the way. Users who may not choose one aren't asked.
struct ClientPickerField {
    FormChoice<std::optional<ClientModel>> client;
    QString placeholder = "Choisir un client";
    bool isOptional = false;  // it can be taken out again
    View build(Context& context) const;
};

// The supplier of goods: any name. Those that the current depot knows are offered.
struct SupplierNameField {
    FormText name;
    std::function<void()> onSubmitted = {};
    class State;
    static OpenedPart open();
};

// Stands at the end of a field for a supplier's name, and takes the name from the address book, where there is one.
View supplierContactButton(const Context& field, const FormText& name);

Picker<ClientModel> clientPicker(const Context& from);  // to be completed with its title
PickerOption<ClientModel> clientOption(const ClientModel& client);
