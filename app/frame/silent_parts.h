#pragma once

#include "engine/views/view.h"

// Shows nothing, and sees to it that push messages reach whoever is signed in, where the platform has them. One that
// the user opens leads to the notifications.
struct PushMessages {
    bool operator==(const PushMessages&) const = default;
    class State;
    static OpenedPart open();
};

// Shows nothing, and sees to it that the screens show what is so now: for as long as the user looks at them, once the
// user comes back to them after a while, and once the service does.
struct UpToDate {
    bool operator==(const UpToDate&) const = default;
    class State;
    static OpenedPart open();
};

// Which screens the user opens most: the dashboard puts them first.
extern const Loader<QStringList> usageHabitsProvider;  // never fails; paths such as "/stock"

// Tells the service of each screen that is opened, some at a time. It shows nothing.
struct UsageRecorder {
    bool operator==(const UsageRecorder&) const = default;
    class State;
    static OpenedPart open();
};
