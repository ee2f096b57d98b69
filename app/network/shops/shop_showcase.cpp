#include "app/network/shops/shop_showcase.h"

#include "app/kit/badges.h"
#include "app/kit/chips.h"
#include "app/kit/collapsible.h"
#include "app/kit/page_layout.h"
#include "app/kit/theme.h"
#include "app/network/parts/listing_card.h"
#include "app/network/services/listing_facts.h"
#include "app/network/shops/shop_pictures.h"
#include "engine/views/icon.h"
#include "engine/views/layout.h"
#include "engine/views/scroll.h"

namespace {

View place(const BoutiqueModel& shop, const Theme& theme) {
    QStringList names{shop.quartier.value_or(QString{}), shop.ville.value_or(QString{})};
    names.removeAll({});
    if (names.isEmpty()) return {};
    return Row{.gap = gap4,
               .children = {Icon{"map-pin", 14, theme.mutedText},
                            Shrinking{Text{names.join(", "), {.color = theme.mutedText, .maxLines = 2}}}}};
}

View cardOf(const PublicationModel& listing) {
    return isArrival(listing) ? View{ArrivalCard{listing}} : View{ListingCard{listing}};
}

struct Shelf {
    QString label;
    std::vector<PublicationModel> listings;
};

std::vector<Shelf> shelvesOf(const std::vector<PublicationModel>& shown, const std::vector<PublicationModel>& hidden) {
    std::vector<Shelf> shelves{{"À vendre"}, {"Arrivages"}, {"Recherches"}, {"Masquées", hidden}};
    for (const PublicationModel& listing : shown)
        shelves[isArrival(listing) ? 1 : isWanted(listing) ? 2 : 0].listings.push_back(listing);
    std::erase_if(shelves, [](const Shelf& shelf) { return shelf.listings.empty(); });
    return shelves;
}

struct Shelves {
    QString title;
    std::vector<PublicationModel> shown, hidden;
    class State;
};

class Shelves::State final : public ViewState<Shelves> {
    void opened() override { updated(view()); }
    void updated(const Shelves&) override {
        shelves_ = std::make_shared<const std::vector<Shelf>>(shelvesOf(view().shown, view().hidden));
    }

    View build(Context& context) override {
        if (shelves_->empty()) return {};
        const auto chosen = std::ranges::find(*shelves_, chosen_, &Shelf::label);
        const int index = chosen == shelves_->end() ? 0 : int(chosen - shelves_->begin());
        SegmentTabs tabs{.selected = index, .onChanged = [this](int index) {
                             chosen_ = (*shelves_)[index].label;
                             rebuild();
                         }};
        for (const Shelf& shelf : *shelves_) tabs.labels.push_back(shelf.label);
        const bool isPlain = shelves_->size() == 1 && view().hidden.empty();
        return PageSection{
            {.title = view().title},
            Column{.gap = gap12,
                   .across = Across::Stretch,
                   .children = {isPlain ? View{} : tabs, cards(index, themeOf(context).isTouch ? 2 : 3)}}};
    }

    // There may be hundreds: only those in sight are built.
    View cards(int shelf, int columns) {
        const auto row = [shelves = shelves_, shelf, columns](int index) -> View {
            const std::vector<PublicationModel>& all = (*shelves)[shelf].listings;
            Row cards{.gap = gap12, .across = Across::Stretch};
            for (size_t i = size_t(index) * columns; i < size_t(index + 1) * columns; ++i)
                cards.children.push_back(Expanded{i < all.size() ? cardOf(all[i]) : Box{}});
            return cards;
        };
        const int count = (int((*shelves_)[shelf].listings.size()) + columns - 1) / columns;
        return keyed((*shelves_)[shelf].label, Rows{.count = count, .gap = gap12, .usualHeight = 360, .row = row});
    }

    std::shared_ptr<const std::vector<Shelf>> shelves_;
    QString chosen_;
};

}  // namespace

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
