#pragma once

#include "app/records/statistics.h"
#include "engine/views/view.h"

struct CashBoxModel;

// The shop's money at a glance. Each card loads for itself what it shows.

struct BudgetTotalCard {  // all there is, and the three gestures that move it
    bool operator==(const BudgetTotalCard&) const = default;
    View build(Context& context) const;
};

struct BudgetSuggestionCard {  // as long as no budget was declared
    bool operator==(const BudgetSuggestionCard&) const = default;
    View build(Context& context) const;
};

struct CashBoxesCard {
    bool operator==(const CashBoxesCard&) const = default;
    View build(Context& context) const;
};

struct ExpensesCard {
    bool operator==(const ExpensesCard&) const = default;
    View build(Context& context) const;
};

struct ShopFiguresCard {  // of the period chosen in the statistics
    bool operator==(const ShopFiguresCard&) const = default;
    View build(Context& context) const;
};

QString kindOf(const CashBoxModel& box);  // "Votre caisse"
