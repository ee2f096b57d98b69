#include "app/shop/services/catalogue.h"

#include "app/core/lost_writes.h"
#include "app/core/paged_list.h"

namespace {

constexpr auto productsPath = "/catalogue/produits";
constexpr qint64 pageSize = 100, mostPages = 30;

ApiClient client(const Providers& providers) { return providers.read(apiClientProvider).aside(); }

Json queryFor(const QString& search, qint64 page) {
    return {{"page", page}, {"par_page", pageSize}, {"q", search.isEmpty() ? Json() : Json(search)}};
}

PageModel<ProduitModel> pageIn(Json answer) {
    return parsePaginatedPage<ProduitModel>(pageEnvelope(std::move(answer)));
}

Task<PageModel<ProduitModel>> fetchProductsPage(ApiClient client, QString search, qint64 page) {
    co_return pageIn(co_await client.getJson(productsPath, queryFor(search, page)));
}

}  // namespace

const Loader<std::vector<ProduitModel>, QString> catalogueProvider{
    [](Ref ref, QString search) -> Task<std::vector<ProduitModel>> {
        const ApiClient client = ref.watch(apiClientProvider);
        const PageSource<ProduitModel> pages = [=](qint64 page) { return fetchProductsPage(client, search, page); };
        co_return (co_await allPages<ProduitModel>(pages, mostPages)).elements;
    }};

const Loader<QHash<QString, qint64>> categoryIdsProvider{[](Ref ref) -> Task<QHash<QString, qint64>> {
    const ApiClient client = ref.watch(apiClientProvider);
    const Json answer = co_await client.getJson("/catalogue/categories");
    QHash<QString, qint64> ids;
    for (const Json& category : objectsIn(jsonAt(answer, "data")))
        if (const auto slug = looseText(jsonAt(category, "slug")); slug && jsonAt(category, "id").is_number())
            ids[*slug] = category["id"].get<qint64>();
    co_return QHash<QString, qint64>{std::move(ids)};
}};

// --- New products

namespace {

Task<ProduitModel> postProduct(Providers providers, Json body) {
    const Json answer = co_await client(providers).post(productsPath, std::move(body));
    co_return readRecord<ProduitModel>(jsonAt(answer, "data"));
}

Task<std::vector<ProduitModel>> namesakes(Providers providers, QString name) {
    co_return pageIn(co_await client(providers).getFresh(productsPath, queryFor(name, 1))).elements;
}

Likeness likeness(const NewProduct& typed, const ProduitModel& found) {
    if (found.nom.compare(typed.name.trimmed(), Qt::CaseInsensitive) != 0) return Likeness::None;
    const auto storage = typed.storage ? std::optional{typed.storage->stockage} : std::nullopt;
    const bool isSame = found.stockage == storage && found.suiviImei == typed.hasDeviceNumbers;
    return isSame ? Likeness::Full : Likeness::Some;
}

}  // namespace

Task<ProduitModel> createProduct(Providers providers, NewProduct product) {
    Json body = {{"nom", product.name.trimmed()}};
    if (!product.brand.isEmpty()) body["marque"] = product.brand;
    if (product.storage) {
        body["stockage"] = product.storage->stockage;
        body["unite_stockage"] = product.storage->unite;
    }
    if (product.categoryId) body["categorie_id"] = *product.categoryId;
    body["suivi_imei"] = product.hasDeviceNumbers;
    ProduitModel created = co_await recordOnce<ProduitModel>(
        providers, {.place = productsPath,
                    .send = [=] { return postProduct(providers, body); },
                    .latest = [=] { return namesakes(providers, product.name.trimmed()); },
                    .likeness = [=](const ProduitModel& found) { return likeness(product, found); },
                    .text = formatProductLabel,
                    .begun = product.begun});
    providers.invalidate(catalogueProvider, QString{});
    co_return ProduitModel{std::move(created)};
}

Task<ProduitModel> createRecognisedProduct(Providers providers, TacRecognition model,
                                           std::optional<TacRecognition::Capacity> storage) {
    const NewProduct product{
        .name = model.modele.value_or(QString{}), .brand = model.marque.value_or(QString{}), .storage = storage};
    ProduitModel created = co_await createProduct(providers, product);
    if (created.couleurs.isEmpty()) created.couleurs = model.couleurs;
    co_return ProduitModel{std::move(created)};
}
