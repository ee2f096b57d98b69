#include "app/kit/round_button.h"

#include "app/kit/page_layout.h"
#include "app/kit/theme.h"
#include "engine/views/layer.h"

static Task<void> runOneOf(Context page, FloatingActions all) {
    if (all.actions.size() > 1)
        co_await openActionSheet(page, all.title, all.actions);
    else
        all.actions.front().onTap();
}

View RoundButton::build(Context& context) const {
    const Theme& theme = themeOf(context);
    constexpr double size = 56;
    return Box{.width = size,
               .height = size,
               .fill = theme.accent,
               .border = {theme.background, 4},
               .radius = size / 2,
               .shadow = {faded(Qt::black, 0.2), 12, 4},
               .child = Tap{.onTap = onTap,
                            .spokenLabel = label,
                            .tooltip = label,
                            .tints = strongTints(theme.onAccent),
                            .radius = size / 2,
                            .child = Placed{.child = Icon{icon, 26, theme.onAccent}}}};
}

View FloatingActions::build(Context& context) const {
    CoveredBelow covered = context.find<CoveredBelow>();
    if (isWideLayout(context) || actions.empty()) return Provide<CoveredBelow>{covered, Layers{{child}}};
    const RoundButton add{.icon = "plus",
                          .label = actions.size() == 1 ? actions.front().label : "Ajouter",
                          .onTap = [context, all = *this] { start(runOneOf(context, all)); }};
    const Pinned corner{.right = gap16, .bottom = covered.height + gap24, .child = Layer{.child = add}};
    covered.height += 88;
    return Provide<CoveredBelow>{covered, Layers{{child, corner}}};
}
