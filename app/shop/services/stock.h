#pragma once

#include <QHash>

#include "app/core/api_client.h"
#include "app/kit/stock_kinds.h"
#include "app/records/sales.h"
#include "engine/views/view.h"

// The goods in the shop's depots. All screens look at the same depot.

extern const Loader<std::vector<StockModel>> stocksProvider;
extern const Provider<std::optional<qint64>> selectedStockIdProvider;  // the one picked, if any
extern const Loader<std::optional<StockModel>> selectedStockProvider;  // the one looked at; none in a shop without
QString otherDepot(const Context& page);  // the name of the one looked at, when it isn't the shop's own
QString depotNote(const Context& page);   // "Dépôt : Réserve", for whatever acts on it

// --- to sell from: the whole depot, whatever the stock screens are narrowed to

struct SellableArticle {
    ArticleStockModel article;  // with its product
    QString label;
    QString searchText;  // of its label and brand, prepared once
    Rayon kind;
    bool operator==(const SellableArticle&) const = default;
};
using SellableArticles = std::vector<std::shared_ptr<const SellableArticle>>;
using UsualPrices = QHash<qint64, qint64>;  // by product

struct StockToSell {
    SellableArticles articles;  // by label
    SellableArticles all;       // also what is sold out, as the service lists it
    UsualPrices prices;
    qint64 depot = 0, references = 0;  // that the depot has
    bool hasMore = false;              // the depot holds more than is loaded
    bool operator==(const StockToSell& other) const;
};
extern const Loader<StockToSell> stockToSellProvider;

// The same, with all that has come by now: a large stock takes long to load. The first time, articles stand as they
// came.
extern const Provider<StockToSell> stockInHandProvider;

// Tells which goods the shop's last change was about, so that only they are read again of the stock to sell from. Those
// in it need no name. Where nobody tells, the journal of movements does.
void noteChanged(const Providers& providers, std::vector<ProduitModel> goods);

// Articles found by the service, for where the stock isn't all in hand.
extern const Loader<SellableArticles, QString> articlesFoundProvider;

SellableArticles articlesMatching(const QString& search, std::optional<Rayon> kind, const SellableArticles& articles);
std::map<Rayon, int> countByKind(const SellableArticles& articles);
UsualPrices usualPrices(const Providers& providers);  // those known by now

// --- as the stock screens show it

struct StockFilters {
    QString search;
    FiltreStock state = FiltreStock::tout;
    std::optional<MarqueProduitModel> brand;
    bool operator==(const StockFilters&) const = default;
};
extern const Provider<StockFilters> stockFiltersProvider;  // beside shownStockKindProvider
extern const Provider<bool> showsMovementsProvider;        // instead of the stock

// For ways that lead there: all that there is of a kind or in a state, whatever was open or searched before.
void showStockOf(const Providers& providers, std::optional<Rayon> kind, FiltreStock state = FiltreStock::tout);

struct BrandCount {
    MarqueProduitModel brand;
    int references = 0;
    bool operator==(const BrandCount&) const = default;
};
struct StockTotals {
    std::optional<double> units = {}, valueAtCost = {}, belowThreshold = {}, references = {};  // once they are known
    bool isTruncated = false;  // the depot holds more than is loaded
    bool operator==(const StockTotals&) const = default;
};
struct ShownStock {
    qint64 depot = 0;
    std::vector<ArticleStockModel> articles;
    StockTotals totals;                               // of these
    std::map<Rayon, qint64> unitsByKind;              // of all that the search found
    std::vector<BrandCount> brands;                   // most references first; none when there is only one
    bool isGrowing() const { return !totals.units; }  // page by page
    bool operator==(const ShownStock&) const = default;
};
extern const Loader<ShownStock> shownStockProvider;
void reloadShownStock(const Providers& providers);  // what is known may be old

// All articles of a kind, also those sold out. The filters of the stock's screens don't count here.
extern const Loader<std::vector<ArticleStockModel>, Rayon> articlesOfKindProvider;

extern const Provider<qint64> stockMovementsPageProvider;
extern const Loader<PageModel<MouvementStockModel>> stockMovementsProvider;

// --- one product in the depot, by its id

extern const Loader<DetailArticleModel, qint64> articleDetailProvider;               // device by device
extern const Loader<std::optional<ArticleStockModel>, qint64> stockArticleProvider;  // with its price and photos
Task<std::optional<ArticleStockModel>> articleInDepot(Providers providers, qint64 depot, ProduitModel product);  // now
extern const Loader<std::vector<MouvementStockModel>, qint64> referenceMovementsProvider;

extern const Loader<std::vector<ArticleStockModel>> stockAlertsProvider;  // what has to be bought again, in any depot

extern const Loader<std::vector<TransferDestination>> transferDestinationsProvider;  // the user's other shops
