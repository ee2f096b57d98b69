/*
 * Loads shop pages and lets the user open a shop or change their own. Saving compares the typed
 * values with those shown and with the service's present ones, sends the result as a form, and
 * writes it into the cached showcase and shop list. The shop list is then loaded again, whether or
 * not the saving succeeded. Opening goes through recordOnce, which gets a test for shops that look
 * like the new one.
 */
#include "app/network/services/shops.h"

#include <QScopeGuard>

#include "app/core/my_shops.h"
#include "app/core/paged_list.h"
#include "app/core/write_once.h"
#include "app/network/services/marks.h"
#include "app/records/edits.h"

using Shops = std::vector<BoutiqueModel>;

constexpr auto myShopsPath = "/boutiques/miennes";
static QString pathOf(qint64 shop) { return QString{"/boutiques/%1"}.arg(shop); }

const Loader<VitrineModel, qint64> shopPageProvider{[](Ref ref, qint64 shop) -> Task<VitrineModel> {
    const ApiClient client = ref.watch(apiClientProvider);
    const VitrineModel page = co_await client.get<VitrineModel>(pathOf(shop));
    // A load that has been overtaken by a newer one must not put its older mark over the newer.
    if (ref.isCurrent()) noteMark(ref, followOf(page));
    co_return page;
}};

const Loader<std::optional<VitrineModel>> showcaseProvider{[](Ref ref) -> Task<std::optional<VitrineModel>> {
    const ApiClient client = ref.watch(apiClientProvider);
    // A failed shop list is dropped first, so that the load below tries again instead of meeting
    // the old failure.
    if (ref.read(myShopsProvider).hasFailed()) ref.invalidate(myShopsProvider);
    const std::optional<BoutiqueModel> shop = co_await ref.load(myShopProvider);
    // The showcase is loaded again when another shop is chosen, also when there is none now.
    ref.watch(myShopIdProvider);
    if (!shop) co_return std::nullopt;
    co_return co_await client.get<VitrineModel>(pathOf(shop->id));
}};

namespace {

// The content of a shop's form.
Json factsOf(const BoutiqueModel& shop) {
    // A missing text and an empty one become the same, so clearing a field that was never filled
    // is no change.
    const auto text = [](const std::optional<QString>& known) { return known.value_or(QString{}); };
    return {{"nom", shop.nom},           {"telephone", text(shop.telephone)},  {"adresse", text(shop.adresse)},
            {"ville", text(shop.ville)}, {"quartier", text(shop.quartier)},    {"stock_visible", shop.stockVisible},
            {"logo", text(shop.logo)},   {"couverture", text(shop.couverture)}};
}

// Takes the shop from a freshly fetched list of the user's shops, matched against the one shown.
Task<Json> factsNow(Providers providers, BoutiqueModel shown) {
    co_return factsOf(newestOf(shown, co_await ApiClient{providers}.getFresh<Shops>(myShopsPath)));
}

// The form goes out as a POST and names the real method in its _method field. The facts are a
// copy, so removing keys here doesn't touch what saveShop shows afterwards.
Task<void> postShop(Providers providers, QString path, Json facts, ShopImages images) {
    std::vector<FormPart> form{{"_method", "PUT"}};
    // The key is removed even without a new image, so neither the present image's text nor the
    // newImage mark is sent as a field. An image that isn't given is thus not mentioned at all.
    const auto add = [&](const char* key, std::optional<FormPart> image) {
        facts.erase(key);
        if (!image) return;
        image->key = key;
        form.push_back(*std::move(image));
    };
    add("logo", images.logo);
    add("couverture", images.cover);
    // Booleans need "1" and "0" in a form: stock_visible = true is sent as "1".
    for (const auto& [key, fact] : facts.items())
        form.push_back({QString::fromStdString(key), fact == true ? "1" : fact == false ? "0" : jsonText(fact)});
    co_await ApiClient{providers}.postMultipart(path, std::move(form));
}

}  // namespace

Task<void> saveShop(Providers providers, BoutiqueModel shown, BoutiqueModel typed, ShopImages images) {
    const QString path = pathOf(shown.id);
    // Set up before the wait, so it also runs when the saving throws. On success it runs last,
    // after the cached shops have been changed.
    const auto readAgain = qScopeGuard([=] { providers.invalidate(myShopsProvider); });  // it may be saved all the same
    Json wanted = factsOf(typed);
    // The mark differs from the text shown, so a new logo counts as a change even if nothing else
    // was typed.
    if (images.logo) wanted["logo"] = newImage;
    if (images.cover) wanted["couverture"] = newImage;
    const Json facts = co_await editOnce(
        providers, {.write = {"PUT", path},
                    .typed = wanted,
                    .shown = factsOf(shown),
                    .now = [=] { return factsNow(providers, shown); },
                    .send = [=](Json facts, const Json&) { return postShop(providers, path, facts, images); }});
    // Lays the saved facts over the cached record by way of JSON, which keeps the fields that the
    // form doesn't have. A new image is skipped, as its address is only known once the shop is
    // read again.
    const auto show = [&](BoutiqueModel& shop) {
        Json saved = writeRecord(shop);
        for (const auto& [key, fact] : facts.items())
            if (fact != newImage) saved[key] = fact;
        shop = readRecord<BoutiqueModel>(saved);
    };
    // The showcase may hold another of the user's shops by now, hence the comparison of ids.
    showChange(providers, showcaseProvider, {}, [&](std::optional<VitrineModel>& page) {
        if (page && page->boutique.id == shown.id) show(page->boutique);
    });
    showChange(providers, myShopsProvider, {}, [&](Shops& shops) {
        const auto known = std::ranges::find(shops, shown.id, &BoutiqueModel::id);
        if (known != shops.end()) show(*known);
    });
}

// Only the identifier is taken from the answer; without a whole number at data.id it throws, since
// such a shop couldn't be addressed.
static BoutiqueModel shopIn(const Json& answer) {
    const auto id = wholeNumber(jsonAt(jsonAt(answer, "data"), "id"));
    if (!id) throw JsonFailure{"the new shop has no identifier"};
    return {.id = *id};
}

Task<BoutiqueModel> createShop(Providers providers, NewShop shop) {
    shop.name = shop.name.trimmed();
    shop.address = shop.address.trimmed();
    // The name must be equal to the letter. The address then decides: the same one, or none on
    // both sides, is unmistakable, and a different one only similar.
    const auto likeness = [shop](const BoutiqueModel& found) {
        if (found.nom != shop.name) return Likeness::None;
        return found.adresse.value_or(QString{}) == shop.address ? Likeness::Unmistakable : Likeness::Similar;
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
                                                       .listedAt = myShopsPath});
    providers.invalidate(myShopsProvider);
    // Holds just the id and the name; the other fields come with the reloaded list.
    co_return BoutiqueModel{.id = opened.id, .nom = shop.name};
}

// Refused without a session, with an access list and to administrators.
bool mayOpenShop(const std::optional<SessionModel>& session) {
    return session && !session->hasAccessList() && !session->utilisateur.isAdministrator();
}
