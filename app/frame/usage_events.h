#pragma once

#include "engine/views/view.h"

// Which screens the user opens most: the dashboard puts them first.
extern const Loader<QStringList> usageHabitsProvider;  // never fails; paths such as "/stock"

// Tells the service of each screen that is opened, some at a time. It shows nothing.
struct UsageRecorder {
    bool operator==(const UsageRecorder&) const = default;
    class State;
    static OpenedPart open();
};
