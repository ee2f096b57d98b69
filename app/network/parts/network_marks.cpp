/*
 * Draws the buttons for liking, keeping and following. Each derives a `Mark` from its record and
 * watches `markProvider` with it, so the look follows the present state and not the record, which
 * may be older. A tap starts `toggleOrTell` with that same derived mark, and a failure ends as a
 * toast. The like and favourite buttons share the look of `RoundMark`, while following uses an
 * ordinary `AppButton`.
 */
#include "app/kit/screen.h"
#include "app/network/parts/listing_parts.h"
#include "app/network/services/listing_facts.h"
#include "app/network/services/marks.h"

namespace {

// Nothing awaits the task that a tap starts, so every exception has to end here. The parameters
// are taken by value because they must last until the request is over, long after the tap handler
// has returned.
Task<void> toggleOrTell(Context from, Mark mark, QString otherwise) {
    try {
        co_await toggleMark(from, mark);
    } catch (...) {
        showToast(from, {.title = failureMessage(std::current_exception(), otherwise), .isFailure = true});
    }
}

// A small mark that takes clicks around it, too. A mark that is set stands on a light shade of its colour.
struct RoundMark {
    QString icon, count = {};
    bool isSet = false;
    QColor colour;

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        const QColor fill = mixed(colour, theme.card, isSet ? 0.14 : 0);
        // The function may be called while the colour eases, after `build` has returned. So it
        // holds copies of the mark, the fill and the theme instead of references to them.
        return Eased<QColor>{isSet ? readableOn(fill, colour) : theme.mutedText,
                             [=, mark = *this](const QColor& ink) { return mark.drawn(ink, fill, theme.hairline); }};
    }

private:
    View drawn(const QColor& ink, const QColor& fill, const QColor& edge) const {
        const View number = count.isEmpty() ? View{} : Text{count, {.size = 12, .weight = 600, .color = ink}};
        // The outer padding only enlarges the area for clicks: 28 high with 6 on either side makes
        // 40, and the radius of 20 on the surrounding `Tap` is half of that. The inner radius of
        // 14 is likewise half of 28.
        return Box{.padding = 6,
                   .child = Box{.height = 28,
                                .minWidth = 28,
                                .padding = {count.isEmpty() ? 6.0 : 8.0, 0},
                                .fill = fill,
                                .border = {isSet ? faded(ink, 0.5) : edge},
                                .radius = 14,
                                .child = Row{.gap = gap4, .children = {Icon{icon, 16, ink}, number}}}};
    }
};

}  // namespace

View LikeButton::build(Context& context) const {
    const Mark told = likeOf(listing), now = context.watch(markProvider, told);
    // The count is spoken even where it is not drawn: on a photo with no likes the number is left
    // out, but the label still says 0.
    const QString spoken = QString{now.isSet ? "Ne plus aimer. %1 j’aime" : "Aimer. %1 j’aime"}.arg(now.count);
    const auto tap = [context, told] {
        start(toggleOrTell(context, told, "Impossible d’aimer pour le moment. Réessayez."));
    };
    const RoundMark look{.icon = "heart",
                         .count = isOnPhoto && now.count < 1 ? QString{} : formatCount(double(now.count)),
                         .isSet = now.isSet,
                         .colour = themeOf(context).accents.rose};
    return Tap{.onTap = tap, .spokenLabel = spoken, .hidesChildText = true, .radius = 20, .child = look};
}

View FavouriteButton::build(Context& context) const {
    const Mark told = favouriteOf(listing);
    const bool isKept = context.watch(markProvider, told).isSet;
    const char* name = isKept ? "Retirer des favoris" : "Mettre de côté";
    return Tap{
        .onTap = [context, told] { start(toggleOrTell(context, told, "Impossible de mettre de côté. Réessayez.")); },
        .spokenLabel = name,
        .tooltip = name,
        .radius = 20,
        .child = RoundMark{.icon = "bookmark", .isSet = isKept, .colour = themeOf(context).accent}};
}

View FollowButton::build(Context& context) const {
    // This comes before the mark is derived and watched, so one's own shop never asks for a follow
    // mark.
    if (context.watch(readerProvider).ownsShop(shop.boutique.id)) return {};
    const Mark told = followOf(shop), now = context.watch(markProvider, told);
    // `isChanging` is the state when the button was built. While a change is under way a tap does
    // nothing, as a second toggle would go against the first.
    const auto tap = [context, told, isChanging = now.isChanging] {
        if (!isChanging) start(toggleOrTell(context, told, "Impossible de suivre cette boutique. Réessayez."));
    };
    if (now.isSet && isForGood)
        return AppButton{.label = "Suivie", .look = ButtonLook::Secondary, .icon = "check", .isWide = true};
    return AppButton{.label = now.isSet ? "Abonné" : "Suivre",
                     .look = now.isSet ? ButtonLook::Secondary : ButtonLook::Primary,
                     .icon = now.isSet ? "user-check" : "user-plus",
                     .isWide = true,
                     .tooltip = now.isSet ? "Ne plus suivre cette boutique" : "Suivre cette boutique",
                     .onTap = tap};
}
