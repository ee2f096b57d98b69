#pragma once

#include "app/core/api_client.h"
#include "app/records/stock.h"

// The models and articles that shops know by name.

// By search text; all for an empty one. Of a catalogue that isn't whole only the beginning is loaded.
extern const Loader<std::vector<ProduitModel>, QString> catalogueProvider;
bool isWhole(const std::vector<ProduitModel>& catalogue);

extern const Loader<QHash<QString, qint64>> categoryIdsProvider;  // by slug

struct NewProduct {
    QString name, brand = {};
    std::optional<TacRecognition::Capacity> storage = {};
    std::optional<qint64> categoryId = {};
    bool hasDeviceNumbers = true;
    std::optional<DateTime> begun = {};  // when the form was opened
};
Task<ProduitModel> createProduct(Providers providers, NewProduct product);

// The recognised model in one of its capacities.
Task<ProduitModel> createRecognisedProduct(Providers providers, TacRecognition model,
                                           std::optional<TacRecognition::Capacity> storage);
