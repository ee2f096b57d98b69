#pragma once

#include <QThreadPool>

// For work off the event loop. Qt's own pool is kept free of it: whatever paints a large translucent area on the event
// loop shares it out there, and waits until all before it is done.
QThreadPool& workThreads();
