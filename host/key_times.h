#pragma once

class QWindow;

// Lets a window's keys tell when they were pressed, however late a busy program hears them: the keys of a scan gun are
// known by it. Where the system's keys do so by themselves, it does nothing.
void keepKeyTimes(QWindow* window);
