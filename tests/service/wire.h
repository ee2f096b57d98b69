#pragma once

#include "engine/json.h"
#include "tests/service/world.h"

// The service's records as JSON.
namespace server {

Json moment(const DateTime& time);  // 2026-03-02T09:30:00.000000Z
Json orNull(const QString& text);
Json orNull(const MaybeId& id);

// The account that runs a shop, and the short form of any professional.
const Account& ownerOf(const World& world, Id shop);
Json professionalJson(Id id, const QString& name, const QString& phone, const QString& town);

Json accountJson(const World& world, const Account& account);
Json shopJson(const Shop& shop);
Json membershipJson(const World& world, const Account& account, Id shop);  // the spaces, and the rights in `shop`
Json sessionJson(World& world, const Account& account);                    // a new one, with its token

Json productJson(const Shop& shop, Id product);
Json itemJson(const Shop& shop, const StockItem& item);
Json deviceJson(const Device& device);
Json clientJson(const Shop& shop, const Client& client);
Json saleJson(const Shop& shop, const Sale& sale);
Json debtJson(const Shop& shop, const Debt& debt);
Json balancesJson(const Shop& shop);  // of its open debts
Json paymentJson(const Shop& shop, const Payment& payment);
Json personJson(const Client* client);  // the short form on sales and documents

}  // namespace server
