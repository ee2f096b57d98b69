#include "app/shop/services/suppliers.h"

#include "app/core/api_client.h"
#include "app/shop/services/stock.h"

const Loader<QStringList> stockSupplierNamesProvider{[](Ref ref) -> Task<QStringList> {
    ref.watch(selectedStockIdProvider);
    const ApiClient client = watchShopData(ref);
    const std::optional<StockModel> stock = co_await ref.load(selectedStockProvider);
    QStringList names;
    if (!stock) co_return names;
    const Json answer = co_await client.getJson(QString{"/stocks/%1/fournisseurs"}.arg(stock->id));
    if (const Json& told = jsonAt(answer, "data"); told.is_array())
        for (const Json& name : told) names += jsonText(name);
    co_return QStringList{std::move(names)};
}};
