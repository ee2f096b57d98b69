#include "app/network/services/market.h"

#include "app/records/value.h"

const Loader<std::vector<StockHolderRow>, QString> stockHoldersProvider{
    [](Ref ref, QString model) -> Task<std::vector<StockHolderRow>> {
        const ApiClient client = ref.watch(apiClientProvider);
        const QString search = model.trimmed();
        if (search.size() < 2) co_return std::vector<StockHolderRow>{};
        co_return co_await client.get<std::vector<StockHolderRow>>("/marketplace/qui-a", {{"q", search}});
    }};

const Loader<std::vector<MarqueCatalogue>> brandsProvider{[](Ref ref) -> Task<std::vector<MarqueCatalogue>> {
    const ApiClient client = ref.watch(apiClientProvider);
    auto brands = co_await client.get<std::vector<MarqueCatalogue>>("/catalogue/marques");
    std::erase_if(brands, [](const MarqueCatalogue& brand) { return brand.nom.trimmed().isEmpty(); });
    co_return std::vector<MarqueCatalogue>{std::move(brands)};
}};
