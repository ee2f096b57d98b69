#pragma once

#include "app/shop/services/imei.h"
#include "app/shop/services/stock.h"

// Putting articles into a basket. A new line gets the product's usual price.

using BasketLines = std::vector<BasketLine>;

void changeQuantity(BasketLine& line, int by);
void giveUsualPrice(BasketLine& line, const UsualPrices& prices);  // unless it has one, or none was typed
void addLine(BasketLines& lines, BasketLine line, const UsualPrices& prices);
void addProduct(BasketLines& lines, const ProduitModel& product, const UsualPrices& prices);

// Gives the number to a unit of its model that waits for one. When none waits, the device is one more.
void addScannedDevice(BasketLines& lines, const StockDeviceMatch& device, const UsualPrices& prices);
// The phone's own price, unless one is typed for its line.
void giveOwnPrice(BasketLines& lines, const StockDeviceMatch& device, const UsualPrices& prices);

// Gives the number to a phone that came into stock without one, and that of `line` if it waits. False when none waits.
bool nameUnnumberedUnit(BasketLines& lines, const QString& number, quint64 line = 0);

void addPickedDevices(BasketLines& lines, const ProduitModel& product, const std::vector<AppareilModel>& picked,
                      const UsualPrices& prices);  // a line for each price

// Units that are counted now; their numbers are scanned later. Once it is known what is in stock, one that isn't there
// is taken back: then it gives false.
bool keepToStock(BasketLines& lines, const DetailArticleModel& stock);
bool addWaivedUnit(BasketLines& lines, const DetailArticleModel& stock, const UsualPrices& prices);

BasketLines linesOf(const VenteModel& sale);  // to correct it

// Why the service would refuse the basket; empty when it wouldn't, or when that can't be known.
QString refusalOfTyped(const BasketLines& lines, const std::map<QString, PhoneForSale>& found);  // by number
Task<QString> missingPieces(Providers providers, BasketLines lines);

QStringList numbersIn(const BasketLines& lines);
std::vector<AppareilModel> freeDevices(const DetailArticleModel& stock, const BasketLines& lines);  // with a number
qint64 unitCount(const BasketLines& lines);
