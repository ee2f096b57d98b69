#include "app/network/services/market.h"

#include "app/records/value.h"

const Loader<std::vector<StockHolderRow>, QString> stockHoldersProvider{
    [](Ref ref, QString model) -> Task<std::vector<StockHolderRow>> {
        const ApiClient client = ref.watch(apiClientProvider);
        std::vector<StockHolderRow> holders;
        if (const QString search = model.trimmed(); search.size() >= 2)
            holders = readValue<std::vector<StockHolderRow>>(
                          co_await client.getJson("/marketplace/qui-a", {{"q", search}}), "data")
                          .value_or(std::vector<StockHolderRow>{});
        co_return std::vector<StockHolderRow>{std::move(holders)};
    }};
