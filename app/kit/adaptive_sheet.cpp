/*
 * Wraps content for an overlay and fits it to the theme: a panel at the bottom edge for touch, a
 * centred dialog otherwise. adaptiveSheet() puts the input guard innermost, then the barriers to
 * the page below, and SheetPanel around them all. The panel's looks come from its build(), its
 * place and transition from adapt().
 */
#include "app/kit/adaptive_sheet.h"

#include "app/kit/page_layout.h"
#include "app/kit/theme.h"
#include "engine/views/close_guard.h"
#include "engine/views/scroll.h"

namespace {

// Takes its looks as it is built, for theme and width may change while it is open.
struct SheetPanel {
    double dialogWidth;
    View content;

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        Box panel{.fill = theme.background,
                  .border = {theme.border},
                  .child = Provide<PageFrame>{{.isInDialog = true}, content}};
        if (theme.isTouch) {
            // Only the upper corners are round, as the lower ones lie on the screen's edge.
            panel.radius = {20, 20, 0, 0};
            panel.shadow = {faded(Qt::black, 0.1), 18, 6};
        } else {
            panel.width = dialogWidth;
            panel.padding = {0, gap12, 0, 0};
            panel.radius = theme.dialogRadius;
            panel.shadow = {faded(theme.isDark ? Qt::black : theme.foreground, 0.1), 24, 8};
        }
        return panel;
    }
};

void adapt(const Context& host, Overlay& sheet) {
    const Theme& theme = themeOf(host);
    sheet.position = theme.isTouch ? Stand::Bottom : Stand::Center;
    sheet.heightShare = theme.isTouch ? 0.92 : 0.95;
    sheet.barrier = theme.barrier;
    sheet.transition = theme.isTouch ? Transition::sheet : Transition::dialog;
}

}  // namespace

Overlay adaptiveSheet(View content, const SheetOptions& options) {
    if (options.guardsInput) content = UnsavedInputGuard{std::move(content)};
    // A sheet's fields belong to no form below, and nothing floats over them.
    content = outsideForms(Provide<CoveredBelow>{{}, std::move(content)});
    return {.content = SheetPanel{options.dialogWidth, std::move(content)}, .adapt = adapt};
}

void leaveSheet(const Context& within) {
    // If closing has to wait, the callback runs leaveSheet() again, so the check is made anew
    // before anything closes. It holds its own copy of the context.
    if (mayClose(within, CloseBy::Back, [within] { leaveSheet(within); })) closeOverlay(within);
}
