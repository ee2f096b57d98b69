#include "app/network/services/shops.h"

#include "app/core/lost_writes.h"
#include "app/core/my_shops.h"
#include "app/core/paged_list.h"

namespace {

using Shops = std::vector<BoutiqueModel>;

QString pathOf(qint64 shop) { return QString{"/boutiques/%1"}.arg(shop); }

}  // namespace

const Loader<VitrineModel, qint64> shopPageProvider{
    [](Ref ref, qint64 shop) { return ref.watch(apiClientProvider).get<VitrineModel>(pathOf(shop)); }};

const Loader<std::optional<VitrineModel>> showcaseProvider{[](Ref ref) -> Task<std::optional<VitrineModel>> {
    const ApiClient client = ref.watch(apiClientProvider);
    if (ref.read(myShopsProvider).hasFailed()) ref.invalidate(myShopsProvider);
    const std::optional<BoutiqueModel> shop = co_await ref.load(myShopProvider);
    ref.watch(myShopIdProvider);
    if (!shop) co_return std::nullopt;
    co_return co_await client.get<VitrineModel>(pathOf(shop->id));
}};

namespace {

std::vector<FormPart> formOf(const BoutiqueModel& shop, const ShopImages& images) {
    const auto text = [](const char* key, const std::optional<QString>& text) {
        return FormPart{key, text.value_or(QString{})};
    };
    std::vector<FormPart> form{{"_method", "PUT"},
                               {"nom", shop.nom},
                               text("telephone", shop.telephone),
                               text("adresse", shop.adresse),
                               text("ville", shop.ville),
                               text("quartier", shop.quartier),
                               {"stock_visible", shop.stockVisible ? "1" : "0"}};
    const auto add = [&form](const char* key, std::optional<FormPart> photo) {
        if (!photo) return;
        photo->key = key;
        form.push_back(*std::move(photo));
    };
    add("logo", images.logo);
    add("couverture", images.cover);
    return form;
}

}  // namespace

Task<void> saveShop(Providers providers, BoutiqueModel shop, ShopImages images) {
    co_await ApiClient{providers}.postMultipart(pathOf(shop.id), formOf(shop, images));
    showChange(providers, showcaseProvider, {}, [&shop](std::optional<VitrineModel>& page) {
        if (page && page->boutique.id == shop.id) page->boutique = shop;
    });
    showChange(providers, myShopsProvider, {}, [&shop](Shops& shops) {
        const auto known = std::ranges::find(shops, shop.id, &BoutiqueModel::id);
        if (known != shops.end()) *known = shop;
    });
}

namespace {

BoutiqueModel shopIn(const Json& answer) {
    const auto id = wholeNumber(jsonAt(jsonAt(answer, "data"), "id"));
    if (!id) throw JsonFailure{"the new shop has no identifier"};
    return {.id = *id};
}

}  // namespace

Task<BoutiqueModel> createShop(Providers providers, NewShop shop) {
    shop.name = shop.name.trimmed();
    shop.address = shop.address.trimmed();
    const auto likeness = [shop](const BoutiqueModel& found) {
        if (found.nom != shop.name) return Likeness::None;
        return found.adresse.value_or(QString{}) == shop.address ? Likeness::Full : Likeness::Some;
    };
    Json body = {{"nom", shop.name}};
    if (!shop.address.isEmpty()) body["adresse"] = shop.address;
    const BoutiqueModel opened =
        co_await recordOnce<BoutiqueModel>(providers, {.path = "/boutiques",
                                                       .body = body,
                                                       .likeness = likeness,
                                                       .text = [](const BoutiqueModel& found) { return found.nom; },
                                                       .begun = shop.begun,
                                                       .read = shopIn,
                                                       .listedAt = "/boutiques/miennes"});
    providers.invalidate(myShopsProvider);
    co_return BoutiqueModel{.id = opened.id, .nom = shop.name};
}

bool mayOpenShop(const std::optional<SessionModel>& session) {
    return session && !session->hasAccessList() && !session->utilisateur.isAdministrator();
}
