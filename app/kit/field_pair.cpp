#include "app/kit/field_pair.h"

#include "app/kit/theme.h"
#include "engine/views/layout.h"

View FieldPair::build(Context& context) const {
    if (!isWideLayout(context)) return Column{.gap = gap24, .across = Across::Stretch, .children = {first, second}};
    return Row{.gap = gap16, .across = Across::Start, .children = {Expanded{first}, Expanded{second}}};
}
