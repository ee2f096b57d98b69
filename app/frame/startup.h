#pragma once

#include "engine/channels/application_entry.h"

// Opens the program in the host's window. Whatever can wait does so until the first frame stands.
QWidget* runApplication(const ApplicationStart& start);
