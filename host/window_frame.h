#pragma once

class QWindow;

// Gives a window that draws its own title bar what the system does for others: it can be lined up at the screen's edges
// and throws a shadow. Where that needs nothing, it does nothing.
void keepSystemFrame(QWindow* window);
