/*
 * Draws the two notices about data that may not be current: one while the program is offline, one
 * while it shows data from an earlier load. Both watch their state and give back nothing when it
 * doesn't apply. Being offline goes first, so the two don't show together.
 */
#include "app/core/offline_cache.h"
#include "app/core/old_data.h"
#include "app/frame/frame_parts.h"
#include "app/kit/screen.h"
#include "engine/views/spoken.h"

View OfflineNotice::build(Context& context) const {
    const OfflineState& state = context.watch(offlineStateProvider);
    if (!state.isOffline) return nullptr;
    const Theme& theme = themeOf(context);
    const QColor fill = mixed(theme.accents.amber, theme.background, 0.15);
    const TextStyle style{.size = theme.text.extraSmall, .weight = 500, .color = theme.foreground, .maxLines = 1};
    return Box{.padding = {gap12, gap4},
               .fill = fill,
               .radius = 12,
               .child = Row{.gap = gap8,
                            .children = {Icon{"wifi-off", 14, readableOn(fill, theme.accents.amber)},
                                         Shrinking{LiveRegion{Text{offlineBannerText(state), style}}}}}};
}

View OldDataNotice::build(Context& context) const {
    const auto since = context.watch(oldDataProvider);
    // Offline, the age of the data is not told and no second try is offered: the other notice
    // speaks then.
    if (!since || context.watch(offlineStateProvider).isOffline) return nullptr;
    const Theme& theme = themeOf(context);
    const TextStyle style{.size = theme.text.extraSmall, .color = theme.mutedText, .maxLines = 1};
    return Row{
        .gap = gap8,
        .children = {
            Shrinking{LiveRegion{Text{"Données " + ageOf(*since), style}}},
            AppButton{.label = "Réessayer", .look = ButtonLook::Ghost, .size = ButtonSize::Small, .onTap = [context] {
                          // The notice doesn't hide itself. It goes when oldDataProvider has no
                          // time to give any more.
                          loadOldDataAgain(context.providers());
                      }}}};
}
