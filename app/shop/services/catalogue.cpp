/*
 * Reads the product catalogue page by page, searches it and creates products in it. One loader
 * holds the catalogue as a whole, while searches ask the service directly with their text. A new
 * product goes through recordOnce, with a likeness that tells it from others of its name, and is
 * then added to the loaded catalogue where that is possible.
 */
#include "app/shop/services/catalogue.h"

#include "app/core/paged_list.h"
#include "app/core/write_once.h"

constexpr auto productsPath = "/catalogue/produits";
// Together these limit the loaded catalogue to 30 × 100 = 3000 products, and isWhole counts on
// both.
constexpr qint64 pageSize = 100, mostPages = 30;

using Products = PageModel<ProduitModel>;

static Task<Products> fetchProducts(ApiClient client, qint64 page, QString search) {
    return client.get<Products>(productsPath, {{"page", page}, {"par_page", pageSize}, {"q", search}});
}

const Loader<std::vector<ProduitModel>> catalogueProvider{[](Ref ref) -> Task<std::vector<ProduitModel>> {
    const ApiClient client = ref.watch(apiClientProvider);
    const PageSource<ProduitModel> pages = [=](qint64 page) { return fetchProducts(client, page, {}); };
    co_return (co_await allPages<ProduitModel>(pages, mostPages)).elements;
}};

// Asks for the first page only, so a broad text can match more products than it gives.
Task<std::vector<ProduitModel>> searchCatalogue(Providers providers, QString text) {
    co_return (co_await fetchProducts(ApiClient{providers}, 1, text)).elements;
}

Task<std::optional<ProduitModel>> findInCatalogue(Providers providers, QString text,
                                                  std::function<bool(const ProduitModel&)> isWanted) {
    const ApiClient client{providers};
    // The function returns its task without being a coroutine, so its own variables may be gone
    // when a page is fetched. The lambda therefore holds copies of the client and the text.
    const PageSource<ProduitModel> pages = [=](qint64 page) { return fetchProducts(client, page, text); };
    return findInPages(pages, std::move(isWanted));
}

// Judges by the size alone: 2999 products are whole, while 3000 count as cut off even if there
// happen to be no more.
bool isWhole(const std::vector<ProduitModel>& catalogue) { return qint64(catalogue.size()) < mostPages * pageSize; }

Task<std::optional<qint64>> categoryOf(Providers providers, Rayon kind) {
    const Json answer = co_await ApiClient{providers}.getJson("/catalogue/categories");
    // A category whose id isn't a number is passed over, as it couldn't be read as one below.
    // Without a match the result is empty.
    for (const Json& category : objectsIn(jsonAt(answer, "data")))
        if (looseText(jsonAt(category, "slug")) == nameOf(kind) && jsonAt(category, "id").is_number())
            co_return category["id"].get<qint64>();
    co_return std::nullopt;
}

// --- New products

static Likeness likeness(const NewProduct& typed, const ProduitModel& found) {
    // The typed name is trimmed because it is sent that way, and case is ignored. The same name
    // with 128 instead of 256 of storage is only Similar; two products without storage agree.
    if (found.nom.compare(typed.name.trimmed(), Qt::CaseInsensitive) != 0) return Likeness::None;
    const auto storage = typed.storage ? std::optional{typed.storage->stockage} : std::nullopt;
    const bool isSame = found.stockage == storage && found.suiviImei == typed.hasDeviceNumbers;
    return isSame ? Likeness::Unmistakable : Likeness::Similar;
}

// A large catalogue isn't read again for a single model.
static void addToCatalogue(const Providers& providers, const ProduitModel& created) {
    const auto* known = providers.peek(catalogueProvider);
    // A list that is missing or still loading can't simply be extended: a load that began before
    // the product was created could replace the list without it. In those cases it is invalidated
    // instead.
    const bool isGood = known && known->hasData() && !known->isLoading && providers.isOwnerHere();
    if (!isGood) return providers.invalidate(catalogueProvider);
    std::vector<ProduitModel> all = **known;
    // The product may be one that an earlier attempt created, and so be in the list already.
    if (std::ranges::find(all, created.id, &ProduitModel::id) == all.end()) all.push_back(created);
    providers.setData(catalogueProvider, std::move(all));
}

Task<ProduitModel> createProduct(Providers providers, NewProduct product) {
    const auto& storage = product.storage;
    const Json body = withoutEmpty({{"nom", product.name.trimmed()},
                                    {"marque", product.brand},
                                    {"stockage", storage ? Json(storage->stockage) : Json()},
                                    {"unite_stockage", storage ? Json(storage->unite) : Json()},
                                    {"categorie_id", product.categoryId},
                                    {"suivi_imei", product.hasDeviceNumbers}});
    const auto send = [=] { return ApiClient{providers}.outsideShopData().post<ProduitModel>(productsPath, body); };
    // The query narrows the search for an earlier attempt to the typed name, which spares reading
    // the whole catalogue.
    ProduitModel created = co_await recordOnce<ProduitModel>(
        providers, {.path = productsPath,
                    .likeness = [=](const ProduitModel& found) { return likeness(product, found); },
                    .text = formatProductLabel,
                    .begun = product.begun,
                    .send = send,
                    .query = {{"par_page", pageSize}, {"q", product.name.trimmed()}}});
    addToCatalogue(providers, created);
    co_return created;
}

Task<ProduitModel> createRecognisedProduct(Providers providers, TacRecognition model,
                                           std::optional<TacRecognition::Capacity> storage) {
    const NewProduct product{
        .name = model.modele.value_or(QString{}), .brand = model.marque.value_or(QString{}), .storage = storage};
    ProduitModel created = co_await createProduct(providers, product);
    // Only the returned product gets these colours. They aren't sent to the service, and
    // createProduct has by then put the product into the catalogue without them.
    if (created.couleurs.isEmpty()) created.couleurs = model.couleurs;
    co_return created;
}
