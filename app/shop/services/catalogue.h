#pragma once

#include "app/core/api_client.h"
#include "app/records/stock.h"

// The models and articles that shops know by name.

extern const Loader<std::vector<ProduitModel>> catalogueProvider;  // of a large one only the beginning
bool isWhole(const std::vector<ProduitModel>& catalogue);
Task<std::vector<ProduitModel>> searchCatalogue(Providers providers, QString text);  // the first that fit, as it is now
Task<std::optional<ProduitModel>> findInCatalogue(Providers providers, QString text,  // among all that fit
                                                  std::function<bool(const ProduitModel&)> isWanted);

Task<std::optional<qint64>> categoryOf(Providers providers, Rayon kind);  // on the service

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
