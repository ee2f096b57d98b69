#pragma once

#include "engine/tasks.h"

class Context;

// From a phone: signs in the computer whose code the camera reads. To be offered where the platform has one.
Task<void> openComputerSignIn(Context from);
