#pragma once

#include "app/records/sales.h"
#include "engine/views/field.h"

// Facts of the stock, beside a sale's lines. Each shows nothing while there is nothing to tell.

// Models in stock, to put into the sale.
struct InStockModelPanel {
    std::function<void(const ArticleStockModel& article)> onPick;
    QString title = "Dans votre stock";
    TextControl search = {};  // kept by an owner who may show it elsewhere, too
    View whenEmpty = {};      // where the user has asked for the stock: the search is there before it has come
    class State;
    static OpenedPart open();
};

// A product's devices that may still be sold, by their numbers.
struct StockDeviceChips {
    qint64 productId = 0;
    QStringList taken;  // in the sale already
    std::function<void(const QString& number)> onPick;
    View build(Context& context) const;
};

// Other shops that have the model.
struct NetworkStockChips {
    ProduitModel product;
    std::function<void(const QString& shop)> onPick;
    View build(Context& context) const;
};

// The margin of a device at this price: one in stock by what it has cost itself, or such devices until its number is
// known; another by what was paid for it.
struct LineMarginNote {
    qint64 productId = 0, salePrice = 0;
    QStringList numbers;
    View build(Context& context) const;
};
struct DeviceMarginNote {
    qint64 purchasePrice = 0, salePrice = 0;
    View build(Context& context) const;
};

// The state of the devices on a line.
struct DeviceConditionSummary {
    BasketLine line;
    View build(Context& context) const;
};
