#include "app/network/parts/network_marks.h"

#include "app/kit/buttons.h"
#include "app/kit/screen_state.h"
#include "app/kit/text_format.h"
#include "app/kit/theme.h"
#include "app/kit/toast.h"
#include "app/network/services/listing_facts.h"
#include "app/network/services/marks.h"
#include "engine/views/icon.h"
#include "engine/views/layout.h"

namespace {

Task<void> turnAt(Context from, Mark mark, QString otherwise) {
    try {
        co_await turn(from, mark);
    } catch (...) {
        showToast(from, {.title = failureMessage(std::current_exception(), otherwise), .isFailure = true});
    }
}

// Small, and easy to hit all the same.
View roundMark(const QString& icon, const QColor& ink, const QString& count, const Theme& theme) {
    const View number =
        count.isEmpty() ? View{} : Text{count, {.size = theme.text.extraSmall, .weight = 600, .color = ink}};
    return Box{.padding = 6,
               .child = Box{.height = 28,
                            .minWidth = 28,
                            .padding = {count.isEmpty() ? 6.0 : 8.0, 0},
                            .fill = theme.card,
                            .border = {theme.hairline},
                            .radius = 14,
                            .child = Row{.gap = gap4, .children = {Icon{icon, 16, ink}, number}}}};
}

}  // namespace

View LikeButton::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const Mark told = likeOf(listing), now = context.watch(markProvider, told);
    const QColor rose = readableOn(theme.card, theme.accents.rose);
    const QString count = formatCount(double(now.count));
    const QString spoken = QString{now.isSet ? "Ne plus aimer. %1 j’aime" : "Aimer. %1 j’aime"}.arg(now.count);
    const auto tap = [context, told] { start(turnAt(context, told, "Impossible d’aimer pour le moment. Réessayez.")); };
    const Eased<QColor> look{now.isSet ? rose : theme.mutedText, [=, isOnPhoto = isOnPhoto](const QColor& ink) -> View {
                                 return roundMark("heart", ink, isOnPhoto && now.count < 1 ? QString{} : count, theme);
                             }};
    return Tap{.onTap = tap, .spokenLabel = spoken, .hidesChildText = true, .radius = 20, .child = look};
}

View FavouriteButton::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const Mark told = favouriteOf(listing);
    const bool isKept = context.watch(markProvider, told).isSet;
    const char* name = isKept ? "Retirer des favoris" : "Mettre de côté";
    return Tap{.onTap = [context, told] { start(turnAt(context, told, "Impossible de mettre de côté. Réessayez.")); },
               .spokenLabel = name,
               .tooltip = name,
               .radius = 20,
               .child = roundMark("bookmark", isKept ? theme.accent : theme.mutedText, {}, theme)};
}

View FollowButton::build(Context& context) const {
    if (context.watch(readerProvider).ownsShop(shop.boutique.id)) return {};
    const Mark told = followOf(shop), now = context.watch(markProvider, told);
    const auto tap = [context, told, isChanging = now.isChanging] {
        if (!isChanging) start(turnAt(context, told, "Impossible de suivre cette boutique. Réessayez."));
    };
    return AppButton{.label = now.isSet ? "Abonné" : "Suivre",
                     .look = now.isSet ? ButtonLook::Secondary : ButtonLook::Primary,
                     .icon = now.isSet ? "user-check" : "user-plus",
                     .isWide = true,
                     .tooltip = now.isSet ? "Ne plus suivre cette boutique" : "Suivre cette boutique",
                     .onTap = tap};
}
