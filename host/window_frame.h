#pragma once

class QWindow;

// Gives a window that draws its own title bar what the system does for others: it can be lined up at the screen's edges
// and throws a shadow. Where that needs nothing, it does nothing.
void keepSystemFrame(QWindow* window);

// The rest of that frame follows the program's colours.
void colourSystemFrame(QWindow* window, bool isDark);

inline constexpr int resizingEdge = 5;  // the width of the edges by which the user resizes such a window
