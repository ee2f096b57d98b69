#pragma once

#include "app/records/stock.h"
#include "engine/views/view.h"

// Which of a product's devices leave.
Task<std::optional<std::vector<AppareilModel>>> openDevicePicker(Context from, QString product,
                                                                 std::vector<AppareilModel> free);
