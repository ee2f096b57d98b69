#pragma once

#include "tests/service/world.h"

// A shop in Dakar with three months of trade behind it, made from a fixed seed: the same records each time, dated back
// from today. Its makers and people are invented.
namespace server {

World sampleWorld();
QByteArray fileAt(const World& world, const QString& path);  // the photos of its listings are drawn when asked for
QByteArray soundCalled(const QString& fileName);             // one of those in sounds/

// The two shops of the sample, the second a small one. Their depots are 31 and 32, 41 and 42.
inline constexpr Id mainShop = 3, secondShop = 4;

}  // namespace server
