#include "app/frame/notice_bars.h"

#include "app/core/offline_cache.h"
#include "app/kit/text_format.h"
#include "app/kit/theme.h"
#include "engine/views/box.h"
#include "engine/views/icon.h"
#include "engine/views/layout.h"
#include "engine/views/spoken.h"

View OfflineBanner::build(Context& context) const {
    const OfflineState& state = context.watch(offlineStateProvider);
    if (!state.isOffline) return nullptr;
    const Theme& theme = themeOf(context);
    const TextStyle style{.size = theme.text.extraSmall, .weight = 500, .color = theme.mutedText, .maxLines = 1};
    return Box{.padding = {16, 6},
               .fill = theme.muted,
               .border = {theme.border, 1, Qt::TopEdge | Qt::BottomEdge},
               .child = Row{.gap = gap8,
                            .children = {Icon{"wifi-off", 14, theme.accents.amber},
                                         Expanded{News{Text{offlineBannerText(state), style}}}}}};
}
