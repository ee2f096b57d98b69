/*
 * Draws two one-line notices from state that is kept elsewhere. The banner shows what its fields
 * say, either a new version with a link to restart or that the installation is running. The
 * offline notice watches the offline state itself and gives back no view while there is a
 * connection.
 */
#include "app/frame/notice_bars.h"

#include "app/core/offline_cache.h"
#include "app/kit/text_format.h"
#include "app/kit/theme.h"
#include "engine/views/box.h"
#include "engine/views/icon.h"
#include "engine/views/layout.h"
#include "engine/views/spoken.h"
#include "engine/views/tap.h"

View UpdateReadyBanner::build(Context& context) const {
    const Theme& theme = themeOf(context);
    TextStyle style{.size = theme.text.extraSmall, .weight = 500, .color = theme.accent, .maxLines = 1};
    // While it installs, the version gives way to the warning that the program will reopen by
    // itself.
    const QString text =
        isInstalling ? "Mise à jour en cours, Tolvi va se rouvrir…" : "Tolvi " + version + " est prête";
    const View news = News{Text{text, style}};
    // Changed after the news line is built, so the heavier weight is for the link.
    style.weight = 700;
    // During the installation there is no link, so a restart can't be asked for twice.
    const View restart = isInstalling ? View{}
                                      : Tap{.onTap = onRestart,
                                            .spokenLabel = "Redémarrer pour mettre à jour",
                                            .role = Role::Link,
                                            .radius = theme.controlRadius,
                                            .child = Box{.padding = {gap8, 6}, .child = Text{"Redémarrer", style}}};
    return Box{.height = 28,
               .padding = {16, 0, gap8, 0},
               .fill = faded(theme.accent, 0.1),
               .child = Row{.gap = gap8, .children = {Icon{"refresh-cw", 14, theme.accent}, Expanded{news}, restart}}};
}

View OfflineNotice::build(Context& context) const {
    // Watched before the early return, so that the notice is built again when the connection goes.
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
                                         Shrinking{News{Text{offlineBannerText(state), style}}}}}};
}
