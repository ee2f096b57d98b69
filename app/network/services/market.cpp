/*
 * Loads what the network's shops hold, sell and ask for, and puts shop figures into the user's
 * notation. The loaders watch the API client, directly or through a helper, so that they load
 * again when it changes. mayRead decides from the session which parts of the day's news are open
 * to the user. The functions at the end work on a shop record or a number alone and ask for
 * nothing.
 */
#include "app/network/services/market.h"

#include "app/core/paged_list.h"
#include "app/kit/text_format.h"

const Loader<std::vector<StockHolderRow>, QString> stockHoldersProvider{
    [](Ref ref, QString model) -> Task<std::vector<StockHolderRow>> {
        const ApiClient client = ref.watch(apiClientProvider);
        const QString search = model.trimmed();
        // The length is checked after trimming, so a single letter among spaces sends no request
        // and gives an empty list.
        if (search.size() < 2) co_return std::vector<StockHolderRow>{};
        co_return co_await client.get<std::vector<StockHolderRow>>("/marketplace/qui-a", {{"q", search}});
    }};

const Loader<std::vector<MarqueCatalogue>> brandsProvider{[](Ref ref) -> Task<std::vector<MarqueCatalogue>> {
    const ApiClient client = ref.watch(apiClientProvider);
    auto brands = co_await client.get<std::vector<MarqueCatalogue>>("/catalogue/marques");
    // A brand with a blank name would be an empty entry in a list of choices.
    std::erase_if(brands, [](const MarqueCatalogue& brand) { return brand.nom.trimmed().isEmpty(); });
    co_return brands;
}};

const Loader<MarcheModel> marketProvider{
    [](Ref ref) { return ref.watch(apiClientProvider).get<MarcheModel>("/marketplace/marche"); }};

const Loader<TendancesReseau> trendsProvider{[](Ref ref) -> Task<TendancesReseau> {
    const ApiClient client = ref.watch(apiClientProvider);
    co_return readTendances(jsonAt(co_await client.getJson("/marketplace/tendances"), "data"));
}};

// This is not a coroutine itself: ref is watched before the task is returned, so the reference to
// it is not needed afterwards.
static Task<std::vector<BoutiqueModel>> someShops(Ref& ref, const QString& path, int limit) {
    return ref.watch(apiClientProvider).get<std::vector<BoutiqueModel>>(path, {{"limite", limit}});
}

const Loader<std::vector<BoutiqueModel>> topShopsProvider{
    [](Ref ref) { return someShops(ref, "/classements/boutiques", 5); }};
const Loader<std::vector<BoutiqueModel>> suggestedShopsProvider{[](Ref ref) -> Task<std::vector<BoutiqueModel>> {
    try {
        co_return co_await someShops(ref, "/marketplace/suggestions", 6);
    } catch (...) {
        qDebug().noquote() << "Le rayon « Boutiques à suivre » n’a pas pu être chargé :"
                           << failureText(std::current_exception());
        // The failure is only noted here. Passing it on keeps the loader in its failed state
        // instead of showing an empty list.
        throw;
    }
}};

bool mayRead(SectionMarche section, const std::optional<SessionModel>& session) {
    // Without a session, or with one that has no access list, nothing is held back. With a list,
    // demandes needs publications or stock, prix needs ventes or publications, and the remaining
    // sections are refused.
    if (!session || !session->hasAccessList()) return true;
    const auto has = [&session](const char* module) { return session->hasModuleAccess(module); };
    if (section == SectionMarche::demandes) return has("publications") || has("stock");
    return section == SectionMarche::prix && (has("ventes") || has("publications"));
}

const Provider<ShopSearch> shopSearchProvider{nothingChosen<ShopSearch>};

const Loader<PageModel<BoutiqueModel>, ShopSearch> directoryProvider{[](Ref ref, ShopSearch search) {
    const Json query = {{"page", 1}, {"q", search.name.trimmed()}, {"ville", search.town.trimmed()}};
    return watchShopData(ref).get<PageModel<BoutiqueModel>>("/boutiques", query);  // the user's own are among them
}};

ShopFigures figuresOf(const BoutiqueModel& shop) {
    // The nested statistics win as a whole and are not mixed with the flat fields. Those have no
    // counterpart for listings and followers, which then stay 0.
    if (const auto& told = shop.statistiques)
        return {told->nombrePublications, told->nombreAbonnes, told->nombreVentes, told->nombreAvis, told->noteMoyenne};
    return {.sales = shop.nombreVentesPlat.value_or(0),
            .reviews = shop.nombreAvisPlat.value_or(0),
            .rating = shop.noteMoyennePlate.value_or(0)};
}

QString addressOf(const BoutiqueModel& shop) { return joinKnown({shop.quartier, shop.ville}, ", "); }

// One decimal with a comma: 4.56 gives 4,6 and 5 gives 5,0.
QString ratingText(double rating) { return QString::number(rating, 'f', 1).replace('.', ','); }

QString shortCount(qint64 count) {
    if (count < 1000) return formatCount(double(count));
    const bool isMillions = count >= 1'000'000;
    // Below ten units one decimal is kept, above that none: 1 500 gives 1,5 k, 12 345 gives 12 k
    // and 2 000 000 gives 2 M.
    const double value = double(count) / (isMillions ? 1e6 : 1e3);
    QString number = value < 10 ? QString::number(value, 'f', 1) : QString::number(std::round(value), 'f', 0);
    // Has to run before the point becomes a comma. It also covers rounding up: 9 999 is formatted
    // as 10.0 and ends as 10 k.
    if (number.endsWith(".0")) number.chop(2);
    // The narrow no-break space keeps the number and its unit on one line.
    return number.replace('.', ',') + QChar{0x202F} + (isMillions ? "M" : "k");
}
