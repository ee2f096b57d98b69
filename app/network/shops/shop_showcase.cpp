/*
 * Lays out a shop's whole page: pictures, name, owner, address, description, the caller's actions,
 * and its listings sorted onto shelves with tabs. ShopShowcase::build() puts these together from
 * the loaded page, and what is missing becomes an empty view. Shelves keeps the sorted listings
 * and the chosen tab in its state, so changing tabs sorts nothing again. Until the page is there,
 * showcaseWhileLoading() shows a skeleton of the same build, or the error with a way to retry.
 */
#include "app/network/shops/shop_showcase.h"

#include <QLinearGradient>

#include "app/core/media_url.h"
#include "app/kit/avatars.h"
#include "app/kit/chips.h"
#include "app/kit/collapsible.h"
#include "app/kit/loading_effects.h"
#include "app/kit/photo_picker.h"
#include "app/kit/photo_viewer.h"
#include "app/kit/screen.h"
#include "app/network/parts/listing_parts.h"
#include "app/network/services/listing_facts.h"
#include "app/network/services/market.h"
#include "engine/views/picture.h"

namespace {

constexpr double logoSize = 84, logoBorder = 3, aboveEdge = 34;

View coverOf(const ShopPictures& pictures, double height, const Theme& theme) {
    // A picked cover wins over the saved one, so the editor shows the choice before it is saved.
    if (const auto& picked = pictures.picked.cover) return PickedPhoto{picked->bytes, 0, height, theme.cardRadius};
    QLinearGradient tint{0, 0, 1, 1};
    // Makes the gradient's 0 to 1 span the shape itself. Read as pixels, the whole change of
    // colour would fit in the first one.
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
    if (const auto& picked = pictures.picked.logo) return PickedPhoto{picked->bytes, logoSize, logoSize, logoSize / 2};
    const QColor fill = mixed(theme.accent, theme.background, 0.1);
    const View logo = InitialsAvatar{.name = pictures.shop.nom,
                                     .photo = pictures.shop.logo.value_or(QString{}),
                                     .size = logoSize,
                                     .fill = fill,
                                     .ink = readableOn(fill, theme.accent)};
    const auto address = resolveMediaUrl(pictures.shop.logo);
    // Only a logo with a usable address gets the tap; initials have nothing to enlarge.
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
    // 84 + 2 * 3 - 34 = 56, the part of the bordered logo that hangs under the cover. The box
    // beside the logo has the same height, which keeps its content off the photo.
    constexpr double below = logoSize + 2 * logoBorder - aboveEdge;
    // The border has the page's background colour, so it reads as a gap between logo and cover.
    // Its radius is 42 + 3 = 45, half of the 90 that the box measures.
    const View logo =
        Box{.padding = logoBorder, .fill = theme.background, .radius = logoSize / 2 + logoBorder, .child = picture};
    const View beside = Box{.height = below, .child = Aligned{.x = 0, .child = besideLogo}};
    const View edge = Row{.gap = gap12, .across = Across::End, .children = {logo, Expanded{beside}}};
    const auto above = [](Pinned edges, View child) -> View {
        edges.child = Layer{.child = std::move(child)};
        return edges;
    };
    const View top = Box{.height = coverHeight(theme), .child = cover};
    // Pinned children add nothing to the height by themselves. The empty box under the cover
    // reserves the 56 that the logo needs; without it the logo would sit wholly on the cover.
    return Stack{{Column{.children = {top, Box{.height = below}}},
                  above({.left = gap16, .right = 0, .bottom = 0}, edge),
                  onCover ? above({.top = gap8, .right = gap8}, onCover) : View{}}};
}

// Goes through arranged() with the real sizes, so the head keeps its height when the pictures
// arrive.
View picturesWhileLoading(const Theme& theme) {
    return arranged(PulsingPlaceholder{0, 0, theme.cardRadius}, PulsingPlaceholder{logoSize, logoSize, logoSize / 2},
                    {}, {}, theme);
}

}  // namespace

View ShopPictures::build(Context& context) const {
    const Theme& theme = themeOf(context);
    return arranged(coverOf(*this, coverHeight(theme), theme), logoOf(context, *this, theme), besideLogo, onCover,
                    theme);
}

namespace {

View addressLine(const BoutiqueModel& shop, const Theme& theme) {
    const QString address = addressOf(shop);
    if (address.isEmpty()) return {};
    return Row{.gap = gap4,
               .children = {Icon{"map-pin", 14, theme.mutedText},
                            Shrinking{Text{address, {.color = theme.mutedText, .maxLines = 2}}}}};
}

struct Shelf {
    QString label;
    std::vector<PublicationModel> listings;
};

// The three numbers in the loop are places in this list, so its order can't change alone. An
// arrival is tested first, and a listing that is neither an arrival nor wanted is for sale. Empty
// shelves go last, once the places no longer matter: three listings for sale and one wanted leave
// "À vendre" and "Recherches".
std::vector<Shelf> shelvesOf(const std::vector<PublicationModel>& shown, const HiddenListings& hidden) {
    std::vector<Shelf> shelves{
        {"À vendre"}, {"Arrivages"}, {"Recherches"}, {"Masquées", hidden.value_or(std::vector<PublicationModel>{})}};
    for (const PublicationModel& listing : shown)
        shelves[isArrival(listing) ? 1 : isWanted(listing) ? 2 : 0].listings.push_back(listing);
    std::erase_if(shelves, [](const Shelf& shelf) { return shelf.listings.empty(); });
    return shelves;
}

struct Shelves {
    QString title;
    std::vector<PublicationModel> shown;
    HiddenListings hidden;
    class State;
};

class Shelves::State final : public ViewState<Shelves> {
    void opened() override { updated(view()); }
    // Runs for the first view and for each later one, as the listings may have changed. A new set
    // replaces the old one instead of altering it, because rows on show may still point into the
    // old.
    void updated(const Shelves&) override {
        shelves_ = std::make_shared<const std::vector<Shelf>>(shelvesOf(view().shown, view().hidden));
    }

    View build(Context&) override {
        if (shelves_->empty()) return {};
        // The choice is kept as a label, since places shift when a shelf empties. "Recherches" at
        // 2 is found at 1 once "Arrivages" is gone. If the chosen shelf itself is gone, or nothing
        // was chosen yet, the first one shows.
        const auto chosen = std::ranges::find(*shelves_, chosen_, &Shelf::label);
        const int index = chosen == shelves_->end() ? 0 : int(chosen - shelves_->begin());
        const Shelf& shelf = (*shelves_)[index];
        SegmentTabs tabs{.selected = index, .onChanged = [this](int index) {
                             chosen_ = (*shelves_)[index].label;
                             rebuild();
                         }};
        for (const Shelf& each : *shelves_) tabs.labels.push_back(each.label);
        // The test is whether hidden listings are asked for, not whether there are some. The owner
        // thus has the tabs from the start, even with a single shelf, while a visitor sees them
        // from two shelves on.
        const bool isPlain = shelves_->size() == 1 && !view().hidden;  // else hidden ones would push the others down
        // The rows get a pointer to one shelf's listings that shares ownership of the whole set,
        // so nothing is copied and the listings outlive a change of shelves_. The key makes
        // another shelf a new list rather than an update of the present one.
        return PageSection{{.title = view().title},
                           Column{.gap = gap12,
                                  .children = {isPlain ? View{} : tabs,
                                               keyed(shelf.label, ListingRows{{shelves_, &shelf.listings}})}}};
    }

    std::shared_ptr<const std::vector<Shelf>> shelves_;
    QString chosen_;
};

struct ShowcaseSkeleton {
    View build(Context& context) const {
        const auto text = [](double width, double height) -> View { return PulsingPlaceholder{width, height, 4}; };
        const View texts =
            Column{.gap = gap12, .across = Across::Start, .children = {text(180, 20), text(120, 14), text(140, 14)}};
        return Column{
            .gap = gap16,
            .children = {picturesWhileLoading(themeOf(context)), texts, Box{.height = 40}, ListingGridSkeleton{1}}};
    }
};

}  // namespace

View showcaseWhileLoading(const LoadState& state, std::function<void()> onRetry) {
    // onRetry matters only with an error; the skeleton offers nothing to tap.
    if (!state.error.isEmpty()) return whileLoading(state, std::move(onRetry));
    return PageBody{Spoken{.label = "Chargement", .child = ShowcaseSkeleton{}}};
}

View ShopShowcase::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const BoutiqueModel& shop = page.boutique;
    const View name =
        Row{.gap = gap4,
            .children = {Shrinking{Text{shop.nom, {.size = theme.text.extraLarge, .weight = 700, .maxLines = 2}}},
                         shop.estVerifiee ? View{VerifiedMark{VerifiedMark::Size::Entete}} : View{}}};
    // A shop may have no owner account. Its name and description are then empty, and their lines
    // are left out below.
    const QString owner = page.proprietaire ? page.proprietaire->nom : QString{};
    const QString about = page.proprietaire ? page.proprietaire->description.value_or(QString{}) : QString{};
    const View texts =
        Column{.gap = gap4,
               .across = Across::Start,
               .children = {name, owner.isEmpty() ? View{} : Text{owner, {.maxLines = 2}}, addressLine(shop, theme)}};
    const char* title = context.watch(readerProvider).ownsShop(shop.id) ? "Vos annonces" : "Ses annonces";
    return Column{.gap = gap16,
                  .children = {ShopPictures{.shop = shop, .onCover = onCover}, texts,
                               about.isEmpty() ? View{} : ExpandableText{about}, actions,
                               Shelves{title, page.publications, hidden}}};
}
