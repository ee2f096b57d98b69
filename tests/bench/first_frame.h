#pragma once

#include <QString>

// Starts a program, waits until a window of its own shows something on the X display, and ends it.
double millisecondsToFirstFrame(const QString& program);
