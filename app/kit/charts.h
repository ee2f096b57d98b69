#pragma once

#include <QDate>

#include "app/kit/text_format.h"
#include "engine/views/view.h"

// Amounts day by day. The pointer and the arrow keys lead from day to day: the amounts of that day are shown, and
// screen readers say them.

struct ChartLine {
    QString name;
    QColor color;
    std::vector<qint64> amounts;  // francs, one a day
    bool operator==(const ChartLine&) const = default;
};

enum class ChartLook {
    Curves,  // with their amounts at the side
    Bars,    // of the first line only; pale on days when another one is below zero
};

struct DayChart {
    QString name;  // for screen readers
    ChartLook look = ChartLook::Curves;
    std::vector<QDate> days;  // at least one
    std::vector<ChartLine> lines;
    QString (*amountText)(std::optional<double> amount) = formatMoney;  // of bars: they may count anything
    bool operator==(const DayChart&) const = default;
    class State;
    static OpenedPart open();
};

// Names the colours of a chart.
struct ChartLegend {
    std::vector<ChartLine> lines;
    View build(Context& context) const;
};

// ---

// Round amounts at equal steps, between which all of them lie.
struct AmountScale {
    double least = 0, most = 0, step = 1;
    bool operator==(const AmountScale&) const = default;
};
AmountScale roundScale(qint64 least, qint64 most);
