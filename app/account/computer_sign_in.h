#pragma once

#include "engine/tasks.h"

class Context;

// Signs in the computer whose code the phone's camera reads. It is offered only where the platform has a camera.
Task<void> openComputerSignIn(Context from);
