#pragma once

#include "app/records/stock.h"
#include "engine/views/view.h"

// One device in stock: all that is known of it, and what can be done with it.
enum class DeviceCardResult { modifie, vente };  // it has changed, or is to be sold
Task<std::optional<DeviceCardResult>> openDeviceCard(Context from, qint64 stockId, ProduitModel product,
                                                     AppareilModel device);

// For the device's condition. Gives the device as it is now.
Task<std::optional<AppareilModel>> openDeviceConditionSheet(Context from, qint64 stockId, qint64 product,
                                                            AppareilModel device);
