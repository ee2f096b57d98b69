#pragma once

#include "app/records/sales.h"
#include "engine/views/view.h"

// One line of a sale with the numbers of its devices, from stock or bought from another seller for this sale.

struct LineToEdit {
    std::optional<BasketLine> line = {};   // none: a new one
    QString number = {};                   // scanned already
    std::optional<qint64> unitPrice = {};  // of a new one
    QStringList numbersInSale = {};        // on its other lines
    QStringList replacedNumbers = {};      // sold by the sale that is being corrected: free to be sold again
    bool isExchanged = false;              // its price has no effect then
    std::function<void(const ArticleStockModel& article)> onPickFromStock = {};
};
Task<std::optional<BasketLine>> openSaleLineEditor(Context from, LineToEdit edit);
