#pragma once

#include "app/shop/stock/intake_line.h"

// How the lines of an intake form look: all that can be typed of one, or what is known of it in two lines.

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
