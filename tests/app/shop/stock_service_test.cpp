/*
 * Runs the shop's stock, sale and catalogue services against a simulated server and checks both
 * what they hold and how many requests they spend on it. A test changes the server's world,
 * directly or through the services, loads a provider, then compares pieces, prices and counted
 * requests. Within a test the world and the providers carry over from one step to the next, so the
 * order of lines matters, and counts start at the last forgetRequests(). Depot 31 is the first
 * depot, and a page of its stock holds 100 articles. The StockLine tests need no server: they feed
 * form lines to the checks and compare results or refusals.
 */
#include <gmock/gmock.h>
#include <QTest>

#include "app/shop/services/catalogue.h"
#include "app/shop/services/clients.h"
#include "app/shop/services/imei.h"
#include "app/shop/services/sales.h"
#include "app/shop/services/stock.h"
#include "app/shop/services/stock_edits.h"
#include "app/shop/services/stock_line_check.h"
#include "app/shop/services/stock_movements.h"
#include "tests/app/core/core_fixture.h"
#include "tests/service/goods.h"
#include "tests/service/world.h"

using namespace testing;

namespace {

struct StockServiceTest : CoreTest {
    StockServiceTest() { signIn(); }

    server::Shop& shop() { return service.world().shops.front(); }
    StockToSell toSell() { return resultOf(providers.load(stockToSellProvider)); }
    // Sets the filters, or takes back earlier ones when called without, then loads until no page
    // is left to come. The assignment inside the condition keeps the newest state: after a timeout
    // the test counts as failed and gets the partial stock.
    ShownStock shown(const StockFilters& filters = {}) {
        providers.set(stockFiltersProvider, filters);
        ShownStock stock;
        const auto isAllHere = [&] { return !(stock = resultOf(providers.load(shownStockProvider))).isGrowing(); };
        EXPECT_TRUE(QTest::qWaitFor(isAllHere));
        return stock;
    }
    std::optional<qint64> depot() {
        const auto stock = resultOf(providers.load(selectedStockProvider));
        return stock ? std::optional{stock->id} : std::nullopt;
    }
    // Adds `count` references to the first depot.
    void addReferences(int count) {
        for (int i = 0; i < count; ++i) {
            // The id is 10'000 plus the number in the name, so addReferences(250) ends with
            // product 10'249, "Étui n° 249". Each starts with 5 pieces at 3'000, from which later
            // expectations are worked out. Call it once per test, as a second call would repeat
            // the ids.
            const server::Id product = 10'000 + i;
            shop().products.push_back({.id = product, .name = QString{"Étui n° %1"}.arg(i), .price = 3'000});
            shop().stock.push_back({product, shop().depots.front().id, product, 5});
        }
    }
    // Reads what the provider holds at this moment without loading, so toSell() has to run first.
    // What is sold out drops out of that list, hence 0 for a product that isn't found.
    qint64 piecesToSell(qint64 product) {
        const auto& articles = providers.read(stockToSellProvider)->articles;
        const auto isMeant = [product](const auto& each) { return each->article.produitId == product; };
        const auto found = std::ranges::find_if(articles, isMeant);
        return found == articles.end() ? 0 : (*found)->article.quantite;
    }
    // The sale is paid in full at the price that addReferences() gives: 2 pieces cost 6'000. The
    // task is handed back unawaited for tests that expect a refusal or must do something
    // meanwhile; sell() waits for it.
    Task<VenteModel> selling(qint64 product, int pieces) {
        const SaleRequestLine line{.produitId = product, .quantite = pieces, .prixVenteUnitaire = 3'000};
        return recordSale(providers,
                          {.request = {.lignes = {line}, .montantPaye = pieces * 3'000, .modePaiement = "especes"}});
    }
    void sell(qint64 product, int pieces) { resultOf(selling(product, pieces)); }
};

}  // namespace

TEST_F(StockServiceTest, TheDepotLookedAtIsThePickedOneThenTheUsualOne) {
    auto& depots = shop().depots;
    // Once reversed, the list no longer begins with the usual depot, so a choice by mere position
    // would be noticed.
    std::ranges::reverse(depots);
    EXPECT_EQ(depot(), depots[1].id) << "the usual one is the second";
    // Page 3 of one depot's movements means nothing in another, so picking a depot has to bring
    // the page back to 1.
    providers.set(stockMovementsPageProvider, 3);
    providers.set(selectedStockIdProvider, depots[0].id);
    EXPECT_EQ(depot(), depots[0].id);
    EXPECT_EQ(providers.read(stockMovementsPageProvider), 1);
    service.endAllSessions();
    resultOf(refreshSession(providers));
    signIn();
    EXPECT_EQ(depot(), depots[0].id) << "the forms that come back name it";
    // No depot has this id, so the pick is passed over and the usual depot serves again.
    providers.set(selectedStockIdProvider, 999);
    EXPECT_EQ(depot(), depots[1].id);

    // Without a depot the list is empty rather than failed, whereas the detail of an article can't
    // be told and fails with a sentence for the user.
    depots.clear();
    providers.invalidate(stocksProvider);
    EXPECT_EQ(depot(), std::nullopt);
    EXPECT_THAT(shown().articles, IsEmpty());
    EXPECT_EQ(failureOf(providers.load(articleDetailProvider, 1)), "Aucun dépôt n’est configuré.");
}

TEST_F(StockServiceTest, AnotherDepotOrPageShowsNothingOfTheLast) {
    const qint64 product = shop().stock.front().product;
    // Asks one question of five providers that depend on the depot. The answers become 1 or 0 in a
    // vector, so that Each() covers them together and a failure prints which one differs.
    const auto ofAll = [&](const auto& state) {
        return std::vector<int>{
            state(providers.read(shownStockProvider)), state(providers.read(articleDetailProvider, product)),
            state(providers.read(stockArticleProvider, product)),
            state(providers.read(referenceMovementsProvider, product)), state(providers.read(stockMovementsProvider))};
    };
    const auto areKnown = [&] { return ofAll([](const auto& each) { return each.hasData(); }); };
    // Waits until none of the five is loading, whether it ended with data or with a failure, and
    // only then looks at the data.
    const auto areKnownLater = [&] {
        const auto areLoading = [&] { return ofAll([](const auto& each) { return each.isLoading; }); };
        EXPECT_TRUE(QTest::qWaitFor([&] { return std::ranges::count(areLoading(), 1) == 0; }));
        return areKnown();
    };
    EXPECT_THAT(areKnownLater(), Each(1));
    // With these reads refused, data can only be what was there before. That is right as long as
    // the depot stays the same; after the switch it has to be gone at once, and still be gone when
    // the new depot's reads have failed.
    service.failWith(422, "GET /stocks/");
    noteShopDataChange(providers);
    EXPECT_THAT(areKnownLater(), Each(1)) << "old, but of this depot";
    providers.set(selectedStockIdProvider, shop().depots.back().id);
    EXPECT_THAT(areKnown(), Each(0));
    EXPECT_THAT(areKnownLater(), Each(0));

    service.behave();
    // The same rule holds inside one depot. Page 1 is loaded with success first, so that there are
    // rows which could wrongly stay under page 2.
    providers.invalidate(stockMovementsProvider);
    resultOf(providers.load(stockMovementsProvider));
    providers.set(stockMovementsPageProvider, 2);
    EXPECT_FALSE(providers.read(stockMovementsProvider).hasData());
}

TEST_F(StockServiceTest, EverythingInTheDepotCanBeSoldWhateverItsScreensShow) {
    // With the 40 references the depot has already, this makes 1'290, or 13 pages of 100.
    addReferences(1'250);
    const auto brandAndKindOf = std::ranges::find(shop().products, QString{"Oriva Montre 2"}, &server::Product::name);
    // The last reference gets the brand and the kind of a watch while its name tells neither, so
    // only a search that looks at brands can find it by "oriva".
    shop().products.back().brand = brandAndKindOf->brand;
    shop().products.back().category = brandAndKindOf->category;
    // These filters belong to the stock screens. If the stock to sell took them over, "rupture"
    // would leave nothing in it.
    providers.set(stockFiltersProvider, {.search = "Oriva", .state = FiltreStock::rupture});
    service.forgetRequests();
    std::vector<size_t> arrived;
    // Notes how many articles are in hand at each notice, which tells a list that grows from one
    // that arrives in one go. The subscription has to exist before the load begins.
    const auto count = [&] { arrived.push_back(providers.read(stockInHandProvider).articles.size()); };
    const Subscription arrival = providers.listen(count, stockInHandProvider);
    const StockToSell stock = toSell();
    EXPECT_GT(stock.articles.size(), 1'250u);
    EXPECT_THAT(arrived, AllOf(SizeIs(Ge(12)), Contains(Lt(stock.articles.size())))) << "shown page by page";
    EXPECT_EQ(service.countRequests("GET /stocks/31/articles"), 13) << "each page once";
    EXPECT_EQ(stock.prices[10'000], 3'000);
    EXPECT_EQ(toSell(), stock);

    const auto labels = [&](const char* search, std::optional<Rayon> kind = {}) {
        QStringList found;
        for (const auto& article : articlesMatching(search, kind, stock.articles)) found += article->label;
        return found;
    };
    // Neither case nor accents count: "ETUI" finds "Étui".
    EXPECT_EQ(labels("ETUI N° 1248"), QStringList{"Étui n° 1248"});
    EXPECT_THAT(labels("oriva", Rayon::montre), Contains("Étui n° 1249")) << "by its brand";
    EXPECT_EQ(countByKind(stock.articles).at(Rayon::montre), labels("", Rayon::montre).size());
    EXPECT_TRUE(std::ranges::none_of(stock.articles, [](const auto& each) { return each->article.available() < 1; }));
}

TEST_F(StockServiceTest, OnlyWhatIsSoldIsReadAgain) {
    addReferences(250);
    const char* reading = "GET /stocks/31/articles";
    const Subscription shown = providers.listen([] {}, stockToSellProvider);
    // A page is held back while two sales go through, so what it brings may be older than they
    // are. The 290 references take 3 pages, and one more request fetches both sold articles: 5 - 2
    // = 3 and 5 - 5 = 0.
    service.holdBack(reading, 1);
    service.forgetRequests();
    sell(10'000, 2);
    sell(10'249, 5);
    service.letGo();
    toSell();
    EXPECT_EQ(service.countRequests(reading), 3 + 1) << "what runs is finished";
    EXPECT_EQ(piecesToSell(10'000), 3);
    EXPECT_EQ(piecesToSell(10'249), 0);

    sell(10'001, 1);
    toSell();
    EXPECT_EQ(piecesToSell(10'001), 4);
    EXPECT_EQ(service.countRequests(reading), 3 + 2);
    resultOf(saveClient(providers, {.name = "Awa Ba"}));
    toSell();
    EXPECT_EQ(service.countRequests(reading), 3 + 2) << "no goods have moved";

    // No kind of movement is given, and the default is an entry: 4 + 6 = 10.
    resultOf(recordStockMovement(providers, {.stockId = 31, .movement = {.produitId = 10'001, .quantite = 6}}));
    toSell();
    EXPECT_EQ(piecesToSell(10'001), 10);
    const ArticleStockModel article{
        .stockId = 31,
        .produitId = 10'001,
        .produit = ProduitModel{.id = 10'001, .nom = server::find(shop().products, 10'001)->name}};
    // The form's values come from the article itself, so the typed price is the only one that
    // differs.
    ArticleEntry typed = entryOf(article);
    typed.prixVente = 3'500;
    resultOf(updateStockArticle(providers, article, typed));
    EXPECT_EQ(toSell().prices[10'001], 3'500);
    // Five beyond the first 3 pages: one for the two early sales together, one for the third sale,
    // one for the entry and two around the change of price.
    EXPECT_EQ(service.countRequests(reading), 3 + 5)
        << "entries and prices read one again, too, and who types a price its newest state";

    // Takes all 10 pieces away without the app knowing. It still believes in them, tries the sale
    // and learns from the refusal that this product has to be read again.
    server::changePieces(shop(), shop().depots.front().id, 10'001, -10, server::becauseOf("sortie", "Vente"));
    EXPECT_NE(failureOf(selling(10'001, 1)), "") << "somebody else was quicker";
    toSell();
    EXPECT_EQ(piecesToSell(10'001), 0);
    EXPECT_EQ(service.countRequests(reading), 3 + 6) << "only what was refused";
}

TEST_F(StockServiceTest, AnAnswerThatIsLostHasNoSellerReadAWholeStockAgain) {
    // The rights are changed before this member signs in. Without the journal the app can't look
    // up what has moved, so it has to judge from the request itself which articles are in doubt.
    service.world().accounts[1].memberships.front().access = {"ventes"};  // without the journal of movements
    signIn(logins::employee);
    addReferences(250);
    const Subscription shown = providers.listen([] {}, stockToSellProvider);
    toSell();
    service.forgetRequests();
    // Only the answer gets lost, and a client has nothing to do with goods, so no article needs
    // reading.
    service.cutAnswer("POST /clients", 1);
    resultOf(saveClient(providers, {.name = "Awa Ba"}));
    toSell();
    EXPECT_EQ(service.countRequests("GET /stocks/31/articles"), 0);

    ManualClock clock{now()};
    service.dropConnection("POST /ventes", 1);
    QString outcome;
    // The sale and the pointer are parameters because a coroutine keeps those in its own frame.
    // Captures would belong to the lambda, which is gone at the end of this statement while the
    // sale still runs.
    start([](Task<VenteModel> sale, QString* outcome) -> Task<void> {
        try {
            co_await sale;
        } catch (const ApiException& failure) {
            *outcome = failure.message;
        }
    }(selling(10'000, 1), &outcome));
    // Moves the clock by a second at each look, then tests the outcome, so the app's waiting takes
    // little real time. An empty outcome means that no failure has come yet; a sale that went
    // through would end in a timeout here.
    EXPECT_TRUE(QTest::qWaitFor([&] { return clock.advance(1s), !outcome.isEmpty(); }));
    toSell();
    EXPECT_EQ(service.countRequests("GET /stocks/31/articles"), 1) << "only what was to be sold";
}

TEST_F(StockServiceTest, WhatLiesBeyondTheStockInHandIsAskedForEvenOnceItHasMoved) {
    // Products 10'000 to 15'099 are more than the app keeps in hand, so the last one stays
    // outside.
    addReferences(5'100);
    toSell();
    // This sale must not pull the single article into the stock in hand. The search has to find it
    // all the same, with 5 - 1 = 4 pieces.
    sell(15'099, 1);
    EXPECT_FALSE(toSell().prices.contains(15'099));
    EXPECT_EQ(resultOf(providers.load(articlesFoundProvider, QString{"n° 5099"})).front()->article.quantite, 4);

    // Shows what the filters become in the query: the text loses its spaces and the state turns
    // into "alerte".
    shown({.search = " K15 ", .state = FiltreStock::seuil});
    EXPECT_EQ(service.lastRequest("GET /stocks/31/articles").query,
              Json({{"page", "1"}, {"par_page", "100"}, {"q", "K15"}, {"alerte", "true"}}));

    // After both renamings one exact match is left, the very last product. The names 500 to 509
    // and 5000 to 5098 begin with the same text, which makes 109, more than a page of 100 can
    // hold.
    server::find(shop().products, 10'050)->name = "Coque";
    shop().products.back().name = "Étui n° 50";  // after a hundred whose names begin so
    const QString name = "étui n° 50";
    const Subscription search = providers.listen([] {}, articlesFoundProvider, name);
    // The first matches may come without the product that is meant, so the wait goes on until the
    // list ends with it.
    EXPECT_TRUE(QTest::qWaitFor([&] {
        const auto& found = providers.read(articlesFoundProvider, name);
        return found.hasData() && found->back()->article.produitId == 15'099;
    }));
}

TEST_F(StockServiceTest, WhateverMovesMeanwhileIsFollowed) {
    ManualClock clock{now()};
    // 40 + 60 references fit on a single page, so one held request keeps the whole stock waiting.
    addReferences(60);
    const char* reading = "GET /stocks/31/articles";
    const Subscription shown = providers.listen([] {}, stockToSellProvider);
    service.holdBack(reading, 1);
    sell(10'000, 1);
    clock.advance(5s);  // what takes long isn't read again soon
    service.letGo();
    toSell();
    // Lets 40 seconds go by, then asks for the stock again. Movements made on the server without
    // the app are to be noticed this way.
    const auto lookAgain = [&] {
        clock.advance(40s);
        providers.invalidate(stockToSellProvider);
    };

    service.forgetRequests();
    // The order matters: the journal is asked for and held first, then comes the sale, so the
    // journal's answer may not know of it.
    service.holdBack("GET /stocks/31/mouvements", 1);
    lookAgain();
    sell(10'001, 1);
    service.letGo();
    toSell();
    EXPECT_EQ(piecesToSell(10'001), 4) << "sold while the journal was read";
    EXPECT_EQ(service.countRequests(reading), 1);

    service.forgetRequests();
    // 31 times one piece less and 30 times one more: 4 - 1 = 3. All 61 movements concern one
    // product, so one read of its article settles them.
    for (int i = 0; i < 61; ++i)
        server::changePieces(shop(), 31, 10'001, i % 2 ? 1 : -1, server::becauseOf("sortie", "Vente"));
    lookAgain();
    toSell();
    EXPECT_EQ(piecesToSell(10'001), 3);
    EXPECT_EQ(service.countRequests(reading), 1) << "the journal is read as far as it is new";

    // 58 products lose one piece each, 5 - 1 = 4; the first and the last of them are checked
    // below.
    for (qint64 product = 10'002; product < 10'060; ++product)
        server::changePieces(shop(), shop().depots.front().id, product, -1, server::becauseOf("sortie", "Vente"));
    lookAgain();
    toSell();
    for (const qint64 product : {10'002, 10'059})
        EXPECT_EQ(piecesToSell(product), 4) << "so much has moved that all is read again";

    sell(10'001, 3);
    toSell();
    // This time the clock stands still and nothing is invalidated, so it takes the refused request
    // to make the app look again and find 4 - 1 = 3.
    server::changePieces(shop(), shop().depots.front().id, 10'002, -1, server::becauseOf("sortie", "Vente"));
    EXPECT_NE(failureOf(client().post("/ventes/999999/annuler")), "");
    toSell();
    EXPECT_EQ(piecesToSell(10'002), 3) << "a refusal tells that others have changed something";
}

TEST_F(StockServiceTest, ADepotThatWasReadOnceIsThereWhenItsUserComesBack) {
    addReferences(250);
    const size_t all = toSell().articles.size();
    toSell();
    providers.set(selectedStockIdProvider, shop().depots.back().id);
    EXPECT_LT(toSell().articles.size(), all);
    // Sold while the other depot is picked, yet the pieces leave the first one, where the added
    // references lie: 5 - 2 = 3.
    sell(10'000, 2);
    // Counted from the return on: reading all 290 references again would take 3 requests, catching
    // up with one sale takes one.
    service.forgetRequests();
    providers.set(selectedStockIdProvider, shop().depots.front().id);
    EXPECT_EQ(toSell().articles.size(), all);
    EXPECT_EQ(piecesToSell(10'000), 3) << "what has moved meanwhile is followed";
    EXPECT_EQ(service.countRequests("GET /stocks/31/articles"), 1);
}

TEST_F(StockServiceTest, AFailureIsOverWithTheNextAttempt) {
    // One request fails and no more, so the second load can succeed once the invalidation has
    // dropped the failed result. failureOf() gives an empty text when nothing failed.
    service.failWith(500, "GET /stocks", 1);
    EXPECT_NE(failureOf(providers.load(stockToSellProvider)), "");
    providers.invalidate(stockToSellProvider);
    EXPECT_EQ(failureOf(providers.load(stockToSellProvider)), "");
}

TEST_F(StockServiceTest, TheStockScreensNarrowWhatTheyShow) {
    addReferences(1'250);
    // The list stops at 1'000 articles and says that it is cut, while the totals go on counting
    // all 1'290 references.
    const ShownStock all = shown();
    EXPECT_EQ(all.articles.size(), 1'000u);
    EXPECT_TRUE(all.totals.isTruncated);
    EXPECT_EQ(all.totals.references, 1'290);
    ASSERT_GT(all.brands.size(), 1u);
    EXPECT_GE(all.brands[0].references, all.brands[1].references);

    // A brand narrows the totals but not the units by kind, which keep describing the find before
    // that choice.
    const ShownStock ofBrand = shown({.brand = all.brands[0].brand});
    EXPECT_EQ(ofBrand.totals.references, all.brands[0].references);
    EXPECT_EQ(ofBrand.unitsByKind, all.unitsByKind) << "of everything that was found";

    for (const ArticleStockModel& article : shown({.state = FiltreStock::rupture}).articles)
        EXPECT_EQ(article.quantite, 0);
    // Once the whole stock is in hand for the counter, the screens search in it instead of asking
    // the server.
    toSell();
    service.forgetRequests();
    EXPECT_FALSE(shown({.search = " K15 "}).articles.empty());
    EXPECT_EQ(service.countRequests("GET /stocks/31/articles"), 0) << "all of it is here";
}

TEST_F(StockServiceTest, TheStockScreensShowEachPageAsItComes) {
    addReferences(1'250);
    const Subscription screen = providers.listen([] {}, shownStockProvider);
    // The load ends with the first page, 100 articles. Its totals give the number of references,
    // already known, and leave the sums out until they would be right.
    const ShownStock first = resultOf(providers.load(shownStockProvider));
    EXPECT_EQ(first.articles.size(), 100u);
    EXPECT_EQ(first.totals, (StockTotals{.references = 1'290, .isTruncated = true}))
        << "what some pages sum up to would be wrong";

    // Narrowing while pages are still coming, then widening again, must neither lose pages nor
    // read them twice.
    EXPECT_EQ(shown({.search = "n° 1249"}).articles.size(), 1u);
    EXPECT_EQ(shown().articles.size(), 1'000u);
    // A request that is still on its way could change the count below.
    EXPECT_TRUE(QTest::qWaitFor([] { return isAllAnswered(); }));
    EXPECT_EQ(service.countRequests("GET /stocks/31/articles"), 13 + 1) << "each page once, also for the counter";
}

TEST_F(StockServiceTest, TheStockScreensReadAgainOnlyWhatHasMoved) {
    ManualClock clock{now()};
    // 40 + 950 = 990 references stay under the limit of 1'000, so the last one, product 10'949, is
    // still on the screen.
    addReferences(950);
    const Subscription screen = providers.listen([] {}, shownStockProvider);
    ShownStock stock = shown();
    EXPECT_TRUE(QTest::qWaitFor([] { return isAllAnswered(); }));
    service.forgetRequests();
    // Two pieces go without the app knowing, 5 - 2 = 3. The screen has to find this out with one
    // request for articles at most, where reading everything would take 10.
    server::changePieces(shop(), 31, 10'949, -2, server::becauseOf("sortie", "Vente"));
    clock.advance(20s);
    providers.loadAgainWhatIsOld();
    EXPECT_TRUE(QTest::qWaitFor([&] { return shown().articles.back().quantite == 3; }));
    EXPECT_LE(service.countRequests("GET /stocks/31/articles"), 1);
}

TEST_F(StockServiceTest, WhatAMovementHasLeftIsShownBeforeItsPageComesAgain) {
    addReferences(950);
    const qint64 last = shown().articles.back().produitId;
    int asked = 0;
    // Notes how many requests for articles had gone out when the new quantity, 5 - 2 = 3, was
    // first seen. Once the number is set, later notices leave it alone.
    const auto look = [&] {
        const auto& stock = providers.read(shownStockProvider);
        if (asked == 0 && stock.hasData() && stock->articles.back().quantite == 3)
            asked = service.countRequests("GET /stocks/31/articles");
    };
    // The listener has to be in place before the movement, or the first sight of the new quantity
    // could be missed.
    const Subscription screen = providers.listen(look, shownStockProvider);
    service.forgetRequests();
    const StockMovement movement{.produitId = last, .quantite = 2};
    resultOf(recordStockMovement(providers, {SensMouvement::sortir, *depot(), movement}));
    EXPECT_TRUE(QTest::qWaitFor([&] { return asked > 0; }));
    EXPECT_LT(asked, 5) << "of ten pages";
}

TEST_F(StockServiceTest, TheStockIsSearchedWithoutALine) {
    // Loads everything while there is a connection. The later searches have to be answered from
    // it, with the same result for "k15" as for "K15".
    shown();
    const ShownStock found = shown({.search = "K15"});
    EXPECT_FALSE(found.articles.empty());
    service.dropConnection();
    EXPECT_EQ(shown({.search = "k15"}), found);
    for (const ArticleStockModel& article : shown({.state = FiltreStock::seuil}).articles)
        EXPECT_TRUE(article.isBelowThreshold());
}

TEST_F(StockServiceTest, TheCatalogueHoldsANewModelOnce) {
    const size_t before = resultOf(providers.load(catalogueProvider)).size();
    // The server adds the model, but its answer is lost. Sending the request again without a look
    // at the catalogue could add a second one, and the size would grow by 2 instead of 1.
    service.cutAnswer("POST", 1);
    const TacRecognition model{.marque = "Oriva", .modele = "Oriva 15", .couleurs = {"Noir"}};
    const ProduitModel created =
        resultOf(createRecognisedProduct(providers, model, TacRecognition::Capacity{256, "Go"}));
    EXPECT_EQ(formatProductLabel(created), "Oriva 15 256 Go");
    EXPECT_EQ(created.marque->nom, "Oriva");
    EXPECT_EQ(created.couleurs, QStringList{"Noir"});
    EXPECT_EQ(resultOf(providers.load(catalogueProvider)).size(), before + 1);
    EXPECT_TRUE(service.lastRequest("GET /catalogue/produits").query.contains("q")) << "all of it isn’t read again";
    EXPECT_TRUE(resultOf(categoryOf(providers, Rayon::telephone)));
}

// --- by number

TEST_F(StockServiceTest, AScannedPhoneIsToldFromThoseThatCantBeSold) {
    // Gives the number of the first device in this state that has one; the shop's data must hold
    // such a device.
    const auto withState = [this](const char* state) {
        return std::ranges::find_if(
                   shop().devices,
                   [state](const server::Device& device) { return device.state == state && !device.imei.isEmpty(); })
            ->imei;
    };
    const QString here = withState("en_stock"), sold = withState("vendu");
    const QString elsewhere = service.world().shops.back().devices.front().imei;
    // Put in stock there, it stands for a phone that another shop could sell right now.
    service.world().shops.back().devices.front().state = "en_stock";
    const QString unknown = "490154203237518";

    const auto find = [this](const QString& number) { return resultOf(findPhoneForSale(providers, number)); };
    EXPECT_EQ(find(here).inStock->numeroImei, here);
    // Counted right after the first lookup: a phone in the shop's own stock is found without the
    // server's check.
    EXPECT_EQ(service.countRequests("GET /imeis/verifier"), 0);
    EXPECT_EQ(find(sold).refusal, "Vous avez déjà vendu ce téléphone.");
    EXPECT_TRUE(find(elsewhere).refusal.startsWith("Ce téléphone est dans le stock d’un autre vendeur"));
    EXPECT_EQ(find(unknown).refusal, "");
    EXPECT_FALSE(find(unknown).inStock);

    const auto isWanted = [] { return true; };
    const auto check = [=, this](const QString& number) {
        return resultOf(checkTypedPhone(providers, number, isWanted));
    };
    EXPECT_FALSE(check(here).isOutsideStock);
    EXPECT_TRUE(check(sold).wasSoldHere);
    EXPECT_NE(check(elsewhere).refusal, "");
    EXPECT_TRUE(check(unknown).isOutsideStock);

    // Taking a phone in follows other rules than selling it: one that was sold may come back, one
    // that is in stock can't be entered twice.
    EXPECT_EQ(resultOf(imeiIntakeBlocker(providers, here, isWanted)), "Déjà dans votre stock.");
    EXPECT_EQ(resultOf(imeiIntakeBlocker(providers, sold, isWanted)), "");
    // When the server fails, an entry isn't blocked, and an unknown phone isn't said to be outside
    // the stock, as nobody could check.
    service.failWith(500);
    EXPECT_EQ(resultOf(imeiIntakeBlocker(providers, here, isWanted)), "") << "nobody is kept from working";
    EXPECT_FALSE(check(unknown).isOutsideStock);
}

TEST_F(StockServiceTest, AModelSeenOnceIsKnownWithoutAConnection) {
    const QString imei =
        std::ranges::find_if(shop().devices, [](const server::Device& device) { return !device.imei.isEmpty(); })->imei;
    const TacRecognition model = resultOf(recogniseModel(providers, imei));
    EXPECT_FALSE(model.modele->isEmpty());
    EXPECT_FALSE(resultOf(recogniseModel(providers, "100000000000000")).modele);

    service.dropConnection();
    // The first 8 digits followed by seven zeros make another number of the same model. Being
    // known offline, it shows that a model is kept by this beginning and not by the full number.
    EXPECT_EQ(resultOf(recogniseModel(providers, imei.left(8) + "0000000")), model);
    EXPECT_NE(failureOf(recogniseModel(providers, "100000000000000")), "") << "what nobody knows is not kept";

    // Still without a connection, new providers can know the model only from what the closed ones
    // left in storage.
    providers.close();
    const Providers nextRun;
    EXPECT_EQ(resultOf(recogniseModel(nextRun, imei)), model);
    nextRun.close();
}

TEST_F(StockServiceTest, AModelThatTheCatalogueLackedIsAskedForAgain) {
    const QString imei = "356938035643809", path = "GET /catalogue/depuis-imei";
    // A name without variants is kept, but not as the last word: it serves while the server fails,
    // and the question is put again as soon as it answers.
    service.answerInstead(R"({"data":{"modele":"Kalyo K99","variantes":[]}})", path);
    EXPECT_TRUE(resultOf(recogniseModel(providers, imei)).variantes.empty());
    service.failWith(503);
    EXPECT_EQ(resultOf(recogniseModel(providers, imei)).modele, "Kalyo K99") << "its name is known all the same";
    service.behave();
    service.answerInstead(R"({"data":{"modele":"Kalyo K99","variantes":[{"id":7,"nom":"Kalyo K99"}]}})", path);
    EXPECT_EQ(resultOf(recogniseModel(providers, imei)).variantes.size(), 1) << "somebody has added it meanwhile";
}

// --- lines of stock forms

TEST(StockLine, SharesItsCostsAmongItsUnits) {
    const auto check = [](StockLine line) {
        line.productId = 7;
        return checkStockLine(SensMouvement::entrer, line);
    };
    // A delivery of 2'000 over 3 pieces is 666.67 each, rounded to 667, so the unit costs 100'667.
    // A device with its own price gets the same share, 90'000 + 667; the other one stays without a
    // price. Device numbers lose their hyphens and get capitals.
    const StockMovement movement =
        check({.quantity = " 3 ",
               .purchasePrice = "100.000",
               .delivery = "2.000",
               .devices = {{.numero = "490154-203237518"}, {.numero = "abc12345", .prixAchat = 90'000}}});
    EXPECT_EQ(movement.prixUnitaire, 100'667);
    EXPECT_EQ(movement.imeis[0], (DeclaredDevice{.numero = "490154203237518"}));
    EXPECT_EQ(movement.imeis[1], (DeclaredDevice{.numero = "ABC12345", .prixAchat = 90'667}));
    // A typed 0 is a price, not a missing one.
    EXPECT_EQ(check({.quantity = "2", .purchasePrice = "0", .delivery = "0"}).prixUnitaire, 0);
    // A count may come to 0 pieces, while goods going out need at least 1.
    EXPECT_EQ(checkStockLine(SensMouvement::ajuster, {.productId = 7, .quantity = "0"}).quantite, 0);
}

TEST(StockLine, IsRefusedInWordsThatSayWhatToDo) {
    const DeclaredDevice device{.numero = "490154203237518"};
    // Values without a name follow the order of the line's members: product, quantity, purchase
    // price and, in fifth place, delivery. Each line is built to reach one refusal: the repeated
    // number comes with a quantity of 2, because with 1 the number of devices would be refused
    // first.
    const struct {
        SensMouvement kind;
        StockLine line;
        const char* refusal;
    } cases[]{
        {SensMouvement::entrer, {.quantity = "1"}, "Choisissez le modèle concerné."},
        {SensMouvement::entrer, {7, "1,5"}, "La quantité doit être un nombre entier."},
        {SensMouvement::sortir, {7, "0"}, "La quantité doit être d’au moins 1."},
        {SensMouvement::ajuster, {7, "-1"}, "La quantité comptée ne peut pas être négative."},
        {SensMouvement::entrer, {7, "1", "cher"}, "Le prix unitaire doit être un montant valide."},
        {SensMouvement::entrer, {7, "1", {}, {}, "oui"}, "La livraison doit être un montant valide."},
        {SensMouvement::entrer,
         {7, "1", {}, {}, "500"},
         "Tapez d’abord le prix d’achat : la livraison et la réparation s’y ajoutent."},
        {SensMouvement::sortir,
         {.productId = 7, .quantity = "1", .devices = {device}},
         "Les numéros d’appareil ne se déclarent qu’à l’entrée en stock."},
        {SensMouvement::entrer,
         {.productId = 7, .quantity = "1", .devices = {device, device}},
         "Vous déclarez 2 numéros pour 1 appareil(s)."},
        {SensMouvement::entrer,
         {.productId = 7, .quantity = "2", .devices = {device, {.numero = "490154 203237518"}}},
         "Ce numéro est saisi deux fois."},
    };
    for (const auto& [kind, line, refusal] : cases) {
        try {
            checkStockLine(kind, line);
            // Reached only if the line was accepted; the text tells which case it was.
            ADD_FAILURE() << refusal;
        } catch (const ValidationError& failure) {
            EXPECT_EQ(failure.message, refusal);
        }
    }
}

TEST(StockLine, ItsReasonTellsTheCostsItHolds) {
    // Turns a missing text into a dash and the narrow no-break spaces inside amounts into plain
    // ones, so that expectations can be typed.
    const auto told = [](const std::optional<QString>& reason, std::optional<qint64> delivery,
                         std::optional<qint64> repair) {
        return includedServicesText(reason, delivery, repair).value_or("—").replace(QChar{0x202F}, ' ');
    };
    EXPECT_EQ(told({}, {}, {}), "—");
    EXPECT_EQ(told({}, 2'000, {}), "Livraison 2 000 F comprise");
    EXPECT_EQ(told("Arrivage", 2'000, 5'000), "Arrivage · Livraison 2 000 F et réparation 5 000 F comprises");
    // 149 letters leave no room for the delivery, and the text is cut at 150 characters.
    EXPECT_EQ(told(QString{149, 'a'}, 2'000, {}).size(), 150);
}
