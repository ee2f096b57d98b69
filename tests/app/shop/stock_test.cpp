/*
 * Drives the app's stock pages and device forms as a user would, by typing, tapping and reading
 * what is shown, against a simulated server. The helpers reach straight into the server's world,
 * so a test can compare the screen with what was saved, or change something as a colleague would
 * while a form is open. Requests that are held, refused or cut off show what the app tells its
 * user then, and that goods and costs are still booked once.
 */
#include "app/shop/services/stock.h"

#include "app/kit/text_format.h"
#include "app/shop/stock/stock_edit_forms.h"
#include "tests/app/shop/sheets_app.h"

// Goods in stock: finding, selling and correcting them, and sending them to another shop.

namespace {

struct StockApp : ShopApp {
    using ShopApp::ShopApp;

    server::Shop& shop(size_t number = 0) { return service.world().shops[number]; }
    // Searches by the name that the server has now, and the product must exist. After a renaming
    // only the new name finds it.
    server::Product& product(const QString& name, size_t number = 0) {
        return *std::ranges::find(shop(number).products, name, &server::Product::name);
    }
    // Looks in the shop's first depot only, and throws if the product isn't stocked there. The
    // result refers to the server's own item, so a test can change it in place.
    server::StockItem& item(const server::Product& product, size_t number = 0) {
        for (server::StockItem& item : shop(number).stock)
            if (item.product == product.id && item.depot == shop(number).depots.front().id) return item;
        throw std::runtime_error{"not in stock"};
    }
    int quantity(const QString& name, size_t number = 0) {
        return shop(number).quantity(item(product(name, number), number));
    }

    // The name has to fit exactly one reference, as the count of one is waited for before the test
    // goes on.
    void find(const QString& name) {
        open("/stock");
        type("Rechercher un modèle…", name);
        EXPECT_TRUE(shows("1 référence"));
    }
    void openReference(const QString& name) {
        find(name);
        tap("…" + name);
        EXPECT_TRUE(shows("Derniers mouvements"));
    }
};

// A phone in stock, and the forms that change it.
struct DeviceFormsApp : SheetsApp {
    // Copies the phone as the app sees it into `shown`, by searching the lots of its article for
    // the id. The forms start from this copy, so a later change to known() is news to them.
    DeviceFormsApp() {
        detail = resultOf(providers().load(articleDetailProvider, known().product));
        for (const LotModel& lot : detail.lots)
            for (const AppareilModel& each : lot.appareils)
                if (each.id == id) shown = each;
    }
    // Looks the phone up on the server at each call, so it tells what has been saved by then.
    server::Device& known() { return *server::find(shop().devices, id); }

    // The order counts: known() searches by id, so id has to be set before depot is.
    const qint64 id = device("en_stock").id, depot = known().depot;
    DetailArticleModel detail;
    AppareilModel shown;
    // Stays empty until a form ends with a result, which is what the tests wait for.
    std::optional<AppareilModel> changed;
};

}  // namespace

TEST(Stock, IsNarrowedByTextKindAndState) {
    StockApp app;
    // One of the two references that "charg" finds runs out, so "En rupture" leaves just this one.
    app.item(app.product("Chargeur double USB")).pieces = 0;
    app.open("/stock");
    // Takes the expected number from the server's data, the items of the first depot, and counts
    // anew at each call.
    const auto count = [&, depot = app.shop().depots.front().id] {
        return std::ranges::count(app.shop().stock, depot, &server::StockItem::depot);
    };
    EXPECT_TRUE(app.shows(formatCount(count()) + " références au total"));

    app.type("Rechercher un modèle…", "charg");
    EXPECT_TRUE(app.shows("2 références au total"));
    app.tap("En rupture");
    EXPECT_TRUE(app.shows("1 référence"));
    EXPECT_TRUE(app.shows("Chargeur double USB"));
    // Adds a third filter to the text and the state, so that clearing has to undo all three, the
    // search field included.
    app.tapNth(2, "Tablettes");  // the first is the menu's
    app.tap("Effacer les filtres");
    EXPECT_TRUE(app.shows(formatCount(count()) + " références au total"));
    EXPECT_EQ(app.valueOf("Rechercher un modèle…"), "");

    // A detour through the history drops the search as well, so the full number is back.
    app.type("Rechercher un modèle…", "charg");
    app.tap("Historique");
    app.tap("Tout le stock");
    EXPECT_TRUE(app.shows(formatCount(count()) + " références au total"));
}

TEST(Stock, ASearchInALowWindowLeadsToWhatItFinds) {
    StockApp app{logins::owner, {853, 440}};
    app.find("Kalyo K35");
    // In so low a window the keyboard alone has to lead from the search to the reference.
    app.press("Down, Return");
    EXPECT_TRUE(app.shows("Derniers mouvements"));
    app.tap("Retour");
    app.tap("Effacer la recherche");
    const server::Id watches = std::ranges::find(app.shop().categories, "montre", &server::Category::slug)->id;
    // Takes all watches off the server's stock. The app learns of it with the refresh, and the
    // empty kind then says how to fill it.
    std::erase_if(app.shop().stock, [&](const server::StockItem& item) {
        return server::find(app.shop().products, item.product)->category == watches;
    });
    app.tap("Actualiser");
    app.tap("Montres…");
    EXPECT_TRUE(app.shows("Rien en montres pour l’instant. Touchez « + » pour en entrer."));
}

TEST(Stock, APhoneIsSoldFromItsReferenceAndAllListsAgree) {
    StockApp app;
    const QString name = "Kalyo K35";
    const int before = app.quantity(name);
    app.openReference(name);
    app.tap("Vendre");
    // A phone that can be sold by scanning: of this model, in the first depot, in stock and with a
    // number.
    const auto isFree = [&](const server::Device& device) {
        return device.product == app.product(name).id && device.depot == app.shop().depots.front().id &&
               device.state == "en_stock" && !device.imei.isEmpty();
    };
    const QString number = std::ranges::find_if(app.shop().devices, isFree)->imei;
    app.scan(number);
    app.tap("Vendre (1)");
    app.press("F2");
    app.tap("Confirmer · …");
    EXPECT_TRUE(app.shows("V-…")) << "the sale's page";
    EXPECT_EQ(std::ranges::find(app.shop().devices, number, &server::Device::imei)->state, "vendu");
    app.tap("Retour");
    EXPECT_TRUE(app.shows(formatCount(before - 1))) << "on the reference's page";

    // The reference's page, the stock list and the counter's list are loaded separately, so each
    // has to be compared with before - 1.
    const auto isOf = [&](const ArticleStockModel& article) { return article.produitId == app.product(name).id; };
    const auto shown = resultOf(app.providers().load(shownStockProvider)).articles;
    EXPECT_EQ(std::ranges::find_if(shown, isOf)->quantite, before - 1);
    const auto toSell = resultOf(app.providers().load(stockToSellProvider)).articles;
    const auto atTheCounter = std::ranges::find_if(toSell, [&](const auto& each) { return isOf(each->article); });
    EXPECT_EQ((*atTheCounter)->article.quantite, before - 1);
}

TEST(Stock, AThresholdWarnsInTheList) {
    StockApp app;
    const QString name = "Verre trempé 6,1 pouces";
    // 7 pieces are fewer than the 12 set below, which puts the article under "Sous le seuil".
    app.item(app.product(name)).pieces = 7;
    app.find(name);
    app.tap("Actions");
    app.tap("Seuil d’alerte");
    app.type("Quantité minimale", "");
    app.press("Return");
    EXPECT_TRUE(app.shows("Saisissez une quantité."));
    app.type("12");
    app.press("Return");
    EXPECT_TRUE(app.shows("Seuil d’alerte enregistré."));
    EXPECT_TRUE(app.shows("Seuil 12"));
    app.tap("Sous le seuil");
    EXPECT_TRUE(app.shows("1 référence"));
    EXPECT_EQ(app.item(app.product(name)).threshold, 12);
}

TEST(Stock, AnArticleIsPutRight) {
    StockApp app;
    app.openReference("Support de voiture");
    app.tap("Modifier");
    app.type("Nom", "S");
    app.type("Quantité", "");
    app.press("Return");
    EXPECT_TRUE(app.shows("Donnez un nom à l’article."));
    EXPECT_TRUE(app.shows("Combien en avez-vous ?"));
    app.type("Nom", "Support magnétique");
    app.type("Quantité", "31");
    app.type("Prix de vente", "4500");
    // The stock falls by one while the form is open. The typed 31 is a count, not a difference: a
    // difference taken from the old stock would now end at 30. Nothing is saved yet, so the server
    // still knows the old name.
    --app.item(app.product("Support de voiture")).pieces;  // sold by a colleague
    app.press("Return");
    app.tap("Enregistrer 31");
    EXPECT_TRUE(app.shows("Article modifié."));
    EXPECT_TRUE(app.shows("Support magnétique")) << "the page's title";
    EXPECT_TRUE(app.shows("= 31")) << "among its movements";
    EXPECT_EQ(app.quantity("Support magnétique"), 31);
    EXPECT_EQ(app.product("Support magnétique").price, 4'500);
}

TEST(Stock, GoodsGoToAnotherShopOnceThoughTheAnswerIsLost) {
    StockApp app{logins::memberOfTwoShops};
    const QString name = "Câble USB-C 1 m";
    app.open("/stock");
    // This shop is number 1 in the server's world and sends; Jamm Mobile, number 0, receives.
    app.tap("Thiès Connect");
    EXPECT_TRUE(app.waitUntil([&] { return app.location() != "/espaces"; }));
    app.openReference(name);
    // One piece more than there is gets refused, and the message names the upper limit.
    const int here = app.quantity(name, 1);
    app.tap("Envoyer");
    app.type("Combien", QString::number(here + 1));
    app.press("Return");
    EXPECT_TRUE(app.shows("Entre 1 et " + formatCount(here) + " : c’est ce qu’il y a en stock."));
    const int there = app.quantity(name);
    app.type("Combien", "2");
    // The goods are moved, but the answer is lost. The app has to find out that it worked: one
    // request, 2 pieces fewer here and 2 more there. Sending it again blindly could move 4.
    app.service.cutAnswer("POST", 1);
    app.press("Return");
    EXPECT_TRUE(app.shows("2 " + name + " envoyé(s) à Jamm Mobile."));
    EXPECT_EQ(app.service.countRequests("POST /stocks"), 1);
    EXPECT_EQ(app.quantity(name, 1), here - 2);
    EXPECT_EQ(app.quantity(name), there + 2);
}

TEST(Stock, TellsHowItMovedPageByPage) {
    StockApp app;
    app.open("/stock");
    app.tap("Historique");
    EXPECT_TRUE(app.shows("Avant / après"));
    EXPECT_FALSE(app.isEnabled("Précédent"));
    app.tap("Suivant");
    EXPECT_TRUE(app.shows("Page 2 sur …"));
    app.tap("Réserve");
    EXPECT_TRUE(app.hides("Page 2 sur …")) << "another depot begins with its first page";
}

TEST(Stock, NamesTheDepotThatGoodsGoToInANarrowWindowToo) {
    StockApp app;
    app.open("/stock");
    app.tap("Réserve");
    // The depot is picked in the wide window, and the pick has to outlast the change of size.
    app.resize({853, 440});
    EXPECT_TRUE(app.isSelected("Réserve"));
    app.tap("Boutique");
    EXPECT_FALSE(app.isSelected("Réserve"));
}

TEST(Stock, AnEntryThatWaitsForTheLineOpensAboveNoOtherPage) {
    StockApp app;
    app.find("Chargeur double USB");
    // The depots have to be read again and their request is held, so the entry form can't open
    // yet. Meanwhile the user goes on to a reference; when the answer comes at last, the form must
    // not open over that page.
    app.service.holdBack("GET /stocks");
    app.providers().invalidate(stocksProvider);
    app.tap("Entrée");
    app.tap("…Chargeur double USB");
    EXPECT_TRUE(app.waitUntil([&] { return app.location() != "/stock"; }));
    app.service.letGo();
    EXPECT_TRUE(app.shows("Derniers mouvements"));
    EXPECT_TRUE(app.hides("Que voulez-vous entrer ?"));
}

TEST(Stock, IsEnteredWhileTheLineIsDown) {
    StockApp app;
    app.find("Chargeur double USB");
    // Saving a threshold first makes what was kept for offline use older than the last change. It
    // has to be good enough for the entry form all the same.
    app.tap("Actions");
    app.tap("Seuil d’alerte");
    app.type("Quantité minimale", "12");
    app.press("Return");
    EXPECT_TRUE(app.shows("Seuil d’alerte enregistré."));  // what was kept for such a time is older
    app.service.dropConnection();
    app.providers().invalidate(stocksProvider);
    app.tap("Entrée");
    EXPECT_TRUE(app.shows("Que voulez-vous entrer ?"));
}

TEST(Stock, LeavesWithoutAClientWhereOneMayChooseNone) {
    // Nobody is signed in at first, so the rights are in place when the employee signs in. With
    // "stock" alone the form has to do without the choice of a client.
    StockApp app{ShopApp::nobody};
    app.service.world().accountCalled(logins::employee.phone)->memberships.front().access = {"stock"};
    app.signIn(logins::employee);
    app.open("/stock");
    app.tap("Sortie");
    EXPECT_TRUE(app.shows("Quantité sortie"));
    EXPECT_TRUE(app.hides("Nouveau client"));
}

TEST(Stock, IsHiddenFromOtherShops) {
    StockApp app;
    app.find("Kalyo K35");
    // The first tap meets a failing server, so the switch goes back to on. The second one gets
    // through and hides the stock.
    app.service.failWith(500, "POST /boutiques", 1);
    app.tap("Dire au réseau ce que j’ai en stock");
    EXPECT_TRUE(app.waitUntil([&] { return app.isSelected("Dire au réseau ce que j’ai en stock"); }));
    app.tap("Dire au réseau ce que j’ai en stock");
    EXPECT_TRUE(app.shows("Votre stock reste invisible aux autres boutiques."));
    EXPECT_TRUE(app.waitUntil([&] { return !app.shop().isStockVisible; }));

    // The stock is to be shown again, but the answer and then the line are lost, so the page
    // admits that it doesn't know. The reload afterwards tells that the change had reached the
    // server.
    app.service.loseAnswer("POST /boutiques", 1);
    app.loseLineAfter("POST /boutiques", [&] { app.tap("Dire au réseau ce que j’ai en stock"); });
    EXPECT_TRUE(app.shows("On ne sait pas encore si les autres boutiques voient votre stock."));
    app.service.behave();
    app.providers().loadAgainWhatIsWatched();
    EXPECT_TRUE(app.shows("Un confrère qui cherche un modèle voit votre nom, …"));
}

TEST(StockedDevice, CostsMoreAfterItsRepair) {
    DeviceFormsApp app;
    // `shown` is the cost when the form opens, `cost` what it is after the colleague's repair.
    const server::Francs shown = app.known().cost, cost = shown + 2'000;
    // Started without waiting for it, because the form ends only after the typing below; its
    // result goes to app.changed.
    start(app.keep(openRepairCostForm(app.page, app.depot, app.detail.produit, app.shown), &app.changed));
    // This has to come after the opening: the form announces shown + 15'000, yet 15'000 must be
    // added to the newer cost. Saving the announced sum would lose the colleague's 2'000.
    app.known().cost += 2'000;  // a colleague's repair
    app.type("Coût de la réparation (FCFA)", "0");
    app.press("Return");
    EXPECT_TRUE(app.shows("Tapez ce que la réparation a coûté."));
    app.type("Coût de la réparation (FCFA)", "15000");
    EXPECT_TRUE(app.shows("… = " + formatMoney(shown + 15'000)));
    // The repair is booked though its answer is lost; booking it again would add 30'000 in all.
    app.service.cutAnswer("POST", 1);
    app.press("Return");
    EXPECT_TRUE(app.waitUntil([&] { return app.changed.has_value(); }));
    EXPECT_EQ(app.changed->prixAchat, cost + 15'000);
    EXPECT_EQ(app.known().cost, cost + 15'000);
}

TEST(StockedDevice, CostsItsRepairWhereNoPriceWasKnown) {
    DeviceFormsApp app;
    // An unknown price is 0 on the server and absent in the app. Both are set here, as the
    // constructor has already made the copy.
    app.known().cost = 0;
    app.shown.prixAchat.reset();
    start(app.keep(openRepairCostForm(app.page, app.depot, app.detail.produit, app.shown), &app.changed));
    // With no price to add to, the repair alone becomes the cost.
    app.type("Coût de la réparation (FCFA)", "15000");
    app.press("Return");
    EXPECT_TRUE(app.waitUntil([&] { return app.changed.has_value(); }));
    EXPECT_EQ(app.known().cost, 15'000);
}

TEST(StockedDevice, IsPutRightWithoutTouchingWhatWasLeftAlone) {
    DeviceFormsApp app;
    start(app.keep(openDeviceEditForm(app.page, app.depot, app.detail.produit, app.shown), &app.changed));
    // The number of another phone, which the form has to refuse for this one.
    const QString taken = app.device("en_stock", 0, 1).imei;
    app.type("IMEI", taken);
    app.press("Return");
    EXPECT_TRUE(app.shows("Ce numéro est déjà celui d’un autre appareil."));
    // Emptying the number counts as leaving it alone, so the request holds the price and nothing
    // else. The whole body is compared, so that any further field sent along would be noticed.
    app.type("IMEI", "");
    app.type("Prix de vente", "99000");
    app.tap("Enregistrer");
    EXPECT_TRUE(app.waitUntil([&] { return app.changed.has_value(); }));
    const Json wanted = {{"prix_vente", 99'000}};
    EXPECT_EQ(app.service.lastRequest("POST /stocks").body, wanted);
    EXPECT_EQ(app.changed->numeroImei, app.shown.numeroImei) << "an emptied field takes nothing away";
}
