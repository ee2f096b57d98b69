#pragma once

#include "engine/views/view.h"

// Money that moved, line by line.

QString movedMoney(qint64 amount, bool isHidden);  // +5 000 F, −5 000 F, or ••••

// One move, within the frame of a list. The amounts of all rows stand in one column.
struct MoneyRow {
    enum class Way { In, Out, Between };
    Way way = Way::In;
    QString title;
    QStringList facts = {};  // below it; empty ones are left out
    QString amount;
    bool isAside = false;  // it doesn't count here
    std::function<void()> onCancel = {};
    View build(Context& context) const;
};

// The moves, each under its day, in the order they come.
struct MoneyByDay {
    struct Line {
        std::optional<DateTime> date;
        MoneyRow row;  // its time is told there, too
    };
    std::vector<Line> lines;
    View build(Context& context) const;
};

// "Historique": all that the budget follows.
struct MoneyFeed {
    View build(Context& context) const;
};
