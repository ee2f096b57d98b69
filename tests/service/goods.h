#pragma once

#include <functional>

#include "tests/service/shop.h"

// Goods that leave a shop's depots or come into them. Each change notes its movement.
namespace server {

// The cause of a movement; the rest of it follows from the goods.
Movement becauseOf(const QString& type, const QString& reason, const QString& reference = {}, MaybeId client = {});

// Fails with a refusal when they aren't there to be sold, and sets what they had cost.
void sell(Shop& shop, SaleLine& line, const Movement& cause);
void takeBack(Shop& shop, const SaleLine& line, const Movement& cause);

void putIn(Shop& shop, Id depot, std::vector<Device> devices, const Movement& cause);
void takeDevices(Shop& shop, Id depot, Id product, const std::vector<Id>& devices, const Movement& cause);  // for good
void changePieces(Shop& shop, Id depot, Id product, int change, const Movement& cause);  // of those without numbers

// Changes to a single device, each noted as a movement.
void changeDevice(Shop& shop, Id device, const Movement& cause, const std::function<void(Device&)>& change);
void removeDevice(Shop& shop, Id device, const Movement& cause);

// From one shop's depot to another's, which comes to know the product.
void transfer(Shop& from, Id depot, Id product, int quantity, Shop& to, Id destination);

StockItem& itemOf(Shop& shop, Id depot, Id product);

QString supplierCalled(Shop& shop, const QString& name);  // as the shop writes it; one it doesn't know yet is noted

}  // namespace server
