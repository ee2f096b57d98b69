#include "host/key_times.h"

void keepKeyTimes(QWindow*) {}
