#pragma once

#include "engine/views/view.h"

// The colour of a device: one of those its model comes in, the usual ones when none are known, or any other.
struct ColourChooser {
    QStringList colours = {};
    std::optional<QString> current = {};
    std::function<void(std::optional<QString> colour)> onChanged;
    class State;
    static OpenedPart open();
};
