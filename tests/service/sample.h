#pragma once

#include "tests/service/world.h"

// A shop in Dakar with three months of trade behind it, made from a fixed seed: the same records each time, dated back
// from today. Its makers and people are invented.
namespace server {

World sampleWorld();

// The two shops of the sample. The second is small.
inline constexpr Id mainShop = 3, secondShop = 4;

}  // namespace server
