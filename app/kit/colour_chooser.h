#pragma once

#include "app/kit/form.h"

// The colour of a device: one of those its model comes in, the usual ones when none are known, or any other.
struct ColourChooser {
    QStringList colours = {};
    FormChoice<std::optional<QString>> colour;
    class State;
    static OpenedPart open();
};
