#pragma once

#include "engine/views/view.h"

// Asks what is wrong with somebody, and tells those who look after the network.
Task<void> openAccountReport(Context from, qint64 user, QString name);
