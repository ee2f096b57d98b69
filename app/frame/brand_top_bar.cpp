/*
 * Builds the top bar of narrow windows, with the brand button on the left and the assistant,
 * notifications and account on the right. The brand button opens the side menu and can show the
 * full logo or the bare mark.
 */
#include "app/frame/brand_top_bar.h"

#include "app/frame/account_menus.h"
#include "app/frame/assistant_button.h"
#include "app/frame/menu_drawer.h"
#include "app/frame/notifications_button.h"
#include "app/kit/brand_marks.h"
#include "app/kit/theme.h"
#include "engine/views/layout.h"
#include "engine/views/tap.h"

View BrandMarkButton::build(Context& context) const {
    const Theme& theme = themeOf(context);
    // The spoken label replaces the text inside the logo, which would otherwise be read out as
    // well.
    return Tap{.onTap = [context] { openSideMenu(context); },
               .spokenLabel = "Tolvi — ouvrir la gestion",
               .hidesChildText = true,
               .radius = theme.controlRadius,
               .child = Box{.padding = gap4, .child = hasName ? View{BrandLogo{size}} : View{BrandMark{size}}}};
}

View NetworkAppBar::build(Context&) const {
    return Box{
        .height = 56,
        .padding = {gap12, 0},
        .child =
            Row{.along = Along::Spread,
                .children = {BrandMarkButton{},
                             Row{.gap = gap4, .children = {AssistantButton{}, NotificationsButton{}, AccountMenu{}}}}}};
}
