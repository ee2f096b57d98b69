/*
 * Loads single listings, finds other shops' offers and sends reports about a listing. The search
 * for similar ones takes its text from searchForAlike, passes it through findOffers and then drops
 * the listing it started from. findOffers itself reads the first page of the feed, limited to
 * sales, and removes what belongs to the reader.
 */
#include "app/network/services/listings.h"

#include <QRegularExpression>

#include "app/network/services/community.h"
#include "app/network/services/feed.h"
#include "app/network/services/listing_facts.h"

const Loader<PublicationModel, qint64> listingProvider{[](Ref ref, qint64 id) {
    return ref.watch(apiClientProvider).get<PublicationModel>(QString{"/publications/%1"}.arg(id));
}};

Task<std::vector<PublicationModel>> findOffers(Providers providers, QString search) {
    const FeedChoice choice{.text = search, .kinds = {TypeAnnonce::vente}};
    std::vector<PublicationModel> found = (co_await fetchFeedPage(providers, choice, 1)).elements;
    const Reader reader = providers.read(readerProvider);
    // The reader's own listings are taken out after the page has come, and no second page is
    // fetched, so the result can be shorter than a page or empty.
    std::erase_if(found, [&reader](const PublicationModel& listing) { return reader.owns(listing); });
    co_return found;
}

// Searches for the listing's model, or for the first words of its title when it has none.
LikenessSearch searchForAlike(const PublicationModel& listing) {
    const QString model = listing.produit ? listing.produit->modele.value_or(QString{}).trimmed() : QString{};
    if (!model.isEmpty()) return {listing.id, model};
    static const QRegularExpression between{"[\\s,;:/\\-–]+"};
    // Cuts at spaces and punctuation and keeps three words: "Lot/de coques - neuves" becomes "Lot
    // de coques". A title of separators alone gives an empty text, for which no search is made.
    return {listing.id, listing.titre.split(between, Qt::SkipEmptyParts).mid(0, 3).join(' ')};
}

const Loader<std::vector<PublicationModel>, LikenessSearch> similarListingsProvider{
    [](Ref ref, LikenessSearch search) -> Task<std::vector<PublicationModel>> {
        constexpr size_t mostShown = 6;
        // Watched for its changes alone: a new client makes this load again, even after a text too
        // short to search for.
        ref.watch(apiClientProvider);
        if (search.text.trimmed().size() < 2) co_return std::vector<PublicationModel>{};
        std::vector<PublicationModel> found = co_await findOffers(ref, search.text);
        // The listing would often match its own search. It goes before the cut to six, so that it
        // takes up no place.
        std::erase_if(found, [&search](const PublicationModel& each) { return each.id == search.listing; });
        if (found.size() > mostShown) found.resize(mostShown);
        co_return found;
    }};

const std::vector<std::pair<QString, QString>> listingReportReasons{
    {"contrefacon", "Appareil contrefait ou volé"},
    {"prix_trompeur", "Prix ou état mensonger"},
    {"arnaque", "Tentative d’arnaque"},
    {"contenu_choquant", "Contenu choquant ou inapproprié"},
    {"autre", "Autre raison"}};

Task<void> reportListing(Providers providers, qint64 listing, QString reason, QString details) {
    Json body = {{"publication_id", listing}, {"motif", reason}};
    // A blank description is left out of the body instead of being sent empty.
    if (!details.trimmed().isEmpty()) body["description"] = details.trimmed();
    co_await sendReport(providers, body);
}
