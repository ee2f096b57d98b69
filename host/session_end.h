#pragma once

class MainWindow;

// Holds up the end of the user's session on this computer while something is unfinished in the window.
void holdSessionEnd(MainWindow& window);

// Whether something is unfinished in any window of the program, which may run several times. For what would close them
// all.
bool isAnyWindowHeld();
