#pragma once

#include <vector>

#include "engine/views/view.h"

class Part;
class QWidget;

// Controls that are one stop for Tab, as a menu or a bar of tools is: the arrows lead from one to the next. Tab comes
// to what is selected, or else to the first.
struct TabGroup {
    View child;
    bool isChoice = false;  // of one of them: the arrows choose it
    static OpenedPart open();
};

// Rows of any kind: Up and Down lead to the same control in the next one, as in a LazyColumn.
struct ArrowRows {
    View child;
    static OpenedPart open();
};

// The widgets that Tab leads to within a part, in reading order, and the one that `has` the focus, even if it is
// switched off.
std::vector<QWidget*> tabStopsWithin(const Part& part, const QWidget* has = nullptr);

// The one of these that an arrow key leads to from another: what is nearest on that side, in the same column or row.
QWidget* nextByArrow(const std::vector<QWidget*>& stops, const QWidget& from, int arrow);
