#pragma once

#include "app/records/parties.h"
#include "engine/tasks.h"

class Context;

Task<std::optional<ClientModel>> openSaleClientPicker(Context from);
