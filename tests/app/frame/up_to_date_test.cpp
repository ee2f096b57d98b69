/*
 * Runs the shop app against a fake service and a clock that moves when told, to check when a page
 * asks again for its data. Clients are slipped into the service behind the app's back, or the
 * service is cut off, then time passes and the screen is read. Requests are forgotten before the
 * part that counts, so start-up traffic stays out of the limits.
 */
#include "tests/service/world.h"
#include "tests/support/shop_app.h"

// What is shown is what is so now, though others work in the same shop and the line comes and goes.

namespace {

struct HeldTime {
    ManualClock clock{now()};
};

// HeldTime must stay the first base: bases are built from left to right, so the clock is held
// before ShopApp starts and let go after it has ended.
struct SharedShop : HeldTime, ShopApp {
    void colleagueAdds(const QString& client) {
        // Writes straight into the service's world, without a request, so the app can learn of it
        // by asking alone. The list grows by one each time, so ids differ: after 9003 comes 9004.
        auto& clients = service.world().shops.front().clients;
        clients.push_back({.id = 9000 + qint64(clients.size()), .name = client});
    }
    void pass(Millis time) { ShopApp::pass(clock, time); }
};

}  // namespace

TEST(UpToDate, WhoeverComesBackToAPageOrToTheProgramSeesWhatOthersHaveDone) {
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

    // Nobody changes the page here: after a minute away, moving the pointer over it must be enough
    // to fetch the list.
    app.pass(1min);
    app.colleagueAdds("Abdou Camara");
    app.hover("Awa Diop");
    EXPECT_TRUE(app.shows("Abdou Camara"));
}

TEST(UpToDate, OnceTheLineIsBackSoAreTheScreensWithinSeconds) {
    SharedShop app;
    app.waitForAnswers();
    app.service.dropConnection();
    app.service.forgetRequests();
    app.tap("Clients");
    EXPECT_TRUE(app.shows("Impossible de joindre Tolvi. Vérifiez votre connexion."));
    app.pass(2min);
    // Fewer than 40 in 120 seconds means more than three seconds between requests on average,
    // counted over every path.
    EXPECT_LT(app.service.requests().size(), 40u);

    app.service.behave();
    app.pass(10s);
    EXPECT_TRUE(app.shows("Awa Diop"));
    EXPECT_TRUE(app.hides("Hors ligne…"));
}

TEST(UpToDate, APartOfTheServiceThatStaysAwayIsAskedForLessAndLess) {
    SharedShop app;
    app.waitForAnswers();
    // Only this one request fails and the rest still answers, so the app can't take it for a lost
    // line.
    app.service.failWith(503, "GET /clients");
    app.service.forgetRequests();
    app.tap("Clients");
    app.pass(10min);
    // Ten minutes with fewer than 20 attempts is one in more than 30 seconds on average, so the
    // waits must grow well beyond a few seconds.
    EXPECT_LT(app.service.countRequests("GET /clients"), 20);
    app.service.behave();
    app.pass(1min);
    EXPECT_TRUE(app.shows("Awa Diop"));
}
