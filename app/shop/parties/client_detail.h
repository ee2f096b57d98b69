#pragma once

#include "app/records/parties.h"
#include "engine/views/view.h"

// A client's file: how to reach them, what they owe and what they have bought. It opens as a page of its own, with
// what is known of the client until the rest has come.
void openClientDetail(const Context& from, qint64 id, std::optional<ClientModel> known = {});
