#pragma once

#include "engine/views/view.h"

// Newer versions of the program, where it installs itself: the service is asked every hour, the installer is fetched
// beside all else, and the bar tells of it. It runs when the user says so, and once by itself: when nobody has used
// the program for a while, or at the next start.
struct UpdateSlot {
    class State;
    static OpenedPart open();
};

// At the start, before the window shows. True when an installer took over: the program ends then.
Task<bool> startWaitingInstaller();

bool isNewerThanInstalled(const QString& version);
