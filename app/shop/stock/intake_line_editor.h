#pragma once

#include "app/shop/stock/intake_line.h"

// A line of an intake form: all its fields, or its facts in two lines.

struct StockIntakeLineEditor {
    std::shared_ptr<StockIntakeLine> line;
    int revision;  // of the line, as it is shown
    bool operator==(const StockIntakeLineEditor&) const = default;
    View build(Context& context) const;
};

struct IntakeLineHeader {
    int number;
    std::function<void()> onRemove;
    View build(Context& context) const;
};

struct IntakeLineSummary {
    std::shared_ptr<StockIntakeLine> line;
    std::function<void()> onReopen, onRemove;
    View build(Context& context) const;
};
