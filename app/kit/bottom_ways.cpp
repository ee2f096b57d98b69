/*
 * Sets the actions as a row of buttons under a hairline, or shows nothing without any.
 */
#include "app/kit/bottom_ways.h"

#include "app/kit/theme.h"

View BottomWays::build(Context& context) const {
    if (ways.empty()) return {};
    return Box{.padding = {gap16, gap12},
               .border = {themeOf(context).hairline, 1, Qt::TopEdge},
               .child = buttonRow(buttonsFor(ways))};
}
