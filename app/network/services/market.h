#pragma once

#include "app/core/api_client.h"
#include "app/records/listings.h"

// News of the network: what other shops offer, look for and sell.

extern const Loader<std::vector<StockHolderRow>, QString> stockHoldersProvider;  // who has a model, by its label
extern const Loader<std::vector<MarqueCatalogue>> brandsProvider;

extern const Loader<MarcheModel> marketProvider;      // today, for the shop worked in
extern const Loader<TendancesReseau> trendsProvider;  // of the season
extern const Loader<std::vector<BoutiqueModel>> topShopsProvider, suggestedShopsProvider;

// Whether the user may read this part of the day's news: an employee reads those that their work needs.
bool mayRead(SectionMarche section, const std::optional<SessionModel>& session);

// The first shops of the network, in the service's order: by what their name and their town are searched for.
struct ShopSearch {
    QString name = {}, town = {};
    bool operator==(const ShopSearch&) const = default;
};
extern const Provider<ShopSearch> shopSearchProvider;
extern const Loader<PageModel<BoutiqueModel>, ShopSearch> directoryProvider;

// A shop's figures, whichever way its record tells them.
struct ShopFigures {
    qint64 listings = 0, followers = 0, sales = 0, reviews = 0;
    double rating = 0;
};
ShopFigures figuresOf(const BoutiqueModel& shop);
QString addressOf(const BoutiqueModel& shop);  // Médina, Dakar
QString ratingText(double rating);             // 4,6
QString shortCount(qint64 count);              // 1,5 k
