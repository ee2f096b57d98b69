#pragma once

#include "app/records/sales.h"
#include "app/records/statistics.h"
#include "engine/views/view.h"

// "Relevé": the sales of a period on paper.
struct StatementButton {
    StatsDateRange days;
    QString periodName;
    bool operator==(const StatementButton&) const = default;
    class State;
    static OpenedPart open();
};

// ---

struct Statement {
    QString owner;
    StatsDateRange days;
    std::vector<StatementSale> sales;
};
QByteArray buildStatement(const Statement& statement);  // on any thread
