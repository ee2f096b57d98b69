#pragma once

#include "app/records/stock.h"
#include "engine/views/view.h"

// Asks which of a product's devices are sold.
Task<std::optional<std::vector<AppareilModel>>> openDevicePicker(Context from, QString product,
                                                                 std::vector<AppareilModel> free);
