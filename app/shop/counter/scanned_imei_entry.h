#pragma once

#include "app/shop/counter/sale_form_state.h"

// The quickest way to put a phone on a sale: its number, scanned or typed. What a scan gun reads elsewhere on the
// screen is handed to it by the sale.
struct ScannedImeiEntry {
    SaleFormState* sale;
    DateTime begun;  // the sale: with each the entry starts over
    QString label = "IMEI du téléphone vendu";
    class State;
    static OpenedPart open();
};
