#pragma once

#include "app/records/stock.h"
#include "engine/views/view.h"

// The number of a device that came in without one. Gives the device as it is now.
Task<std::optional<AppareilModel>> openDeviceNumberSheet(Context from, qint64 stockId, ProduitModel product,
                                                         AppareilModel device);
