/*
 * Runs the whole program against a simulated service and checks when its pages load again. Tests
 * change the service's world directly, as a colleague would, or make it fail, then let time pass
 * on a manual clock and look at the screen and at the requests counted. Together they fix the
 * balance: data are renewed on return, on input and about once a minute, but less often while
 * nobody is there or the service fails. Old data stay visible with a notice of their age.
 */
#include <QTest>

#include "app/core/offline_cache.h"
#include "app/kit/text_format.h"
#include "app/network/services/orders.h"
#include "app/shop/services/stock.h"
#include "engine/views/motion.h"
#include "tests/result_of.h"
#include "tests/service/goods.h"
#include "tests/service/world.h"
#include "tests/support/shop_app.h"

// The screens stay up to date, though others work in the same shop and the connection comes and goes.

namespace {

// A base of its own, listed before ShopApp, because bases are built in that order: the clock must
// be held before the app reads the time or sets its first timer.
struct HeldTime {
    ManualClock clock{now()};
};

struct SharedShop : HeldTime, ShopApp {
    void colleagueAdds(const QString& client) {
        auto& clients = service.world().shops.front().clients;
        // Goes past the app's own requests, so the app can learn of it only by loading again. Ids
        // count up from 9000 with the length of the list, which keeps them distinct.
        clients.push_back({.id = 9000 + qint64(clients.size()), .name = client});
    }
    void pass(Millis time) { ShopApp::pass(clock, time); }
    void passInSilence(Millis time) {  // whatever is asked for has no answer
        // Moves in steps of a second, with a little real time in each for events to be handled, so
        // that timers set in one step can come due in a later one. Two minutes take 120 steps.
        for (; time > 0s; time -= 1s) {
            QTest::qWait(10);
            clock.advance(1s);
        }
    }
};

}  // namespace

TEST(DataRefresh, WhoeverComesBackToAPageOrToTheProgramSeesWhatOthersHaveDone) {
    SharedShop app;
    app.tap("Clients");
    EXPECT_TRUE(app.shows("Awa Diop"));
    app.tap("Ventes");
    app.pass(5s);
    app.colleagueAdds("Abdou Badji");
    app.service.forgetRequests();
    app.tap("Clients");
    EXPECT_TRUE(app.shows("Abdou Badji"));
    EXPECT_EQ(app.service.countRequests("GET /clients"), 1);

    app.pass(1min);
    // Added after the minute has passed, so that only a reading caused by the hover can bring it
    // to the screen.
    app.colleagueAdds("Abdou Camara");
    app.hover("Awa Diop");
    EXPECT_TRUE(app.shows("Abdou Camara"));
    app.service.forgetRequests();
    app.pass(58s);
    EXPECT_EQ(app.service.countRequests("GET /clients"), 0) << "once a minute is enough";
}

TEST(DataRefresh, WhoeverLooksAtAPageSeesWhatOthersDoUntilTheProgramIsLeftAlone) {
    SharedShop app;
    app.tap("Clients");
    EXPECT_TRUE(app.shows("Awa Diop"));
    app.colleagueAdds("Abdou Badji");
    app.pass(1min);
    EXPECT_TRUE(app.shows("Abdou Badji"));

    // Long enough for the program to count as left alone. Only the ten minutes after it are
    // measured, and in them nothing may be requested.
    app.pass(5min);
    app.service.forgetRequests();
    app.pass(10min);
    EXPECT_EQ(app.service.countRequests("GET /clients"), 0);
    EXPECT_TRUE(app.shows("Données de…")) << "whoever only looks at it takes them for no newer than they are";
    app.hover("Awa Diop");
    EXPECT_TRUE(app.hides("Données de…"));
}

TEST(DataRefresh, WhoeverReadsFarDownAListKeepsThePlace) {
    SharedShop app;
    app.open("/ventes");
    // Far enough down to lie beyond the first page of the list, so a refresh that began again at
    // the top would lose it.
    app.scrollTo("V-00100");
    app.pass(1min);
    app.hover("V-00100");
    EXPECT_TRUE(app.shows("V-00100"));
    app.tap("V-00100…");
    EXPECT_TRUE(app.shows("Annuler la vente"));
    auto& sales = app.service.world().shops.front().sales;
    // Changes the sale in the service's world, hence the reference above; a copy would leave the
    // service's answers as they were.
    std::ranges::find(sales, QString{"V-00100"}, &server::Sale::number)->isCancelled = true;
    app.pass(1min);
    EXPECT_TRUE(app.hides("Annuler la vente")) << "what was opened from there is loaded again";
    app.press("Escape");
    EXPECT_TRUE(app.shows("V-00100"));

    app.service.forgetRequests();
    app.pass(10min);
    // After ten quiet minutes the long list has to be asked for again on the next input; keeping
    // the place must not mean keeping old data.
    app.hover("Clients");
    EXPECT_TRUE(app.waitUntil([&] { return app.service.countRequests("GET /ventes") > 0; }))
        << "it isn’t read for ever";
}

TEST(DataRefresh, APageAsksAgainForWhatTheOneItCoversShowsToo) {
    SharedShop app;
    app.waitForAnswers();
    // Lets the first answers grow old enough for the next page to ask again.
    app.pass(5s);
    reduceMotion(false);  // both are seen for a moment
    app.service.forgetRequests();
    app.tap("Mon budget");
    app.waitForAnswers();
    for (const char* shared : {"GET /caisses", "GET /budget/historique"})
        EXPECT_EQ(app.service.countRequests(shared), 1) << shared;
    // Requests are counted by how they begin, so this includes the one for /budget/historique: one
    // each.
    EXPECT_EQ(app.service.countRequests("GET /budget"), 2) << "with the history";
}

TEST(DataRefresh, TheCounterSellsWhatIsThereNow) {
    SharedShop app;
    server::Shop& shop = app.service.world().shops.front();
    const auto id = std::ranges::find(shop.products, QString{"Câble USB-C 1 m"}, &server::Product::name)->id;
    server::StockItem& cable = *std::ranges::find(shop.stock, id, &server::StockItem::product);
    const auto shown = [&] {
        const auto& stock = app.providers().read(stockToSellProvider);
        for (const auto& each : stock->articles)
            if (each->article.produitId == id) return each->article.available();
        // Tells a missing article from one that is sold out, which would give 0.
        return qint64{-1};
    };
    app.open("/stock");
    app.pass(1min);
    // The difference brings the pieces to 7 whatever the world started with.
    server::changePieces(shop, shop.depots.front().id, id, 7 - cable.pieces, server::becauseOf("entree", "Retour"));
    app.open("/comptoir");
    app.waitForAnswers();
    EXPECT_EQ(shown(), 7) << "though the stock page was seen before";

    app.open("/clients");
    app.pass(10min);
    // The service knows of 5 from here on, but it doesn't answer, so the counter must go on
    // showing the last 7 instead of nothing.
    cable.pieces = 5;
    app.service.neverAnswer("GET");
    app.open("/comptoir");
    app.passInSilence(2min);
    EXPECT_EQ(shown(), 7) << "as it was last known";
    app.service.behave();
    // Requests made during the silence may still be waiting, so time first moves on without
    // expecting answers, and only then in the usual way.
    app.passInSilence(30s);
    app.pass(30s);
    EXPECT_EQ(shown(), 5);
}

TEST(DataRefresh, TheCounterOfALargeShopReadsOnlyWhatOthersHaveSold) {
    SharedShop app;
    server::Shop& shop = app.service.world().shops.front();
    const auto id = std::ranges::find(shop.products, QString{"Câble USB-C 1 m"}, &server::Product::name)->id;
    const char* reading = "GET /stocks/31/articles";
    // The stock itself isn't enlarged; the slow answer is what makes reading it all dear. The
    // first reading gets 10 s to end before requests are counted.
    app.service.answerSlowly(2s, reading);
    app.open("/comptoir");
    app.passInSilence(10s);
    app.service.forgetRequests();
    server::changePieces(shop, shop.depots.front().id, id, -3, server::becauseOf("sortie", "Vente"));
    // Covers the minute until the next refresh and the 2 s of its answer. The single request must
    // be enough to bring in the three pieces sold.
    app.passInSilence(70s);
    const auto& articles = app.providers().read(stockToSellProvider)->articles;
    const auto cable = std::ranges::find_if(articles, [id](const auto& each) { return each->article.produitId == id; });
    EXPECT_EQ((*cable)->article.quantite, std::ranges::find(shop.stock, id, &server::StockItem::product)->pieces);
    EXPECT_EQ(app.service.countRequests(reading), 1);
}

TEST(DataRefresh, DataThatCannotBeLoadedAgainTellFromWhenTheyAre) {
    SharedShop app;
    app.waitForAnswers();
    // Taken before the clock moves, as it names the time of the last good answers. Since the
    // refresh afterwards fails, the notice has to show this time and not the current one.
    const QString notice = "Données de " + formatClockTime(now());
    app.service.failWith(422, "GET /statistiques");
    EXPECT_TRUE(app.hides(notice));
    app.pass(2min);
    EXPECT_TRUE(app.shows("Ventes du jour"));
    EXPECT_TRUE(app.shows(notice));
    app.tap("Clients");
    EXPECT_TRUE(app.hides(notice)) << "they are new";
    // The notice belongs to the data, not to the program: it is gone on the page with new data and
    // back with the old ones.
    app.tap("Tableau de bord");
    EXPECT_TRUE(app.shows(notice));
    app.service.behave();
    app.tap("Réessayer");
    EXPECT_TRUE(app.hides(notice));
}

TEST(DataRefresh, AnswersFromTheCacheTellTheirAgeThoughTheRestOfTheServiceAnswers) {
    SharedShop app;
    app.waitForAnswers();
    const QString age = formatClockTime(now());
    app.service.failWith(500, "GET /statistiques");
    app.pass(3min);
    // Being online again must not hide the age of statistics that still come from the cache.
    markOnline(app.providers());  // as the answer to any other request does
    EXPECT_TRUE(app.shows("Données de " + age));
}

TEST(DataRefresh, APageThatWasLeftIsThereWithoutALineThoughSomethingWasRecordedSince) {
    SharedShop app;
    app.open("/clients");
    EXPECT_TRUE(app.shows("Awa Diop"));
    app.open("/fournisseurs");
    app.waitForAnswers();
    app.pass(1min);
    // Sent through the app's own providers, so the app itself knows that something changed since
    // the clients were read. The page left earlier must still be there when the line is gone.
    resultOf(ApiClient{app.providers()}.put("/clients/1", {{"nom", "Awa Diop"}, {"telephone", "77 000 00 00"}}));
    app.service.dropConnection();
    app.open("/clients");
    EXPECT_TRUE(app.shows("Awa Diop"));
    EXPECT_TRUE(app.shows("Hors ligne — données de …"));
}

TEST(DataRefresh, OneFailureAmongAnswersIsNoOutage) {
    ShopApp app;
    app.waitForAnswers();
    app.service.failWith(500, "GET /commandes/ventes");
    // Holds the failing answer until the clients have loaded, so that it arrives after a good one.
    // A single 500 among answers may not switch the program to offline.
    app.service.holdBack("GET /commandes/ventes");
    app.providers().invalidate(waitingOrdersProvider);
    app.sent("GET /commandes/ventes");
    app.tap("Clients");
    EXPECT_TRUE(app.shows("Awa Diop"));
    app.service.letGo();
    app.waitForAnswers();
    EXPECT_FALSE(app.providers().read(offlineStateProvider).isOffline);
}

TEST(DataRefresh, AtMidnightEveryPageBeginsTheNewDay) {
    // 24 * 60 - 2 minutes after the start of the day is 23:58, so the three minutes below end at
    // 00:01.
    ManualClock evening{now().startOfDay().addMilliseconds((24 * 60 - 2) * 60'000)};
    ShopApp app;
    const QString today = isoDate(now().date()), tomorrow = isoDate(now().date().addDays(1));
    app.open("/ventes");
    app.tap("Aujourd’hui");
    app.waitForAnswers();
    EXPECT_EQ(app.service.lastRequest("GET /ventes").query["du"], today.toStdString());
    ShopApp::pass(evening, 3min);
    // The filter was chosen yesterday and not touched since; it has to follow the date instead of
    // keeping the day it was set on.
    EXPECT_EQ(app.service.lastRequest("GET /ventes").query["du"], tomorrow.toStdString());
}

TEST(DataRefresh, OnceTheLineIsBackSoAreTheScreensWithinSeconds) {
    SharedShop app;
    app.waitForAnswers();
    app.service.dropConnection();
    app.service.forgetRequests();
    app.tap("Clients");
    EXPECT_TRUE(app.shows("Impossible de joindre Tolvi. Vérifiez votre connexion."));
    app.pass(2min);
    // Fewer than one request in three seconds, all screens together, though the connection is
    // tried all the while.
    EXPECT_LT(app.service.requests().size(), 40u);

    app.service.behave();
    // Nobody touches the program here: it has to notice the returned line and reload the page by
    // itself.
    app.pass(10s);
    EXPECT_TRUE(app.shows("Awa Diop"));
    EXPECT_TRUE(app.hides("Hors ligne…"));
}

TEST(DataRefresh, OnceTheLineIsBackNothingNewIsCalledOld) {
    SharedShop app;
    app.open("/ventes");
    const auto lookAtToday = [&app] {
        // Two periods are two separate answers in the cache. The round ends on "Tout", so the old
        // answer for today is no longer on the screen when the line returns, and it may not keep
        // the notice alive.
        for (const char* period : {"Aujourd’hui", "Tout"}) {
            app.tap(period);
            app.waitForAnswers();
        }
    };
    lookAtToday();
    app.pass(1min);
    app.service.dropConnection();
    lookAtToday();
    EXPECT_TRUE(app.shows("Hors ligne — données de …"));
    app.service.behave();
    app.pass(10s);
    EXPECT_TRUE(app.hides("Hors ligne…"));
    EXPECT_TRUE(app.hides("Données de …"));
}

TEST(DataRefresh, APartOfTheServiceThatStaysAwayIsAskedForLessAndLess) {
    SharedShop app;
    app.waitForAnswers();
    app.service.failWith(503, "GET /clients");
    app.service.forgetRequests();
    app.tap("Clients");
    app.pass(10min);
    // Under 30 in ten minutes is more than 20 s between attempts on average, which retrying at a
    // steady short pace would exceed.
    EXPECT_LT(app.service.countRequests("GET /clients"), 30);
    app.service.behave();
    // However long the pauses have grown, the page must be back within a minute.
    app.pass(1min);
    EXPECT_TRUE(app.shows("Awa Diop"));
}
