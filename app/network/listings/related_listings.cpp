#include "app/network/listings/related_listings.h"

#include "app/kit/buttons.h"
#include "app/kit/loading_effects.h"
#include "app/kit/page_layout.h"
#include "app/kit/screen_state.h"
#include "app/kit/theme.h"
#include "app/network/parts/listing_card.h"
#include "app/network/services/listing_facts.h"
#include "app/network/services/listings.h"
#include "app/network/services/shops.h"
#include "engine/views/icon.h"
#include "engine/views/layout.h"
#include "engine/views/scroll.h"

namespace {

constexpr double cardWidth = 168;

View strip(std::vector<View> cards) {
    Row row{.gap = gap12, .across = Across::Stretch};
    for (View& card : cards) row.children.push_back(Box{.width = cardWidth, .child = std::move(card)});
    return Scroll{.direction = Qt::Horizontal, .child = row};
}

View cardsOf(const std::vector<PublicationModel>& listings) {
    std::vector<View> cards;
    for (const PublicationModel& listing : listings) cards.push_back(keyed(quint64(listing.id), ListingCard{listing}));
    return strip(std::move(cards));
}

// They keep the place of what comes.
View placeholders() { return strip(std::vector<View>(4, ListingCardSkeleton{})); }

View failureRow(const QString& message, const std::function<void()>& onRetry, const Theme& theme) {
    return Row{
        .gap = gap8,
        .children = {
            Icon{"triangle-alert", 16, theme.mutedText},
            Shrinking{Text{message, {.color = theme.mutedText, .maxLines = 2}}},
            AppButton{.label = "Réessayer", .look = ButtonLook::Outline, .size = ButtonSize::Small, .onTap = onRetry}}};
}

}  // namespace

View ShopListings::build(Context& context) const {
    constexpr size_t mostShown = 8;
    const auto shop = listing.boutique ? listing.boutique->id : std::nullopt;
    if (!shop) return {};
    const auto& page = context.watch(shopPageProvider, *shop);
    const QString title = "Autres annonces de " + sellerOf(listing).name;
    if (!page.hasData()) return page.isLoading ? View{PageSection{{.title = title}, placeholders()}} : View{};
    std::vector<PublicationModel> others = page->publications;
    std::erase_if(others, [id = listing.id](const PublicationModel& each) { return each.id == id; });
    if (others.empty()) return {};
    if (others.size() > mostShown) others.resize(mostShown);
    return PageSection{{.title = title}, cardsOf(others)};
}

View SimilarListings::build(Context& context) const {
    const LikenessSearch search = searchForAlike(listing);
    const auto& found = context.watch(similarListingsProvider, search);
    const auto section = [](View content) -> View {
        return PageSection{{.title = "Annonces similaires"}, std::move(content)};
    };
    if (found.hasData()) return found->empty() ? View{} : section(cardsOf(*found));
    if (found.isLoading) return section(placeholders());
    const auto retry = [context, search] { context.providers().invalidate(similarListingsProvider, search); };
    return section(failureRow(failureMessage(found.failure, "Les annonces similaires n’ont pas pu être chargées."),
                              retry, themeOf(context)));
}
