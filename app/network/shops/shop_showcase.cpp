#include "app/network/shops/shop_showcase.h"

#include "app/kit/badges.h"
#include "app/kit/chips.h"
#include "app/kit/collapsible.h"
#include "app/kit/loading_effects.h"
#include "app/kit/page_layout.h"
#include "app/kit/theme.h"
#include "app/network/parts/listing_rows.h"
#include "app/network/services/listing_facts.h"
#include "app/network/services/market.h"
#include "app/network/shops/shop_pictures.h"
#include "engine/views/icon.h"
#include "engine/views/layout.h"

namespace {

View place(const BoutiqueModel& shop, const Theme& theme) {
    const QString place = placeOf(shop);
    if (place.isEmpty()) return {};
    return Row{.gap = gap4,
               .children = {Icon{"map-pin", 14, theme.mutedText},
                            Shrinking{Text{place, {.color = theme.mutedText, .maxLines = 2}}}}};
}

struct Shelf {
    QString label;
    std::vector<PublicationModel> listings;
};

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
    void updated(const Shelves&) override {
        shelves_ = std::make_shared<const std::vector<Shelf>>(shelvesOf(view().shown, view().hidden));
    }

    View build(Context&) override {
        if (shelves_->empty()) return {};
        const auto chosen = std::ranges::find(*shelves_, chosen_, &Shelf::label);
        const int index = chosen == shelves_->end() ? 0 : int(chosen - shelves_->begin());
        const Shelf& shelf = (*shelves_)[index];
        SegmentTabs tabs{.selected = index, .onChanged = [this](int index) {
                             chosen_ = (*shelves_)[index].label;
                             rebuild();
                         }};
        for (const Shelf& each : *shelves_) tabs.labels.push_back(each.label);
        const bool isPlain = shelves_->size() == 1 && !view().hidden;  // else hidden ones would push the others down
        return PageSection{{.title = view().title},
                           Column{.gap = gap12,
                                  .across = Across::Stretch,
                                  .children = {isPlain ? View{} : tabs,
                                               keyed(shelf.label, ListingRows{{shelves_, &shelf.listings}})}}};
    }

    std::shared_ptr<const std::vector<Shelf>> shelves_;
    QString chosen_;
};

struct ShowcaseSkeleton {
    bool operator==(const ShowcaseSkeleton&) const = default;

    View build(Context&) const {
        const auto text = [](double width, double height) -> View { return PulsingPlaceholder{width, height, 4}; };
        const View texts = Column{.gap = gap12, .children = {text(180, 20), text(120, 14), text(140, 14)}};
        return Column{.gap = gap16,
                      .across = Across::Stretch,
                      .children = {ShopPicturesSkeleton{}, texts, Box{.height = 40}, ListingGridSkeleton{1}}};
    }
};

}  // namespace

View showcaseWhileLoading(const LoadState& state, std::function<void()> onRetry) {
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
    const QString owner = page.proprietaire ? page.proprietaire->nom : QString{};
    const QString about = page.proprietaire ? page.proprietaire->description.value_or(QString{}) : QString{};
    const View texts = Column{
        .gap = gap4, .children = {name, owner.isEmpty() ? View{} : Text{owner, {.maxLines = 2}}, place(shop, theme)}};
    const char* title = context.watch(readerProvider).ownsShop(shop.id) ? "Vos annonces" : "Ses annonces";
    return Column{.gap = gap16,
                  .across = Across::Stretch,
                  .children = {ShopPictures{.shop = shop, .onCover = onCover}, texts,
                               about.isEmpty() ? View{} : ExpandableText{about}, ways,
                               Shelves{title, page.publications, hidden}}};
}
