#pragma once

#include "engine/providers.h"

// How many notifications the user has yet to read.
extern const Loader<qint64> unreadNotificationsProvider;
