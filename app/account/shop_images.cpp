/*
 * Lets somebody choose a logo and a cover photo for a shop that isn't open yet, and sends them
 * once it is. ShopImagesCard keeps no images itself: each choice goes out through onChanged, and
 * the tiles draw what comes back in view().images. contextAroundPages has to be called while the
 * page is still there. giveShopImages then runs with that context, uploads the images and shows a
 * toast when they didn't arrive.
 */
#include <QDebug>

#include "app/account/entry_parts.h"
#include "app/core/my_shops.h"
#include "app/kit/adaptive_sheet.h"
#include "app/kit/landmark.h"
#include "app/kit/photo_picker.h"
#include "app/kit/screen.h"
#include "app/kit/text_fields.h"
#include "engine/views/stage.h"

namespace {

constexpr double tileHeight = 88;

// Shows the photo, or a frame for one.
struct PhotoTile {
    QString label;
    std::optional<FormPart> photo;
    bool isRound = false;
    std::function<void()> onTap;

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        // Half the height, 44 of 88, makes a circle together with the equal width set below.
        const Corners radius = isRound ? tileHeight / 2 : theme.cardRadius;
        const View empty =
            Column{.gap = gap4,
                   .across = Across::Center,
                   .children = {Icon{"image-plus", 20, theme.accent},
                                Text{label, {.size = theme.text.extraSmall, .color = theme.accent, .maxLines = 1}}}};
        const View content = photo ? View{PickedPhoto{photo->bytes, 0, tileHeight, radius}} : Aligned{.child = empty};
        // The label "Logo" is spoken as "Ajouter : Logo" at first and as "Changer : Logo" once
        // there is a photo. The tooltip appears just with a photo, because the empty frame shows
        // its label anyway.
        const QString name = (photo ? "Changer : " : "Ajouter : ") + label;
        return Tap{.onTap = onTap,
                   .spokenLabel = name,
                   .hidesChildText = true,
                   .tooltip = photo ? name : QString{},
                   .radius = radius,
                   .child = Box{.width = isRound ? std::optional{tileHeight} : std::nullopt,
                                .height = tileHeight,
                                .fill = faded(theme.accent, 0.08),
                                .radius = radius,
                                .child = content}};
    }
};

}  // namespace

// Image points to a field of ShopImages, so that the same choose and tile serve both the logo and
// the cover.
class ShopImagesCard::State final : public ViewState<ShopImagesCard> {
    using Image = std::optional<FormPart> ShopImages::*;

    Task<void> choose(Image which, int greatestWidth) {
        // Held until the coroutine ends, by whichever way, so that no second choice can start and
        // the card can't be folded meanwhile.
        const auto busy = markMeanwhile(isChoosing_);
        const auto photo = co_await choosePhoto(context(), greatestWidth);
        // Nothing was chosen, or the card has gone during the wait and has nobody left to report
        // to.
        if (!photo || !isShown()) co_return;
        // Copied after the wait, so that the other image is the present one; just the field that
        // was chosen is replaced.
        ShopImages images = view().images;
        images.*which = photo;
        reportChange(std::move(images));
    }

    void reportChange(ShopImages images) {
        noteEntry(context());
        view().onChanged(std::move(images));
    }

    void unfold() {
        isUnfolded_ = true;
        rebuild();
        // The tiles come into being with the rebuild, and Landmark ties tiles_ to them. Scrolling
        // there and moving the start of the tab order therefore wait for the frame to be done.
        afterFrame([this] {
            reveal(*context().part());
            context().part()->stage().beginTabsIn(*tiles_);
        });
    }

    void fold() {
        isUnfolded_ = false;
        rebuild();
        // Folding gives up the chosen images. If they stayed, build would go on showing the open
        // card, since it folds just when there are none.
        reportChange({});
    }

    View tile(const QString& label, Image which, int greatestWidth) {
        // The logo is the round one, told apart by its member pointer. While a photo is being
        // chosen, actionIf leaves the tile without an action.
        return PhotoTile{label, view().images.*which, which == &ShopImages::logo,
                         actionIf(!isChoosing_, [=, this] { start(choose(which, greatestWidth)); })};
    }

    View build(Context& context) override {
        // Images that are there already open the card even when isUnfolded_ is false, as in a new
        // State.
        if (!isUnfolded_ && view().images.isEmpty())
            return AppButton{.label = "Logo et photo (facultatif)",
                             .look = ButtonLook::Outline,
                             .icon = "image",
                             .isWide = true,
                             .onTap = actionIf(!isChoosing_, [this] { unfold(); })};
        const Theme& theme = themeOf(context);
        const View later = AppButton{.label = "Plus tard",
                                     .look = ButtonLook::Ghost,
                                     .size = ButtonSize::Small,
                                     .onTap = actionIf(!isChoosing_, [this] { fold(); })};
        const View heading =
            Row{.gap = gap8,
                .children = {Expanded{Text{"Logo et photo de la boutique", {.weight = 600, .maxLines = 1}}}, later}};
        const View tiles = Row{.gap = gap12,
                               .children = {tile("Logo", &ShopImages::logo, 800),
                                            Expanded{tile("Photo de fond", &ShopImages::cover, 1600)}}};
        const View note = Text{"Modifiables à tout moment depuis votre boutique.",
                               {.size = theme.text.extraSmall, .color = theme.mutedText}};
        return BorderedCard{.child = Column{.gap = gap12, .children = {heading, Landmark{tiles_, tiles}, note}}};
    }

    bool isUnfolded_ = false, isChoosing_ = false;
    const std::shared_ptr<Context> tiles_ = std::make_shared<Context>();
};
OpenedPart ShopImagesCard::open() { return openState<ShopImagesCard>(); }

// Gives false when the images did not arrive.
static Task<bool> uploadShopImages(Providers providers, ShopImages images) {
    // Nothing to send counts as success, so no request is made and no toast appears.
    if (images.isEmpty()) co_return true;
    try {
        const auto shop = co_await providers.load(myShopProvider);
        if (!shop) co_return false;
        // The shop is passed twice as it is, because nothing but the images changes here.
        co_await saveShop(providers, *shop, *shop, images);
    } catch (...) {
        qDebug().noquote() << "Images de la boutique non envoyees : " + failureText(std::current_exception());
        co_return false;
    }
    // Outside the try, since the images have arrived by now: a failure from here on must not be
    // told as a failed upload.
    co_await refreshSession(providers);
    co_return true;
}

// Climbs from the page for as long as the parent has an equal theme, and gives the outermost part
// reached. If the page and two parents share a theme and the third parent has another, the second
// parent is the result. A toast shown there looks like the page and can outlast it.
Context contextAroundPages(const Context& page) {
    const Theme& theme = themeOf(page);
    Part* part = page.part();
    while (part->parent() && themeOf(part->parent()->context()) == theme) part = part->parent();
    return part->context();
}

// Meant for after the registration, which is why the toast first says that the account exists and
// then where the images can be added.
Task<void> giveShopImages(Context around, ShopImages images) {
    if (!co_await uploadShopImages(around, images))
        showToast(around, {.title = "Compte créé.",
                           .description = "Le logo ou la photo n’a pas pu être envoyé : ajoutez-le depuis « Modifier » "
                                          "dans votre boutique.",
                           .isFailure = true,
                           .time = 15s});
}
