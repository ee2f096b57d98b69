#include "app/frame/startup.h"

extern "C" QWidget* openApplication(const ApplicationStart& start) { return runApplication(start); }
