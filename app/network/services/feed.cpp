/*
 * Turns what the user has chosen into requests for listings and into the restrictions shown for
 * it. `fetchFeedPage` builds the query and decides between the feed and the search; the endless
 * feed, the numbered pages and the two short selections all load through it. `restrictionsOf` goes
 * through the same choice and gives each restriction a label and the choice that is left without
 * it. An order by newest counts as no restriction in both places.
 */
#include "app/network/services/feed.h"

#include "app/kit/device_condition.h"
#include "app/kit/text_format.h"
#include "app/network/services/listing_facts.h"

const Provider<FeedChoice> feedChoiceProvider{nothingChosen<FeedChoice>};

// A single letter counts as no search at all: " a " gives an empty text, while "6s" is kept.
// `fetchFeedPage` then stays with the feed unless something else narrows it.
QString searchedText(const FeedChoice& choice) {
    constexpr int shortest = 2;
    const QString text = choice.text.trimmed();
    return text.size() < shortest ? QString{} : text;
}

// Keeps the text as it was typed. Kinds, flash sales, filters and order all go back to their
// defaults.
FeedChoice withoutFilters(const FeedChoice& choice) { return {.text = choice.text}; }

const FeedOptions<TypeAnnonce> feedKinds{
    {"À vendre", TypeAnnonce::vente}, {"Recherches", TypeAnnonce::recherche}, {"Arrivages", TypeAnnonce::arrivage}};
const FeedOptions<TriFil> feedOrders{{"Plus récentes", TriFil::recent},
                                     {"Prix croissant", TriFil::prixCroissant},
                                     {"Prix décroissant", TriFil::prixDecroissant},
                                     {"Les plus vues", TriFil::populaire}};
// The first of each pair is shown and the second is sent. They can differ: "Thiès" goes out as
// "Thies".
const FeedOptions<QString> feedTowns{
    {"Dakar", "Dakar"},     {"Pikine", "Pikine"},         {"Guédiawaye", "Guediawaye"}, {"Rufisque", "Rufisque"},
    {"Thiès", "Thies"},     {"Mbour", "Mbour"},           {"Touba", "Touba"},           {"Saint-Louis", "Saint-Louis"},
    {"Kaolack", "Kaolack"}, {"Ziguinchor", "Ziguinchor"}, {"Diourbel", "Diourbel"},     {"Louga", "Louga"}};
const std::vector<qint64> feedBatteries{80, 85, 90, 95}, feedStorages{64, 128, 256, 512, 1024};

namespace {

FeedOptions<QString> optionsOf(const QStringList& codes, const auto& label) {
    FeedOptions<QString> options;
    for (const QString& code : codes) options.emplace_back(label(code), code);
    return options;
}

template <class T>
QString labelOf(const T& value, const FeedOptions<T>& options) {
    const auto known = std::ranges::find(options, value, &std::pair<QString, T>::second);
    if (known != options.end()) return known->first;
    // A text that is not among the options is shown as it is. Other values have no text of their
    // own and give an empty label.
    if constexpr (std::same_as<T, QString>)
        return value;
    else
        return {};
}

}  // namespace

const FeedOptions<QString> feedConditions =
    optionsOf({"neuf", "comme_neuf", "occasion", "reconditionne"}, conditionLabel);
const FeedOptions<QString> feedSims = optionsOf({"sim", "esim", "sim_esim"}, simText);
const FeedOptions<QString> feedLocks = optionsOf({"off", "on", "bypass"}, icloudText);

std::vector<FeedRestriction> restrictionsOf(const FeedChoice& choice) {
    std::vector<FeedRestriction> found;
    // Each entry starts with a full copy of the choice, from which `forget` removes just the one
    // restriction. With flash sales and a highest price set there are two entries: one keeps the
    // price, the other the flash sales.
    const auto add = [&](const QString& label, const auto& forget) {
        found.push_back({label, choice});
        forget(found.back().without);
    };
    if (choice.isFlashOnly) add("Ventes flash", [](FeedChoice& rest) { rest.isFlashOnly = false; });
    for (const TypeAnnonce kind : choice.kinds)
        add(labelOf(kind, feedKinds), [kind](FeedChoice& rest) { rest.kinds.erase(kind); });

    // The same member pointer reads the value and later clears it, so a label cannot be paired
    // with the wrong field. A filter that is not set adds nothing.
    const auto addIf = [&](auto FeedFilter::*part, const auto& label) {
        if (const auto& value = choice.filter.*part)
            add(label(*value), [part](FeedChoice& rest) { (rest.filter.*part).reset(); });
    };
    const auto among = [](const FeedOptions<QString>& options) {
        // Holds the options by reference, which works because the lists passed here live as long
        // as the program.
        return [&options](const QString& code) { return labelOf(code, options); };
    };
    addIf(&FeedFilter::prixMin, [](qint64 price) { return "À partir de " + formatMoneyCompact(double(price)); });
    addIf(&FeedFilter::prixMax, [](qint64 price) { return "Jusqu’à " + formatMoneyCompact(double(price)); });
    // Identifier and name belong together and are cleared together, or the name would outlast its
    // filter. Only the identifier decides whether there is an entry; the name merely labels it.
    if (choice.filter.marqueId)
        add(choice.filter.marqueNom.value_or("Marque"),
            [](FeedChoice& rest) { rest.filter.marqueId = {}, rest.filter.marqueNom = {}; });
    addIf(&FeedFilter::ville, among(feedTowns));
    addIf(&FeedFilter::etat, among(feedConditions));
    addIf(&FeedFilter::typeSim, simText);
    addIf(&FeedFilter::icloud, among(feedLocks));
    addIf(&FeedFilter::batterieMin, [](qint64 percent) { return QString{"Batterie ≥ %1 %"}.arg(percent); });
    addIf(&FeedFilter::stockage, [](qint64 size) { return storageText(size); });
    // The order has no empty state, so removing it means going back to the newest first.
    if (choice.filter.tri != TriFil::recent)
        add(labelOf(choice.filter.tri, feedOrders), [](FeedChoice& rest) { rest.filter.tri = TriFil::recent; });
    return found;
}

namespace {

// Two orders have codes that differ from their names in the program; the others are sent by name.
QString codeOf(TriFil order) {
    if (order == TriFil::prixCroissant) return "prix_asc";
    if (order == TriFil::prixDecroissant) return "prix_desc";
    return nameOf(order);
}

// Only what is set goes in, so without filters the object stays empty, and `fetchFeedPage` goes by
// that. For the same reason the default order is left out: sent along, it would make every plain
// feed a search.
Json queryOf(const FeedFilter& filter) {
    Json query = Json::object();
    const auto add = [&query](const char* key, const auto& value) {
        if (value) query[key] = *value;
    };
    add("prix_min", filter.prixMin);
    add("prix_max", filter.prixMax);
    add("ville", filter.ville);
    add("etat", filter.etat);
    add("type_sim", filter.typeSim);
    add("icloud", filter.icloud);
    add("batterie_min", filter.batterieMin);
    add("stockage", filter.stockage);
    add("marque_id", filter.marqueId);
    if (filter.tri != TriFil::recent) query["tri"] = codeOf(filter.tri);
    return query;
}

}  // namespace

// The feed can only be narrowed by kind. With any other filter, the search is asked.
Task<ListingsPage> fetchFeedPage(Providers providers, FeedChoice choice, qint64 page) {
    const QString text = searchedText(choice);
    // Kept apart from `query`, which already holds the page and is never empty, so that
    // `filter.empty()` can still be asked below.
    const Json filter = queryOf(choice.filter);
    Json query = {{"page", page}, {"par_page", 10}};
    if (!text.isEmpty()) query["q"] = text;
    if (choice.isFlashOnly) query["vente_flash"] = true;
    // The list comes into being with the first kind added; without kinds the key is absent.
    for (const TypeAnnonce kind : choice.kinds) query["types"].push_back(nameOf(kind));
    query.update(filter);
    // Kinds don't count here: arrivals alone stay with the feed, but arrivals with a highest price
    // go to the search, which gets the kinds as well.
    const bool isSearch = !text.isEmpty() || choice.isFlashOnly || !filter.empty();
    const QString path = isSearch ? "/marketplace/recherche" : "/marketplace/fil";
    co_return co_await ApiClient{providers}.get<ListingsPage>(path, query);
}

const PagedList<ListingsPage, FeedChoice> feedProvider =
    pagedList<fetchFeedPage>("La suite du fil n’a pas pu être chargée.");

// Any change of the choice leads back to the first page, since a page number means nothing in
// another result.
const Provider<qint64> feedPageNumberProvider{[](Ref& ref) {
    ref.watch(feedChoiceProvider);
    return qint64{1};
}};

// Others may have taken back so many listings that there is no such page any more. The last one is loaded then.
const Loader<ListingsPage, NumberedFeed> feedPageProvider{[](Ref ref, NumberedFeed asked) -> Task<ListingsPage> {
    watchShopData(ref);
    ListingsPage page = co_await fetchFeedPage(ref, asked.choice, asked.page);
    // If page 7 is asked for and comes back empty with 5 as the last page, page 5 is loaded. This
    // is tried once, and an empty first page is returned as it is.
    if (page.isEmpty() && asked.page > 1) page = co_await fetchFeedPage(ref, asked.choice, page.dernierePage);
    co_return page;
}};

static Task<std::vector<PublicationModel>> firstFew(Ref ref, FeedChoice choice) {
    constexpr size_t mostShown = 6;
    ref.watch(apiClientProvider);
    std::vector<PublicationModel> listings = (co_await fetchFeedPage(ref, choice, 1)).elements;
    // The request asks for 10 listings, of which the first 6 are kept. A shorter answer is left
    // alone, as `resize` would fill it up with empty records.
    if (listings.size() > mostShown) listings.resize(mostShown);
    co_return listings;
}

// The two selections take different paths in `fetchFeedPage`: flash sales make it a search, while
// a kind alone stays with the feed.
const Loader<std::vector<PublicationModel>> flashSalesProvider{
    [](Ref ref) { return firstFew(ref, {.isFlashOnly = true}); }};
const Loader<std::vector<PublicationModel>> arrivalsProvider{
    [](Ref ref) { return firstFew(ref, {.kinds = {TypeAnnonce::arrivage}}); }};
