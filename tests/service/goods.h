#pragma once

#include "tests/service/shop.h"

// Goods that leave a shop's depots or come into them. Each change notes its movement.
namespace server {

// Why they move: a movement without what follows from the goods.
Movement becauseOf(const QString& type, const QString& reason, const QString& reference = {}, MaybeId client = {});

// Fails with a refusal when they aren't there to be sold, and sets what they had cost.
void sell(Shop& shop, SaleLine& line, const Movement& cause);
void takeBack(Shop& shop, const SaleLine& line, const Movement& cause);

void putIn(Shop& shop, Id depot, std::vector<Device> devices, const Movement& cause);
void changePieces(Shop& shop, Id depot, Id product, int change, const Movement& cause);  // of those without numbers

StockItem& itemOf(Shop& shop, Id depot, Id product);

}  // namespace server
