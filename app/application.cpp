/*
 * Exports one C entry point that hands the start values to runApplication.
 */
#include "app/frame/startup.h"

extern "C" Q_DECL_EXPORT QWidget* openApplication(const ApplicationStart& start) { return runApplication(start); }
