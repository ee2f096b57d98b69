#include "app/network/services/own_listings.h"

#include "app/core/lost_writes.h"
#include "app/core/paged_list.h"
#include "app/network/services/listing_facts.h"
#include "app/network/services/listings.h"
#include "app/network/services/shops.h"

namespace {

QString pathOf(const PublicationModel& listing) { return QString{"/publications/%1"}.arg(listing.id); }

void reloadShopOf(const Providers& providers, const PublicationModel& listing) {
    providers.invalidate(hiddenListingsProvider);
    providers.invalidate(showcaseProvider);
    if (listing.boutique && listing.boutique->id) providers.invalidate(shopPageProvider, *listing.boutique->id);
}

using Sign = std::function<bool(const PublicationModel& now)>;

// Sends a change, which counts as done once the listing shows `isDone`.
Task<void> change(Providers providers, PublicationModel listing, ApiWrite write, Sign isDone) {
    write.isAside = true;
    co_await changeOnce(providers, write, nowAt<PublicationModel>(providers, pathOf(listing), isDone));
    providers.invalidate(listingProvider, listing.id);
    reloadShopOf(providers, listing);
}

Task<bool> isGone(Providers providers, QString path) {
    constexpr int notFound = 404;
    try {
        co_await ApiClient{providers}.getFresh(path);
    } catch (const ApiException& failure) {
        if (failure.statusCode == notFound) co_return true;
        throw;
    }
    co_return false;
}

}  // namespace

const Loader<std::vector<PublicationModel>> hiddenListingsProvider{[](Ref ref) -> Task<std::vector<PublicationModel>> {
    constexpr qint64 mostPages = 10;
    const ApiClient client = ref.watch(apiClientProvider);
    const PageSource<PublicationModel> pages = [client](qint64 page) {
        return client.get<PageModel<PublicationModel>>("/publications", {{"page", page}});
    };
    std::vector<PublicationModel> hidden = (co_await allPages<PublicationModel>(pages, mostPages)).elements;
    std::erase_if(hidden, [](const PublicationModel& listing) { return !isHidden(listing); });
    co_return std::vector<PublicationModel>{std::move(hidden)};
}};

bool isHidden(const PublicationModel& listing) { return listing.statut != u"active" && listing.statut != u"epuisee"; }

QString stateOf(const PublicationModel& listing) {
    static const std::map<QString, QString> names{
        {"active", "En ligne"}, {"epuisee", "Épuisée"}, {"expiree", "Expirée"}, {"archivee", "Masquée"}};
    const auto name = names.find(listing.statut);
    return name == names.end() ? "Brouillon" : name->second;
}

Task<void> hideListing(Providers providers, PublicationModel listing) {
    return change(providers, listing, {"POST", pathOf(listing) + "/archiver"}, isHidden);
}

Task<void> republishListing(Providers providers, PublicationModel listing) {
    return change(providers, listing, {"POST", pathOf(listing) + "/publier"},
                  [](const PublicationModel& now) { return now.statut == u"active"; });
}

Task<void> markSoldOut(Providers providers, PublicationModel listing) {
    return change(providers, listing, {"POST", pathOf(listing) + "/epuiser"}, isSoldOut);
}

Task<void> deleteListing(Providers providers, PublicationModel listing) {
    const QString path = pathOf(listing);
    co_await deleteOnce(providers, path, [=] { return isGone(providers, path); });
    reloadShopOf(providers, listing);
}

Task<void> deletePhoto(Providers providers, PublicationModel listing, qint64 photo) {
    const Sign isWithout = [photo](const PublicationModel& now) {
        return std::ranges::find(now.medias, photo, &MediaModel::id) == now.medias.end();
    };
    co_await deleteOnce(providers, pathOf(listing) + QString{"/medias/%1"}.arg(photo),
                        nowAt<PublicationModel>(providers, pathOf(listing), isWithout));
    providers.invalidate(listingProvider, listing.id);
    reloadShopOf(providers, listing);
}

ListingEdit editOf(const PublicationModel& listing) {
    return {.title = listing.titre.trimmed(),
            .text = listing.contenu.value_or(QString{}).trimmed(),
            .town = listing.ville.value_or(QString{}).trimmed(),
            .price = listing.prix,
            .discount = listing.promotion,
            .battery = listing.appareil ? listing.appareil->batterie : std::nullopt,
            .quantity = listing.quantite,
            .isNegotiable = listing.negociable,
            .isFlashSale = listing.venteFlash};
}

Task<void> saveListing(Providers providers, PublicationModel listing, ListingEdit edit) {
    const auto orNull = [](const std::optional<qint64>& number) { return number ? Json(*number) : Json(); };
    Json body = {{"boutique_id", orNull(listing.boutique ? listing.boutique->id : std::nullopt)},
                 {"type", listing.type},
                 {"titre", edit.title},
                 {"contenu", edit.text},
                 {"prix", orNull(edit.price)}};
    if (edit.quantity) body["quantite"] = *edit.quantity;
    body["ville"] = edit.town;
    body["batterie"] = orNull(edit.battery);
    body["negociable"] = edit.isNegotiable;
    body["promotion"] = orNull(edit.discount);
    body["vente_flash"] = edit.isFlashSale;
    return change(providers, listing, {"POST", pathOf(listing), body}, [edit](const PublicationModel& now) {
        ListingEdit known = editOf(now);
        if (!edit.quantity) known.quantity.reset();
        return known == edit;
    });
}
