/*
 * Drives the shop's dashboard through a whole app against a simulated service, and checks its
 * figures, order, access rights, failures and tips. Most tests change the simulated shop or
 * account first, then sign in through DashboardApp and read the texts on the page. The service's
 * world, its answers and the manual clock are shared state, so what the first load should see must
 * be set before entering. Request counts show what is loaded once, again, or not at all. The last
 * test calls the choice of tips directly, without an app.
 */
#include "app/core/session.h"
#include "app/frame/app_root.h"
#include "app/shop/dashboard/daily_tips.h"
#include "tests/service/world.h"
#include "tests/support/shop_app.h"

namespace {

constexpr auto page = "/tableau-de-bord";

// An afternoon in March.
struct DashboardApp : private ManualClock, ShopApp {
    // The clock is the first base, so time is already fixed when the app is built, and it is still
    // there while the app is torn down.
    explicit DashboardApp(Login user = logins::owner, QSize size = {1280, 1600})
        : ManualClock{DateTime::local(2026, 3, 18, 15)}, ShopApp{std::nullopt, size}, user_{user} {}

    using ManualClock::advance;
    // A reference into the service's own world: a change made here shows in answers given later,
    // not in those already on the page.
    server::Shop& shop() { return service.world().shops.front(); }
    server::Account& account() { return *service.world().accountCalled(user_.phone); }

    // Steps back in whole days of 24 hours from the manual clock, so daysAgo 1 is 17 March at
    // 15:00. The shop needs at least one product.
    void sell(int daysAgo, server::Francs price) {
        const DateTime day = now().addMilliseconds(-24LL * 3'600'000 * daysAgo);
        const server::SaleLine line{shop().newId(), shop().products.front().id, 1, price / 2, price};
        shop().sales.push_back({.id = shop().newId(), .date = day, .seller = 1, .lines = {line}});
    }
    void enter() {
        signIn(user_);
        waitUntil([this] { return location() == page; });
    }

    // Of these texts, as they stand on the page.
    QStringList order(const QStringList& wanted) {
        // Checked first, because a text that is missing would otherwise just drop out of the
        // result.
        for (const QString& text : wanted) EXPECT_TRUE(shows(text));
        QStringList found = texts();
        found.removeIf([&](const QString& text) { return !wanted.contains(text); });
        // Keeps the first place of a text that occurs more than once, so the list can be compared
        // with an expected one.
        found.removeDuplicates();
        return found;
    }

private:
    Login user_;
};

}  // namespace

TEST(Dashboard, ComparesTheSalesOfTheDay) {
    DashboardApp app;
    app.shop().sales.clear();
    app.sell(0, 10'000);
    app.sell(1, 15'000);
    app.enter();
    EXPECT_TRUE(app.shows("10 000 F"));
    EXPECT_TRUE(app.shows("1 vente"));
    // 10 000 against 15 000 is a third less, hence −33 %. No sale was entered for seven days ago,
    // which gives a word instead of a percentage.
    EXPECT_TRUE(app.shows("Hier : −33 %"));
    EXPECT_TRUE(app.shows("Il y a 7 jours : rien"));

    app.tap("Ventes du jour");
    EXPECT_EQ(app.location(), "/ventes");
    app.sell(0, 5'000);  // on another device
    app.advance(5s);
    app.open(page);
    // 10 000 + 5 000 now equals yesterday's 15 000.
    EXPECT_TRUE(app.shows("Hier : 0 %"));
    EXPECT_EQ(app.service.countRequests("GET /statistiques/evolution"), 2) << "once a visit";

    app.waitForAnswers();  // or those under way would come too late
    // From 15:00:05 this leads just past midnight, to the 19th, for which no sale exists.
    app.advance(9h - 1s);
    app.waitForAnswers();
    app.advance(1s);
    EXPECT_TRUE(app.shows("Aucune vente enregistrée aujourd’hui")) << "it is the next day";
}

TEST(Dashboard, BeginsWithWhatIsUsedMost) {
    const QString sales = "Ventes du jour", sell = "Enregistrer une vente", stock = "Entrer du stock",
                  clients = "Mes clients", debts = "Suivre mes dettes";
    const struct {
        // Views are counted by path, not by the label on the button. In the last case stock (9)
        // and debts (3) come forward, while the others keep their order from the first case.
        QMap<QString, int> views;
        QStringList order;
    } cases[]{{{}, {sell, stock, clients, debts, sales}},
              {{{"/ventes", 9}, {"/stock", 3}}, {sales, sell, stock, clients, debts}},
              {{{"/stock", 9}, {"/dettes", 3}}, {stock, debts, sell, clients, sales}}};
    for (const auto& [views, order] : cases) {
        DashboardApp app;
        app.account().screenViews = views;
        app.enter();
        // Each attempt runs order(), whose own expectations count too: a text missing in one
        // attempt fails the test even if a later one succeeds.
        EXPECT_TRUE(app.waitUntil([&] { return app.order(order) == order; }))
            << app.order(order).join(", ").toStdString();
    }
}

TEST(Dashboard, NothingMovesOnceItHasBeenRead) {
    DashboardApp app;
    app.service.answerSlowly(2s, "GET /usage/habitudes");
    app.enter();
    // The account's views aren't set here, so the second order rests on those the simulated world
    // begins with.
    const QStringList first{"Enregistrer une vente", "Ventes du jour"},
        usual{"Ventes du jour", "Enregistrer une vente"};
    EXPECT_EQ(app.order(first), first);
    app.advance(2s);
    EXPECT_TRUE(app.waitForAnswers());
    // The late answer has arrived but must not move buttons under the user's finger; it takes
    // effect on the next visit.
    EXPECT_EQ(app.order(first), first);
    app.open("/clients");
    app.open(page);
    EXPECT_EQ(app.order(first), usual);
}

TEST(Dashboard, ItsOrderIsAskedForWhileTheProgramStarts) {
    ManualClock clock;
    Surroundings around;
    // A stored session replaces signing in, so the requests seen here come from the start itself.
    around.storeInAdvance(around.newSession());
    TestApp app{AppRoot{}, around.providers};
    const auto asked = [&] { return around.service.countRequests("GET /usage/habitudes"); };
    EXPECT_TRUE(app.waitUntil([&] { return asked() == 1 && Surroundings::isAllAnswered(); }));
    // Only the habits are fetched this early; the figures wait.
    EXPECT_EQ(around.service.countRequests("GET /stat"), 0);
    clock.advance(3s);
    EXPECT_TRUE(app.shows("Ventes du jour…"));
    EXPECT_EQ(asked(), 1);
}

TEST(Dashboard, ShowsAnEmployeeWhatIsOpenToThem) {
    const struct {
        QStringList access, shown, hidden;
    } cases[]{
        {{"clients", "ventes"},
         {"Jamm Mobile", "Mes clients", "Enregistrer une vente", "Les totaux sont réservés …"},
         {"Entrer du stock", "Suivre mes dettes", "Stock sous le seuil", "Valeur totale"}},
        {{"stock"}, {"Entrer du stock", "Stock sous le seuil"}, {"Ventes du jour", "Mes clients"}},
        {{"caisse"}, {"Mon budget"}, {"Votre patron ne vous a encore rien ouvert. …"}},
        {{"commandes"}, {"Commandes"}, {"Votre patron ne vous a encore rien ouvert. …"}},
        {{},
         {"Employé · ce que votre patron vous a ouvert", "Votre patron ne vous a encore rien ouvert. …"},
         {"Ventes"}},
    };
    for (const auto& [access, shown, hidden] : cases) {
        DashboardApp app{logins::employee};
        // Must come before enter(), so that the page is built with these rights.
        app.account().memberships.front().access = access;
        app.enter();
        for (const QString& text : shown) EXPECT_TRUE(app.shows(text));
        // Without this wait, a text could count as hidden merely because its answer was still
        // under way.
        app.waitForAnswers();
        for (const QString& text : hidden) EXPECT_TRUE(app.hides(text));
        EXPECT_EQ(app.service.countRequests("GET /statistiques/tableau-de-bord"), 0);
        app.providers().loadAgainWhatIsWatched();
        app.waitForAnswers();
        // Counts the whole visit, reload included. It is an upper limit because some of these
        // rights may lead to no such request.
        EXPECT_LE(app.service.countRequests("GET /statistiques"), 1) << "what was refused isn't asked for again";
    }
}

TEST(Dashboard, OneCardThatFailsLeavesTheOthersAlone) {
    DashboardApp app;
    // Covers both the sales of the day and the totals, so two cards fail, each with its own
    // message.
    app.service.failWith(500, "GET /statistiques");
    app.enter();
    EXPECT_TRUE(app.shows("Les ventes du jour n’ont pas pu être chargées."));
    EXPECT_TRUE(app.shows("Le chargement a échoué"));
    EXPECT_TRUE(app.shows("Stock sous le seuil"));
    app.service.behave();
    app.tap("Réessayer");
    EXPECT_TRUE(app.shows("Hier : …"));
    // The sales card has recovered by now, so this tap reaches the button of the other failed
    // card.
    app.tap("Réessayer");
    EXPECT_TRUE(app.shows("Valeur totale"));
    // Trying again repeats only what failed: the cards that had loaded are not fetched a second
    // time.
    for (const char* line : {"GET /stocks/alertes", "GET /usage/habitudes"})
        EXPECT_EQ(app.service.countRequests(line), 1);
}

TEST(Dashboard, LeadsToWhatIsShortAndLeavesTheDepotToTheUser) {
    DashboardApp app;
    const server::Id backRoom = app.shop().depots.back().id;
    // A threshold of 0 elsewhere leaves the last depot as the only one that can be short. The
    // message below expects it to be called « Réserve ».
    for (server::StockItem& item : app.shop().stock) item.threshold = item.depot == backRoom ? 1'000 : 0;
    app.enter();
    for (const char* way : {"Voir le stock", "… à réapprovisionner"}) {
        app.tap(way);
        EXPECT_TRUE(app.shows("Ce qui est sous le seuil se trouve dans « Réserve »."));
        EXPECT_FALSE(app.isSelected("Réserve")) << "the counter sells from there, too";
        app.tap("Tableau de bord");
    }
}

TEST(Dashboard, ARefusalIsNotTheLastWordForAnOwner) {
    DashboardApp app;
    // Unlike the employee's refusal above, which is not asked for again, an owner's 403 can be
    // tried again.
    app.service.failWith(403, "GET /statistiques/evolution");
    app.enter();
    EXPECT_TRUE(app.shows("Les ventes du jour n’ont pas pu être chargées."));
    app.service.behave();
    app.tap("Réessayer");
    EXPECT_TRUE(app.shows("Hier : …"));
}

TEST(Dashboard, ANewShopBeginsWithItsStock) {
    DashboardApp app;
    server::Shop& shop = app.shop();
    // The products stay, so the invitation depends on empty stock and not on an empty catalogue.
    shop.sales.clear(), shop.stock.clear(), shop.devices.clear(), shop.debts.clear(), shop.payments.clear();
    app.enter();
    EXPECT_TRUE(app.shows("Commencez par votre stock"));
    EXPECT_TRUE(app.shows("Aucune vente enregistrée aujourd’hui"));
    app.tabTo("Entrer mon stock");
    app.press("Return");
    EXPECT_EQ(app.location(), "/stock");
}

TEST(Dashboard, TipsTurnOverByKeyboardAndLeadToTheirScreen) {
    DashboardApp app{logins::owner, {420, 1600}};
    app.enter();
    // Works out the expected tips from the same session and date as the page. It has to follow
    // enter(), as there is no session to read before.
    const Tips tips = tipsOfTheDay(app.providers().read(sessionProvider).session, now().date(), builtInTips());
    EXPECT_TRUE(app.shows(tips[0].titre));
    app.tabTo("Fiche suivante");
    app.press("Return");
    EXPECT_TRUE(app.shows(tips[1].texte));
    EXPECT_TRUE(app.hides(tips[0].texte));
    // The second tip of this date must have an action, since it is dereferenced unchecked. Another
    // date or other built-in tips can change which one that is.
    app.tabTo(*tips[1].action);
    app.press("Return");
    EXPECT_EQ(app.location(), tips[1].chemin);
}

TEST(Dashboard, ATipThatOffersASaleBeginsOne) {
    DashboardApp app;
    // The tip has only a path and an action, so it must be accepted without title or text.
    app.service.answerInstead(R"({"data": [{"chemin": "/ventes", "action": "Nouvelle vente"}]})", "GET /astuces");
    app.enter();
    app.tap("Nouvelle vente");
    EXPECT_TRUE(app.shows("Le stock sort et la marge se calcule."));
}

TEST(Dashboard, TipsOfTheDayAreThreeThatTheUserCanFollow) {
    // The fifth value is the access a tip needs. The true on tip 5 keeps it from the employee, but
    // not from the owner or from someone without a session.
    const Tips tips{{"1", "", {}, {}, "stock"}, {"2"}, {"3", "", {}, {}, "ventes"}, {"4"}, {"5", "", {}, {}, {}, true}};
    // An owner has no access list, and that counts as access to everything: tips 1 and 3 both
    // appear.
    const SessionModel owner, employee{.acces = QStringList{"ventes"}};
    const struct {
        std::optional<SessionModel> session;
        QDate today;
        // The start moves on by one each day and wraps round. The employee can follow 2, 3 and 4,
        // so 1 January gives 234 and the next day 342. Without a session 2, 4 and 5 remain, which
        // gives 452 on 2 January.
        QString chosen;
    } cases[]{{owner, {2026, 1, 1}, "123"},    {owner, {2026, 1, 4}, "451"},    {owner, {2025, 12, 31}, "512"},
              {employee, {2026, 1, 1}, "234"}, {employee, {2026, 1, 2}, "342"}, {std::nullopt, {2026, 1, 2}, "452"}};
    for (const auto& [session, today, chosen] : cases) {
        QString titles;
        for (const Tip& tip : tipsOfTheDay(session, today, tips)) titles += tip.titre;
        EXPECT_EQ(titles, chosen);
    }
}
