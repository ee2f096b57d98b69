/*
 * Draws what stands under a list: page buttons for a numbered one, or the state of loading for one
 * that grows. Neither view keeps state or loads anything; they show the values given and pass taps
 * on to the callbacks. The owner of the list changes the values and has them built again.
 */
#include "app/kit/paging_footer.h"

#include "app/kit/buttons.h"
#include "app/kit/theme.h"
#include "engine/views/spoken.h"

View PagerBar::build(Context& context) const {
    const Theme& theme = themeOf(context);
    // An empty onTap gives a disabled button. Page and pageCount aren't compared here, so the
    // caller leaves out onPrevious on the first page and onNext on the last.
    const auto button = [](const QString& label, const QString& icon, const QString& trailingIcon,
                           const std::function<void()>& onTap) {
        return AppButton{.label = label,
                         .look = ButtonLook::Outline,
                         .size = ButtonSize::Small,
                         .icon = icon,
                         .trailingIcon = trailingIcon,
                         .onTap = onTap};
    };
    // Stands above the page buttons instead of replacing them, so one can still move to another
    // page after a failure.
    const View failure =
        error.isEmpty()
            ? View{}
            : Row{.gap = gap8,
                  .children = {
                      Expanded{LiveRegion{Text{error, {.size = theme.text.small, .color = theme.destructive}}}},
                      button("Réessayer", {}, {}, onRetry)}};
    const TextStyle style{.size = theme.text.small,
                          .color = theme.mutedText,
                          .maxLines = 1,
                          .align = TextAlign::Center,
                          .equalFigures = true};
    // A single page needs no buttons, but its failure is still shown.
    const View pages = pageCount < 2
                           ? View{}
                           : Row{.gap = gap8,
                                 .children = {button("Précédent", "chevron-left", {}, onPrevious),
                                              Expanded{Text{QString{"Page %1 sur %2"}.arg(page).arg(pageCount), style}},
                                              button("Suivant", {}, "chevron-right", onNext)}};
    return Column{.gap = gap8, .children = {failure, pages}};
}

View LoadMoreFooter::build(Context& context) const {
    const Theme& theme = themeOf(context);
    // The order matters: loading comes before the error, so a retry shows the spinner even while
    // the old error is still set. The end text appears only when there is neither.
    if (isLoading) return Row{.along = Along::Center, .children = {Spinner{20, theme.mutedText}}};
    const TextStyle style{.size = theme.text.small, .color = theme.mutedText, .align = TextAlign::Center};
    if (error.isEmpty()) return Row{.along = Along::Center, .children = {Text{endText, style}}};
    return Column{.gap = gap8,
                  .along = Along::Center,
                  .across = Across::Center,
                  .children = {Text{error, style}, AppButton{.label = "Charger la suite",
                                                             .look = ButtonLook::Outline,
                                                             .size = ButtonSize::Small,
                                                             .onTap = onRetry}}};
}
