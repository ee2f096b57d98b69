/*
 * Draws a round button of 56 with an icon, in the accent colour. The label isn't drawn on it, but
 * serves as the spoken name and the tooltip.
 */
#include "app/frame/round_button.h"

#include "app/kit/theme.h"
#include "engine/views/icon.h"
#include "engine/views/layout.h"
#include "engine/views/tap.h"

View RoundButton::build(Context& context) const {
    const Theme& theme = themeOf(context);
    // Half of this is the radius of both the box and the tap area, so the tint of a press keeps
    // within the circle.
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
