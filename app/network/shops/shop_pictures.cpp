/*
 * Draws the head of a shop's page: a cover photo with the round logo across its lower edge, and
 * room for a view beside the logo and one on the cover. coverOf() and logoOf() each prefer a photo
 * just picked to the saved one. arranged() puts the parts in place for the real head and for its
 * skeleton alike, so nothing moves when the shop arrives.
 */
#include "app/network/shops/shop_pictures.h"

#include <QLinearGradient>

#include "app/core/media_url.h"
#include "app/kit/avatars.h"
#include "app/kit/loading_effects.h"
#include "app/kit/photo_picker.h"
#include "app/kit/photo_viewer.h"
#include "app/kit/theme.h"
#include "engine/views/layer.h"
#include "engine/views/layout.h"
#include "engine/views/picture.h"

namespace {

// The logo with its border is 84 + 2 * 3 = 90 high, of which 34 lie on the cover.
constexpr double logoSize = 84, logoBorder = 3, aboveEdge = 34;

View coverOf(const ShopPictures& pictures, double height, const Theme& theme) {
    if (const auto& picked = pictures.picked.cover) return PickedPhoto{picked->bytes, 0, height, theme.cardRadius};
    // In ObjectMode the coordinates are fractions of the filled shape, so 0, 0 to 1, 1 runs from
    // corner to corner at whatever size.
    QLinearGradient tint{0, 0, 1, 1};
    tint.setCoordinateMode(QGradient::ObjectMode);
    tint.setColorAt(0, mixed(theme.accent, theme.background, 0.1));
    tint.setColorAt(1, mixed(theme.accents.sky, theme.background, 0.25));
    const View none = Box{.fill = tint, .radius = theme.cardRadius};
    return Picture{.address = resolveMediaUrl(pictures.shop.couverture).value_or(QString{}),
                   .radius = theme.cardRadius,
                   .placeholder = none,
                   .failure = none};
}

// The shop's logo. One that is saved already can be opened and looked at.
View logoOf(const Context& context, const ShopPictures& pictures, const Theme& theme) {
    // A picked photo exists only as bytes here, so it is returned without the tap that opens the
    // viewer by address.
    if (const auto& picked = pictures.picked.logo) return PickedPhoto{picked->bytes, logoSize, logoSize, logoSize / 2};
    const QColor fill = mixed(theme.accent, theme.background, 0.1);
    const View logo = InitialsAvatar{.name = pictures.shop.nom,
                                     .photo = pictures.shop.logo.value_or(QString{}),
                                     .size = logoSize,
                                     .fill = fill,
                                     .ink = readableOn(fill, theme.accent)};
    const auto address = resolveMediaUrl(pictures.shop.logo);
    // Without an address there is nothing to open, and the initials stay a plain picture. The
    // lambda below relies on this check when it reads the address.
    if (!address) return logo;
    return Tap{.onTap = [context, address] { start(showGalleryViewer(context, {*address})); },
               .spokenLabel = "Voir la photo de la boutique",
               .hidesChildText = true,
               .radius = logoSize / 2,
               .child = logo};
}

double coverHeight(const Theme& theme) { return theme.isTouch ? 118 : 160; }

// The logo lies over the cover's lower edge.
View arranged(const View& cover, const View& picture, const View& besideLogo, const View& onCover, const Theme& theme) {
    // What hangs below the cover: 90 - 34 = 56.
    constexpr double below = logoSize + 2 * logoBorder - aboveEdge;
    const View logo =
        Box{.padding = logoBorder, .fill = theme.background, .radius = logoSize / 2 + logoBorder, .child = picture};
    const View beside = Box{.height = below, .child = Placed{.x = 0, .child = besideLogo}};
    const View edge = Row{.gap = gap12, .across = Across::End, .children = {logo, Expanded{beside}}};
    const auto above = [](Pinned place, View child) -> View {
        place.child = Layer{.child = std::move(child)};
        return place;
    };
    const View top = Box{.height = coverHeight(theme), .child = cover};
    // The empty box adds those 56 to the height, as the logo's row is pinned and aligned to the
    // bottom. On a touch screen that makes 118 + 56 = 174, and the logo's top lies at 174 - 90 =
    // 84, which is 34 above the cover's edge.
    return Layers{{Column{.across = Across::Stretch, .children = {top, Box{.height = below}}},
                   above({.left = gap16, .right = 0, .bottom = 0}, edge),
                   onCover ? above({.top = gap8, .right = gap8}, onCover) : View{}}};
}

}  // namespace

View ShopPictures::build(Context& context) const {
    const Theme& theme = themeOf(context);
    return arranged(coverOf(*this, coverHeight(theme), theme), logoOf(context, *this, theme), besideLogo, onCover,
                    theme);
}

View ShopPicturesSkeleton::build(Context& context) const {
    const Theme& theme = themeOf(context);
    return arranged(PulsingPlaceholder{0, 0, theme.cardRadius}, PulsingPlaceholder{logoSize, logoSize, logoSize / 2},
                    {}, {}, theme);
}
