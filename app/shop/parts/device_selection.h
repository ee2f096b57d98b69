#pragma once

#include "app/records/stock.h"
#include "engine/tasks.h"

class Context;

// Which of a product's devices leave.
Task<std::optional<std::vector<AppareilModel>>> openDevicePicker(Context from, QString product,
                                                                 std::vector<AppareilModel> free);
