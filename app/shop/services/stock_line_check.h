#pragma once

#include "app/kit/device_number.h"

// One line of a stock form, as it was typed. Only an entry has prices, costs, device numbers and other facts of the
// goods; only an exit has a client.

struct StockLine {
    std::optional<qint64> productId;
    QString quantity, purchasePrice = {}, salePrice = {};
    QString delivery = {}, repair = {};  // shared by all units
    std::vector<DeclaredDevice> devices = {};
    std::optional<DeviceCode> code = {};  // of the devices, if only one will do
    QString reason = {}, supplier = {}, colour = {};
    std::optional<qint64> clientId = {};
    DeviceCondition condition = {};
};

struct ValidationError : std::runtime_error {
    explicit ValidationError(QString message);
    QString message;
};
struct MissingPurchasePriceError : ValidationError {
    using ValidationError::ValidationError;
};
struct ImeiRefuse : ValidationError {
    ImeiRefuse(int index, QString message);
    int index;  // of the device among those declared
};

// The movement that the line stands for, with the costs in its prices and told in its reason. Fails with one of the
// above.
StockMovement checkStockLine(SensMouvement kind, const StockLine& line);

// The part of a movement's reason that tells of the costs in its prices: "Don · Livraison 2 000 F comprise".
std::optional<QString> includedServicesText(const std::optional<QString>& reason, std::optional<qint64> delivery,
                                            std::optional<qint64> repair);
