#pragma once

#include "engine/tasks.h"

class Context;

// Any shop as the others see it. The name is shown until it is loaded.
Task<void> openShopPage(Context from, qint64 shop, QString name = {});

// One more shop for the same account, with a stock of its own. Once it is open the user works there.
Task<void> openNewShopDialog(Context from);
