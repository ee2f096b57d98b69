/*
 * Puts notifications into the service's world and checks the unread count, the page each entry
 * leads to, and how entries are marked read. The tests rely on three unread ones being there from
 * the start, so the expected counts are that number plus what was added and not yet read. Inbox
 * fills in the account and the date, and a ManualClock stands in for time where the regular
 * counting is tested.
 */
#include "app/core/unread_notifications.h"
#include "tests/service/world.h"
#include "tests/support/shop_app.h"

// The shop's notifications, and their count at the top of each page.

namespace {

struct Inbox : ShopApp {
    using ShopApp::ShopApp;

    // Overwrites the account and the date given, so what is added here belongs to account 1. An
    // employee's notification has to be pushed directly.
    void add(server::Notification notification) {
        notification.account = 1;
        notification.created = now();
        service.world().notifications.push_back(notification);
    }
};

constexpr auto count = "GET /notifications";

}  // namespace

TEST(Notifications, AreCountedCalmly) {
    ManualClock clock;
    Inbox app;
    EXPECT_TRUE(app.shows("Notifications, 3 non lues"));
    app.add({.id = 90, .title = "Commande reçue"});
    app.service.forgetRequests();
    // 59 s must bring no request; the 2 s after it make 61, past the minute, and exactly one count
    // goes out.
    app.pass(clock, 59s);
    EXPECT_EQ(app.service.countRequests(count), 0);
    clock.advance(2s);
    EXPECT_TRUE(app.shows("Notifications, 4 non lues"));
    EXPECT_EQ(app.service.countRequests(count), 1);

    // An answer that succeeds but carries no count. It must not turn 4 into nothing or zero.
    app.service.answerInstead(R"({"data":{}})", count);
    clock.advance(60s);
    // Waits until the answer has been dealt with; the label already says 4 before that, so
    // checking sooner would prove nothing.
    EXPECT_TRUE(app.waitUntil([&] { return !app.providers().read(unreadNotificationsProvider).isLoading; }));
    EXPECT_TRUE(app.shows("Notifications, 4 non lues")) << "the last count holds";
}

TEST(Notifications, LeadToWhatTheyAreAbout) {
    // The source decides for "info": with an id it opens that order, without one the list. For
    // "dette_echue" the type wins over its source, a Publication, and "systeme" leads nowhere
    // else.
    const struct {
        server::Notification told;
        const char* location;
    } cases[]{
        {{.type = "info", .sourceType = "App\\Models\\Commande", .source = 12}, "/commandes/12"},
        {{.type = "info", .sourceType = "Commande"}, "/commandes"},
        {{.type = "vente", .sourceType = "App\\Models\\Vente", .source = 5}, "/ventes"},
        {{.type = "dette_echue", .sourceType = "App\\Models\\Publication", .source = 5}, "/dettes"},
        {{.type = "stock_bas"}, "/stock"},
        {{.type = "nouvel_abonne"}, "/ma-boutique"},
        {{.type = "systeme"}, "/notifications"},
    };
    Inbox app;
    for (server::Id id = 91; const auto& [told, location] : cases) {
        server::Notification notification = told;
        notification.id = id++;
        // The expected location doubles as the title, which makes each entry easy to tap. The full
        // stop after it in the label keeps "/commandes" from matching "/commandes/12".
        notification.title = location;
        app.add(notification);
    }
    for (const auto& [told, location] : cases) {
        app.open("/notifications");
        app.tap(QString{"Non lue. %1. …"}.arg(location));
        EXPECT_TRUE(app.waitUntil([&, wanted = location] { return app.location() == wanted; })) << location;
    }
    // The seven added were each read by being opened, which leaves the three from the start.
    EXPECT_TRUE(app.shows("Notifications, 3 non lues"));
}

TEST(Notifications, GoOnWhereOneScrolls) {
    Inbox app;
    // The entry looked for is the first of 45 added, and has to be reached by scrolling.
    for (int i = 1; i <= 45; ++i) app.add({.id = 900 + i, .title = QString{"Avis %1"}.arg(i), .type = "info"});
    app.open("/notifications");
    app.scrollTo("Avis 1");
    EXPECT_TRUE(app.shows("Avis 1"));
}

TEST(Notifications, AreAllReadAtOnce) {
    Inbox app;
    app.tap("Notifications, 3 non lues");
    EXPECT_TRUE(app.shows("Non lue. Stock bas. Kalyo K15 : 2 pièces en stock.…"));
    // Two dropped connections make the tap fail, and the entries must stay unread. The single lost
    // answer further down must not show as a failure.
    app.service.dropConnection("POST", 2);
    app.tap("Tout marquer lu");
    EXPECT_TRUE(app.shows("La connexion a coupé : …"));
    EXPECT_TRUE(app.shows("Non lue. Stock bas…"));
    app.service.cutAnswer("POST", 1);
    app.tap("Tout marquer lu");
    EXPECT_TRUE(app.hides("Tout marquer lu"));
    EXPECT_TRUE(app.shows("Stock bas. Kalyo…"));
    EXPECT_TRUE(app.shows("Notifications"));
}

TEST(Notifications, OpenTheirPageThoughTheyCanNotBeMarked) {
    Inbox app;
    app.open("/notifications");
    // Without a number the POSTs go on failing. The page opens all the same, but the entry still
    // counts as unread.
    app.service.dropConnection("POST");
    app.tap("Non lue. Dette échue…");
    EXPECT_TRUE(app.waitUntil([&] { return app.location() == "/dettes"; }));
    EXPECT_TRUE(app.shows("Notifications, 3 non lues"));
}

TEST(Notifications, WhatAnEmployeeMayNotOpenStaysClosed) {
    // A plain ShopApp, since Inbox would give the notification to account 1 and the employee is
    // account 2.
    ShopApp app{logins::employee, {420, 800}};
    app.service.world().notifications.push_back(
        {.id = 90, .account = 2, .title = "Dette échue", .type = "dette", .created = now()});
    app.open("/notifications");
    app.tap("Non lue. Dette échue…");
    EXPECT_TRUE(app.shows("Cette page ne vous est pas ouverte."));
    EXPECT_EQ(app.location(), "/notifications");
    app.tap("Tout marquer comme lu");
    EXPECT_TRUE(app.hides("Tout marquer comme lu"));
}
