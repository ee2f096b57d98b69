#include "host/window_frame.h"

void keepSystemFrame(QWindow*) {}
void colourSystemFrame(QWindow*, bool) {}
