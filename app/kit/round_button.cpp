/*
 * Places a page's main action either in a floating round button or in the page's bar.
 * FloatingActions turns its list into one button and gives it to CornerButton, which measures the
 * room and decides. If the button belongs in the bar, it is provided as InBar to the page below,
 * where BarButton picks it up. Otherwise it is pinned over the page, and CoveredBelow tells the
 * content how much of its lower edge is hidden.
 */
#include "app/kit/round_button.h"

#include "app/kit/buttons.h"
#include "app/kit/page_layout.h"
#include "app/kit/theme.h"
#include "engine/views/layer.h"

namespace {

struct InBar {
    // Equality compares the pointers, not the buttons: two values made from equal buttons still
    // differ.
    std::shared_ptr<const RoundButton> button;
    bool operator==(const InBar&) const = default;
};

// Needs at least one action, since front() of an empty vector is undefined; FloatingActions sets a
// tap only when there is one.
Task<void> runOneOf(Context page, FloatingActions all) {
    if (all.actions.size() > 1)
        co_await openActionSheet(page, all.title, all.actions);
    else
        all.actions.front().onTap();
}

}  // namespace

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
                            .child = Aligned{.child = Icon{icon, 26, theme.onAccent}}}};
}

View CornerButton::build(Context&) const {
    return Measured{[page = *this](Context& context, QSizeF room) {
        constexpr double enough = 420;
        CoveredBelow covered = context.find<CoveredBelow>();
        const bool isOffered = page.button.onTap && !isWideLayout(context);
        // What is already covered doesn't count as room: a height of 460 with 60 covered leaves
        // 400, less than 420, so the button goes to the bar.
        const bool isInBar = room.height() - covered.height < enough;
        InBar inBar = context.find<InBar>();
        View corner;
        if (isOffered && isInBar) {
            inBar.button = std::make_shared<const RoundButton>(page.button);
        } else if (isOffered) {
            corner = Pinned{.right = gap16, .bottom = covered.height + gap24, .child = Layer{.child = page.button}};
            // Only the content gets the larger height; the button itself was placed with the old
            // one. SectionedList adds it to its bottom padding, so its last row can be scrolled
            // clear of the button.
            covered.height += 88;
        }
        return Provide<InBar>{inBar, Provide<CoveredBelow>{covered, Stack{{page.child, corner}}}};
    }};
}

View BarButton::build(Context& context) const {
    const auto& button = context.find<InBar>().button;
    if (!button) return {};
    return Box{.padding = {gap8, 0, gap12, 0},
               .child = IconOnlyButton{.icon = button->icon,
                                       .label = button->label,
                                       .look = ButtonLook::Primary,
                                       .isRound = true,
                                       .onTap = button->onTap}};
}

View FloatingActions::build(Context& context) const {
    RoundButton add{.icon = "plus", .label = actions.size() == 1 ? actions.front().label : "Ajouter"};
    // Without actions the tap stays empty, and CornerButton then offers no button at all.
    if (!actions.empty()) add.onTap = [context, all = *this] { start(runOneOf(context, all)); };
    return CornerButton{child, add};
}
