#pragma once

#include "app/shop/counter/open_sale.h"

// The free warranty that goes out with a line.
struct LineWarrantyButton {
    OpenSale* sale;
    BasketLine line;
    bool operator==(const LineWarrantyButton&) const = default;
    View build(Context& context) const;
};
QString formatWarrantyLabel(const LineWarranty& warranty);  // Garantie tout sauf écran · 2 mois

struct WarrantyChoice {
    std::optional<LineWarranty> warranty;  // or none from now on
};
Task<std::optional<WarrantyChoice>> openWarrantySheet(Context from, std::optional<LineWarranty> now, QString product);
