/*
 * Sets two fields side by side, level at the top, in a wide window and stacks them otherwise.
 */
#include "app/kit/field_pair.h"

#include "app/kit/theme.h"

View FieldPair::build(Context& context) const {
    if (!isWideLayout(context)) return Column{.gap = gap24, .children = {first, second}};
    return Row{.gap = gap16, .across = Across::Start, .children = {Expanded{first}, Expanded{second}}};
}
