#pragma once

#include "app/records/sales.h"
#include "engine/views/view.h"

// Recorded sales, as several screens show them.

QString buyerOf(const VenteModel& sale);  // "Client de passage" when nobody is known

struct SaleStatusBadge {
    VenteModel sale;
    View build(Context& context) const;
};

struct SaleRow {
    VenteModel sale;
    bool showsMargin = false;
    bool isInClientFile = false;  // named by its number, not by its client
    std::function<void()> onTap = {};
    View build(Context& context) const;
};
