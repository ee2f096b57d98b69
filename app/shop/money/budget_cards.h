#pragma once

#include "engine/views/view.h"

struct CashBoxModel;

// The shop's money at a glance. Each card loads for itself what it shows.

struct BudgetTotalCard {  // all there is, and the three gestures that move it
    View build(Context& context) const;
};

struct BudgetSuggestionCard {  // as long as no budget was declared
    View build(Context& context) const;
};

struct CashBoxesCard {
    View build(Context& context) const;
};

struct ExpensesCard {
    View build(Context& context) const;
};

struct ShopFiguresCard {  // of the period chosen in the statistics
    View build(Context& context) const;
};

QString kindOf(const CashBoxModel& box);  // "Votre caisse"
