/*
 * Declares the client picker for sales; no choice gives nothing.
 */
#pragma once

#include "app/records/parties.h"
#include "engine/views/view.h"

Task<std::optional<ClientModel>> openSaleClientPicker(Context from);
