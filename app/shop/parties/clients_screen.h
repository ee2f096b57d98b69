#pragma once

#include "engine/views/view.h"

// "/clients": the shop's client book.
struct ClientsScreen {
    View build(Context& context) const;
};
