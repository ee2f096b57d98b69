#include "host/window_frame.h"

void keepSystemFrame(QWindow*) {}
