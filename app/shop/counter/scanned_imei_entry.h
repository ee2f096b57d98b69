#pragma once

#include "app/shop/counter/open_sale.h"

// The quickest way to put a phone on a sale: its number, scanned or typed. It shows what the sale does with it, and
// with what a scan gun reads elsewhere on the screen.
struct ScannedImeiEntry {
    OpenSale* sale;
    QString label = "IMEI du téléphone vendu";
    View build(Context& context) const;
};
