#pragma once

#include "app/kit/form.h"
#include "app/records/stock.h"

// Fields that ask which model a device is.

// By the device's number, scanned or typed: its model is recognised, and only the storage is left to choose. When
// nobody knows the number, it stays in the field, and Enter leads to the ModelPickerField below.
struct ItemPickerField {
    FormText number;
    FormChoice<std::optional<ProduitModel>> model;
    bool takesFocus = false;
    bool refusesOwnStock = false;          // also what other sellers hold: it can't come in
    std::function<void()> goOn = {};       // to what is typed next, the price say: the model comes by itself
    std::function<void()> onSkipped = {};  // by Enter, without a number
    class State;
    static OpenedPart open();
};

// By its name in the catalogue.
struct ModelPickerField {
    FormChoice<std::optional<ProduitModel>> model;
    bool offersOnlyTracked = false;   // models whose devices have numbers
    bool addsModels = false;          // that the catalogue doesn't know, by the name typed: for goods that come in
    std::function<void()> goOn = {};  // to what is typed next, once one is chosen
    View build(Context& context) const;
};

// The next scan replaces a number whose model isn't chosen yet: the user hears which one has to be scanned again.
void tellReplaced(const Context& from, const QString& number);
