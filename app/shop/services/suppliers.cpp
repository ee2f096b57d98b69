#include "app/shop/services/suppliers.h"

#include "app/core/lost_writes.h"
#include "app/records/page.h"
#include "app/shop/services/stock.h"

namespace {

constexpr auto suppliersPath = "/fournisseurs";

QString pathOf(qint64 id) { return QString{"%1/%2"}.arg(suppliersPath).arg(id); }

}  // namespace

Fields Supplier::fields() const {
    return {"Supplier",
            {{"id", id, required},
             {"nom", nom, jsonText},
             {"telephone", telephone, jsonText},
             {"entrees", entrees, looseWholeNumber},
             {"appareils", appareils, looseWholeNumber},
             {"montant", montant, looseWholeNumber},
             {"dernier_achat", dernierAchat, looseDate}}};
}

const Loader<std::vector<Supplier>, QString> suppliersProvider{[](Ref ref, QString search) {
    return watchShopData(ref).get<std::vector<Supplier>>(suppliersPath, {{"q", search}});
}};

const Loader<QStringList> stockSupplierNamesProvider{[](Ref ref) -> Task<QStringList> {
    const ApiClient client = watchShopData(ref);
    const std::optional<StockModel> stock = co_await ref.watchLoaded(selectedStockProvider);
    QStringList names;
    if (!stock) co_return names;
    const Json answer = co_await client.getJson(QString{"/stocks/%1/fournisseurs"}.arg(stock->id));
    if (const Json& told = jsonAt(answer, "data"); told.is_array())
        for (const Json& name : told) names += jsonText(name);
    co_return QStringList{std::move(names)};
}};

namespace {

Likeness likeness(const SupplierEntry& typed, const Supplier& found) {
    if (found.nom != typed.name.trimmed()) return Likeness::None;
    return found.telephone.value_or(QString{}) == typed.phone.trimmed() ? Likeness::Full : Likeness::Some;
}

QString described(const Supplier& supplier) {
    return supplier.telephone ? supplier.nom + " · " + *supplier.telephone : supplier.nom;
}

}  // namespace

Task<void> saveSupplier(Providers providers, SupplierEntry entry, std::optional<qint64> id) {
    const QString name = entry.name.trimmed(), phone = entry.phone.trimmed();
    const Json body = {{"nom", name}, {"telephone", phone.isEmpty() ? Json() : Json(phone)}};
    if (id)
        co_await sendUnread(providers, {"PUT", pathOf(*id), body});
    else
        co_await recordOnce<Supplier>(providers,
                                      {.path = suppliersPath,
                                       .body = body,
                                       .likeness = [=](const Supplier& found) { return likeness(entry, found); },
                                       .text = described,
                                       .begun = entry.begun,
                                       .isTold = false,
                                       .query = {{"q", name}}});
}

Task<void> deleteSupplier(Providers providers, Supplier supplier) {
    return deleteOnce(providers, pathOf(supplier.id), isGoneFrom<Supplier>(providers, suppliersPath, supplier.id));
}
