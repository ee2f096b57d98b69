/*
 * Builds two strips of further listings from a given one: the first is cut from its shop's page,
 * the second comes from a search derived from the listing. Both show a skeleton while a first load
 * runs. A failed shop page shows nothing, whereas a failed search offers a retry.
 */
#include "app/network/listings/related_listings.h"

#include "app/kit/page_layout.h"
#include "app/kit/screen_state.h"
#include "app/network/parts/listing_rows.h"
#include "app/network/services/listing_facts.h"
#include "app/network/services/listings.h"
#include "app/network/services/shops.h"

View ShopListings::build(Context& context) const {
    constexpr size_t mostShown = 8;
    const auto shop = listing.boutique ? listing.boutique->id : std::nullopt;
    if (!shop) return {};
    const auto& page = context.watch(shopPageProvider, *shop);
    const QString title = "Autres annonces de " + sellerOf(listing).name;
    if (!page.hasData()) return page.isLoading ? View{PageSection{{.title = title}, ListingStripSkeleton{}}} : View{};
    std::vector<PublicationModel> others = page->publications;
    // Goes before the cut to mostShown: a page of 9 that includes this listing still yields 8
    // others.
    std::erase_if(others, [id = listing.id](const PublicationModel& each) { return each.id == id; });
    if (others.empty()) return {};
    if (others.size() > mostShown) others.resize(mostShown);
    return PageSection{{.title = title}, ListingStrip{others}};
}

View SimilarListings::build(Context& context) const {
    const LikenessSearch search = searchForAlike(listing);
    const auto& found = context.watch(similarListingsProvider, search);
    const auto section = [](View content) -> View {
        return PageSection{{.title = "Annonces similaires"}, std::move(content)};
    };
    // A search that found nothing drops the title too. Data already known wins over a reload in
    // progress.
    if (found.hasData()) return found->empty() ? View{} : section(ListingStrip{*found});
    if (found.isLoading) return section(ListingStripSkeleton{});
    const auto retry = [context, search] { context.providers().invalidate(similarListingsProvider, search); };
    return section(
        SectionFailure{failureMessage(found.failure, "Les annonces similaires n’ont pas pu être chargées."), retry});
}
