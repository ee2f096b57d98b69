#pragma once

#include "tests/service/route.h"

namespace server {

// Finds the route of a request, checks who asks and for which shop, and gives the route's answer or refusal.
Answer answer(World& world, const ReceivedRequest& request);

}  // namespace server
