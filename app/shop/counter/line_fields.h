#pragma once

#include "app/records/sales.h"
#include "engine/views/field.h"

// The fields of a line that is typed in place.
struct LineFields {
    TextControl price;
    std::vector<TextControl> numbers = {};  // of its units, where each has one
    bool isOpen = false;                    // its card, for typing

    void show(const BasketLine& line);  // a field that already means the same keeps its text as it was typed
    void readInto(BasketLine& line) const;

private:
    QStringList typedNumbers() const;
};
