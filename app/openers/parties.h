#pragma once

#include "app/records/parties.h"
#include "engine/tasks.h"

class Context;

// Adding a client to the book, or putting one right. Each gives the saved client, or nothing when the user leaves.

Task<std::optional<ClientModel>> showClientForm(Context from, QString typed = {});  // a name or a number
Task<std::optional<ClientModel>> showClientEditForm(Context from, ClientModel client);
