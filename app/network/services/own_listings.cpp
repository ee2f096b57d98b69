/*
 * Reads the user's own listings and carries out the changes to them: creating, editing, hiding,
 * republishing, marking as sold out, and deleting a listing or one photo. A change is awaited
 * first, through changeOnce, editOnce or recordOnce, and reloadListings then drops the cached data
 * in which the listing may appear. An exception from the request skips that step, so the cache
 * stays as it was. State changes also write the new state into the cached listing. For a new
 * listing, bodyOf decides what is sent, and the same body serves to recognise a listing that
 * already exists.
 */
#include "app/network/services/own_listings.h"

#include <QMimeDatabase>

#include "app/core/write_once.h"
#include "app/kit/input_filters.h"
#include "app/network/services/feed.h"
#include "app/network/services/listing_facts.h"
#include "app/network/services/listings.h"
#include "app/network/services/shops.h"

namespace {

constexpr auto listingsPath = "/publications";
// A listing with id 42 lives at "/publications/42"; the verbs and the photo paths are appended to
// this.
QString pathOf(const PublicationModel& listing) { return QString{"%1/%2"}.arg(listingsPath).arg(listing.id); }

// Call it only after the change has been made, since whatever is loaded again before that would
// still be the old state. The shop page comes from the listing passed in, so a listing without a
// shop, or whose shop has no id, leaves the shop pages alone.
void reloadListings(const Providers& providers, const PublicationModel& listing) {
    providers.invalidate(listingProvider, listing.id);
    const FeedChoice& choice = providers.read(feedChoiceProvider);
    providers.invalidate(feedProvider, choice);
    // A numbered page is cached under the choice together with its number, so both current values
    // are needed to reach the one in use.
    providers.invalidate(feedPageProvider, NumberedFeed{choice, providers.read(feedPageNumberProvider)});
    providers.invalidate(ownListingsProvider, Nothing{});
    providers.invalidate(hiddenListingsProvider);
    providers.invalidate(showcaseProvider);
    if (listing.boutique && listing.boutique->id) providers.invalidate(shopPageProvider, *listing.boutique->id);
}

using Sign = std::function<bool(const PublicationModel& now)>;

// The new state shows at once, so that what can be done next is right before the listing is loaded again.
Task<void> changeState(Providers providers, PublicationModel listing, QString verb, QString state, Sign isDone) {
    // The isDone test travels with the request and judges the listing found at its path. If this
    // await throws, nothing below runs and the cached state stays unchanged.
    co_await changeOnce(providers, {"POST", pathOf(listing) + verb, {}, true},
                        nowAt<PublicationModel>(providers, pathOf(listing), isDone));
    reloadListings(providers, listing);
    // This comes after reloadListings, which has just invalidated the same listing.
    showChange(providers, listingProvider, listing.id, [state](PublicationModel& known) {
        known.statut = state;
        // The flag is derived from the state and not left alone: republishing a sold-out listing
        // sets "active" and so clears it.
        known.epuisee = state == u"epuisee";
    });
}

// The list has no parameter of its own, hence the Nothing; the signature is the one pagedList
// takes as its template argument.
Task<PageModel<PublicationModel>> fetchOwnListings(Providers providers, Nothing, qint64 page) {
    return ApiClient{providers}.get<PageModel<PublicationModel>>(listingsPath, {{"page", page}});
}

}  // namespace

const PagedList<PageModel<PublicationModel>, Nothing> ownListingsProvider = pagedList<fetchOwnListings>();

// The hidden listings are picked out here, from the same pages that ownListingsProvider shows,
// with at most 10 pages asked for. The fetching function gets only the ref, so the watch on the
// client is what ties this list to it.
const Loader<std::vector<PublicationModel>> hiddenListingsProvider{[](Ref ref) -> Task<std::vector<PublicationModel>> {
    constexpr qint64 mostPages = 10;
    ref.watch(apiClientProvider);
    const PageSource<PublicationModel> pages = [ref](qint64 page) { return fetchOwnListings(ref, {}, page); };
    std::vector<PublicationModel> hidden = (co_await allPages<PublicationModel>(pages, mostPages)).elements;
    std::erase_if(hidden, [](const PublicationModel& listing) { return !isHidden(listing); });
    co_return hidden;
}};

// Hidden is whatever is neither online nor sold out, so expired listings, drafts and states
// unknown here count too. hideListing uses this as its test, which an expired listing therefore
// meets as well as an archived one.
bool isHidden(const PublicationModel& listing) { return listing.statut != u"active" && listing.statut != u"epuisee"; }

// A state that isn't in the table is shown as a draft, an empty one included.
QString stateOf(const PublicationModel& listing) {
    static const std::map<QString, QString> names{
        {"active", "En ligne"}, {"epuisee", "Épuisée"}, {"expiree", "Expirée"}, {"archivee", "Masquée"}};
    const auto name = names.find(listing.statut);
    return name == names.end() ? "Brouillon" : name->second;
}

Task<void> hideListing(Providers providers, PublicationModel listing) {
    return changeState(providers, listing, "/archiver", "archivee", isHidden);
}

Task<void> republishListing(Providers providers, PublicationModel listing) {
    return changeState(providers, listing, "/publier", "active",
                       [](const PublicationModel& now) { return now.statut == u"active"; });
}

Task<void> markSoldOut(Providers providers, PublicationModel listing) {
    return changeState(providers, listing, "/epuiser", "epuisee", isSoldOut);
}

// There is no state to show afterwards, so unlike changeState this only invalidates.
Task<void> deleteListing(Providers providers, PublicationModel listing) {
    co_await changeOnce(providers, {"DELETE", pathOf(listing)});
    reloadListings(providers, listing);
}

// Photo 7 of listing 42 is deleted at "/publications/42/medias/7"; the listing itself stays and is
// loaded again.
Task<void> deletePhoto(Providers providers, PublicationModel listing, qint64 photo) {
    co_await changeOnce(providers, {"DELETE", pathOf(listing) + QString{"/medias/%1"}.arg(photo)});
    reloadListings(providers, listing);
}

// Brings a listing into the shape of the form. Missing texts become empty and outer spaces go,
// while missing numbers stay missing. saveListing passes both the listing shown and the one
// fetched afresh through here, so a difference in outer spaces alone doesn't look like a change
// made elsewhere.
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

namespace {

// The typed, the shown and the current values are all built here, with the same keys, so they can
// be compared field by field.
Json factsOf(const ListingEdit& edit) {
    return {{"titre", edit.title},
            {"contenu", edit.text},
            {"prix", edit.price},
            {"quantite", edit.quantity},
            {"ville", edit.town},
            {"batterie", edit.battery},
            {"negociable", edit.isNegotiable},
            {"promotion", edit.discount},
            {"vente_flash", edit.isFlashSale}};
}

// Asks the service and not the cache, because the point is to see what has changed there since the
// form was filled.
Task<Json> factsNow(Providers providers, PublicationModel listing) {
    co_return factsOf(editOf(co_await ApiClient{providers}.getFresh<PublicationModel>(pathOf(listing))));
}

}  // namespace

Task<void> saveListing(Providers providers, PublicationModel listing, ListingEdit edit) {
    // An empty quantity takes the value shown, so it doesn't differ from it: with 3 shown and
    // nothing typed, 3 is compared with 3.
    if (!edit.quantity) edit.quantity = listing.quantite;
    // To the changes come the shop, the type and the title, whether or not they were edited. The
    // title is taken from the facts because the changes may lack it.
    const auto send = [=](Json facts, Json changes) {
        changes.update({{"boutique_id", listing.boutique ? listing.boutique->id : std::nullopt},
                        {"type", listing.type},
                        {"titre", facts["titre"]}});
        return sendUnread(providers, {"POST", pathOf(listing), changes, true});
    };
    co_await editOnce(providers, {.write = {"POST", pathOf(listing)},
                                  .typed = factsOf(edit),
                                  .shown = factsOf(editOf(listing)),
                                  .now = [=] { return factsNow(providers, listing); },
                                  .send = send});
    reloadListings(providers, listing);
}

// --- a new one

namespace {

// Only an arrival has lines; other kinds give an empty array, which bodyOf then leaves out. A line
// with a blank designation is skipped even if it has a price, and a price that can't be read as a
// number is left out while its line stays.
Json linesOf(const ListingDraft& draft) {
    Json lines = Json::array();
    if (draft.kind() != TypeAnnonce::arrivage) return lines;
    for (const ListingLotLine& line : draft.lignes) {
        if (line.designation.trimmed().isEmpty()) continue;
        lines.push_back({{"designation", line.designation.trimmed()}});
        if (const auto price = typedNumber(line.prix)) lines.back()["prix"] = *price;
    }
    return lines;
}

// The shop, the type and the title are always there; the rest goes through tell. Both ways of
// sending and the likeness test use this body, so a field changed here changes all three.
Json bodyOf(const NewListing& listing) {
    const ListingDraft& draft = listing.draft;
    const bool isOffer = draft.kind() == TypeAnnonce::vente, isWish = draft.kind() == TypeAnnonce::recherche;
    Json body = {{"boutique_id", listing.shop}, {"type", nameOf(draft.kind())}, {"titre", draft.titre.trimmed()}};
    // Null, empty text and an empty array are left out, but 0 and false are sent: a price that
    // isn't negotiable goes out as negociable = false.
    const auto tell = [&body](const char* field, const Json& value) {
        if (!value.is_null() && value != "" && value != Json::array()) body[field] = value;
    };
    QStringList defects;
    for (const QString& defect : draft.defauts) defects += defect.trimmed();
    // Runs after the trimming, so that blank entries are caught: " rayure " and "  " leave just
    // "rayure".
    defects.removeAll({});
    tell("contenu", draft.description.trimmed());
    // Only a sale or a wish has a price of its own; for an arrival, whatever the draft still holds
    // here is ignored, and prices stand in its lines.
    tell("prix", isOffer || isWish ? typedNumber(draft.prix) : std::nullopt);
    // A quantity that is empty or not a number counts as 1.
    tell("quantite", typedNumber(draft.quantite).value_or(1));
    tell("ville", draft.ville.trimmed());
    tell("batterie", typedNumber(draft.batterie));
    tell("promotion", isOffer ? typedNumber(draft.promotion) : std::nullopt);
    tell("vente_flash", isOffer && draft.venteFlash);
    tell("negociable", draft.negociable);
    tell("echange_possible", draft.echangePossible);
    tell("livraison", draft.livraison);
    tell("defauts", defects);
    tell("lignes", linesOf(draft));
    tell("type_sim", draft.typeSim.value_or(QString{}));
    tell("icloud", draft.icloud.value_or(QString{}));
    // A wish ends here, without a brand, even if the draft holds one.
    if (isWish) return body;
    tell("marque_id", draft.marque.id);
    // The typed name is only used when no known brand was chosen, so the two are never sent
    // together.
    if (!draft.marque.id) tell("marque", draft.marque.nom.value_or(QString{}).trimmed());
    return body;
}

// A form with files has only texts; an element of a list is named by its index.
void addTexts(std::vector<FormPart>& form, const QString& name, const Json& value) {
    // Goes down to the single values and builds the name on the way: the first line's designation
    // becomes "lignes[0][designation]", while plain texts in a list share the name "defauts[]".
    // Booleans become "1" or "0", and an empty list or object adds no part.
    if (value.is_array())
        for (size_t i = 0; i < value.size(); ++i)
            addTexts(form, name + (value[i].is_object() ? QString{"[%1]"}.arg(i) : "[]"), value[i]);
    else if (value.is_object())
        for (const auto& [key, part] : value.items())
            addTexts(form,
                     name.isEmpty() ? QString::fromStdString(key) : name + '[' + QString::fromStdString(key) + ']',
                     part);
    else
        form.push_back({name, value.is_boolean()  ? QString{value.get<bool>() ? "1" : "0"}
                              : value.is_string() ? jsonText(value)
                                                  : QString::fromUtf8(writeJson(value))});
}

std::vector<FormPart> formOf(const NewListing& listing) {
    std::vector<FormPart> form;
    addTexts(form, {}, bodyOf(listing));
    // The type follows from the file name's extension alone, without a look at the bytes; an
    // unknown extension gives Qt's default, application/octet-stream.
    for (const ListingPhoto& photo : listing.draft.photos)
        form.push_back(
            {.key = "medias[]",
             .fileName = photo.nom,
             .bytes = photo.bytes,
             .contentType = QMimeDatabase{}.mimeTypeForFile(photo.nom, QMimeDatabase::MatchExtension).name()});
    return form;
}

// Without photos the body goes as JSON, which keeps its numbers and booleans; with photos it has
// to become a form, and the record is then taken out of the raw answer by dataIn.
Task<PublicationModel> send(Providers providers, NewListing listing) {
    const ApiClient client = ApiClient{providers}.outsideShopData();
    if (listing.draft.photos.empty()) co_return co_await client.post<PublicationModel>(listingsPath, bodyOf(listing));
    co_return dataIn<PublicationModel>(co_await client.postMultipart(listingsPath, formOf(listing)));
}

// Its author may have written another one that is called the same.
Likeness likeness(const NewListing& listing, qint64 user, const PublicationModel& found) {
    // A different type or title means another listing, and a different price, quantity or text a
    // similar one. If all agree, the author decides between Unmistakable and Equal. The comparison
    // uses the body as it would be sent: a quantity left empty is 1 there, so it matches a listing
    // found with 1. Runs of spaces in title and text don't count.
    const Json body = bodyOf(listing);
    const auto isSame = [&body](const char* field, const Json& value) { return jsonAt(body, field) == value; };
    if (!isSame("type", found.type) || found.titre.simplified() != listing.draft.titre.simplified())
        return Likeness::None;
    const bool isEqual = isSame("prix", found.prix) && isSame("quantite", found.quantite) &&
                         found.contenu.value_or(QString{}).simplified() == listing.draft.description.simplified();
    return !isEqual ? Likeness::Similar : isBy(found, user) ? Likeness::Unmistakable : Likeness::Equal;
}

}  // namespace

// Uses the same path as createListing, whose recordOnce it prepares.
Task<void> prepareListing(Providers providers) {
    return prepareRecord<PublicationModel>(std::move(providers), {.path = listingsPath});
}

Task<PublicationModel> createListing(Providers providers, NewListing listing) {
    // Read before the wait, so that the author compared is the one who started, even if the user
    // changes meanwhile.
    const qint64 user = providers.read(readerProvider).user;
    const PublicationModel made = co_await recordOnce<PublicationModel>(
        providers, {.path = listingsPath,
                    .likeness = [=](const PublicationModel& found) { return likeness(listing, user, found); },
                    .text = [](const PublicationModel& found) { return found.titre + " · " + priceText(found); },
                    .begun = listing.begun,
                    .send = [=] { return send(providers, listing); }});
    // The listing returned by the service is used, since the draft has no id to invalidate by.
    reloadListings(providers, made);
    co_return made;
}
