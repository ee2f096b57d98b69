/*
 * Edits the user's shop and opens new ones through the app's own fields and buttons, then checks
 * both what the page shows and what the service's world holds. The world is also changed directly,
 * to play another device, and the service can be told to lose answers. MyShop carries the lookups
 * and the half-filled form that the tests share. A failure has to be set up before the key or
 * button that sends the request.
 */
#include "app/core/startup_values.h"
#include "tests/app/account/picture_file.h"
#include "tests/service/sample.h"
#include "tests/service/world.h"
#include "tests/support/shop_app.h"

// The shop as others see it, what its owner changes of it, and one more.

namespace {

struct MyShop : ShopApp {
    using ShopApp::ShopApp;

    // Looked up anew at each call, so a check made after a save reads what the service holds by
    // then. The world must contain mainShop.
    server::Shop& shop() { return *server::find(service.world().shops, server::mainShop); }
    // Gives the addresses and not a count, so one comparison shows that a single shop was made and
    // that its address came with it.
    std::vector<QString> shopsCalled(const QString& name) {
        std::vector<QString> addresses;
        for (const server::Shop& each : service.world().shops)
            if (each.name == name) addresses.push_back(each.address);
        return addresses;
    }
    // Stops short of sending, so that a test can first arrange how the answer gets lost and then
    // press Return. The spaces around the name are there to be trimmed: the tests look for "Jamm
    // Colobane" without them.
    void typeNewShop() {
        open("/compte");
        tap("Ajouter une boutique…");
        type("Nom de la boutique", " Jamm Colobane ");
        type("Adresse (facultatif)", "Cantine 12");
    }
};

}  // namespace

TEST(MyShopPage, IsEditedWithItsPictures) {
    const PictureFile picture;
    MyShop app;
    app.shop().district = "Colobane";  // by another device
    app.open("/ma-boutique");
    EXPECT_TRUE(app.shows("Colobane, Dakar"));
    app.tap("Modifier");
    app.type("Nom de la boutique", "");
    app.tap("Enregistrer");
    EXPECT_TRUE(app.shows("Donnez un nom à la boutique."));
    app.type("Nom de la boutique", "Jamm Téléphones ");
    app.type("Téléphone", "12");
    app.tap("Changer le logo");
    app.tap("Enregistrer");
    EXPECT_TRUE(app.shows("Ce numéro n’est pas valide."));
    app.type("Téléphone", "");
    // The save reaches the service but its answer is lost once; the page must still end in
    // success.
    app.service.cutAnswer("POST /boutiques/3", 1);
    app.tap("Enregistrer");
    EXPECT_TRUE(app.shows("Boutique mise à jour."));
    EXPECT_TRUE(app.shows("Voir la photo de la boutique"));
    EXPECT_TRUE(app.shows("Jamm Téléphones"));
    EXPECT_EQ(app.shop().name, "Jamm Téléphones");
    EXPECT_EQ(app.shop().district, "Colobane");
    EXPECT_EQ(app.shop().phone, "");
    EXPECT_EQ(app.shop().cover, "");
}

TEST(MyShopPage, EditingKeepsWhatAnotherDeviceSaves) {
    MyShop app;
    app.open("/ma-boutique");
    EXPECT_TRUE(app.isEnabled("Modifier"));
    // The town changes before the form opens and must appear in it. The address changes while the
    // form is open, and saving another field must not put the old one back.
    app.shop().town = "Rufisque";
    app.tap("Modifier");
    EXPECT_TRUE(app.waitUntil([&] { return app.valueOf("Ville") == "Rufisque"; }));
    app.shop().address = "Cantine 12";
    app.type("Quartier", "Colobane");
    app.tap("Enregistrer");
    EXPECT_TRUE(app.shows("Boutique mise à jour."));
    EXPECT_EQ(app.shop().address, "Cantine 12");
}

TEST(NewShop, IsOpenedOnceWhateverBecomesOfTheAnswer) {
    MyShop app;
    app.typeNewShop();
    app.service.cutAnswer("POST /boutiques", 1);
    app.press("Return");
    EXPECT_TRUE(app.shows("Jamm Colobane est ouverte."));
    EXPECT_TRUE(app.shows("Vous y êtes.…"));
    EXPECT_EQ(app.shopsCalled("Jamm Colobane"), std::vector<QString>{"Cantine 12"});
    EXPECT_EQ(app.location(), "/tableau-de-bord");
    app.open("/ma-boutique");
    EXPECT_TRUE(app.shows("Jamm Colobane")) << "the one worked in";
    app.open("/compte");
    EXPECT_TRUE(app.shows("Changer de compte, Jamm Colobane"));
}

TEST(NewShop, IsFoundWhenTheLineComesBack) {
    MyShop app;
    app.typeNewShop();
    app.service.cutAnswer("POST /boutiques", 1);
    app.loseLineAfter("POST /boutiques", [&] { app.press("Return"); });
    EXPECT_TRUE(app.shows("La connexion a coupé : on ne sait pas encore si c’est enregistré. …"));
    // The shop already exists from the first Return. The second must recognise it, which is why
    // one shop is expected below and not two.
    app.service.behave();
    app.press("Return");
    EXPECT_TRUE(app.shows("Jamm Colobane est ouverte."));
    EXPECT_EQ(app.shopsCalled("Jamm Colobane").size(), 1u);
}

TEST(NewShop, LeavesWhatIsTypedElsewhere) {
    MyShop app;
    app.open("/compte");
    // An unsaved entry in another form on the same page. It keeps the app from moving to the new
    // shop: the location, the active space and the town all stay as they were.
    app.type("Ville", "Thiès");
    app.typeNewShop();
    app.press("Return");
    EXPECT_TRUE(app.shows("« Changer de compte » vous y mène."));
    EXPECT_EQ(app.valueOf("Ville"), "Thiès");
    EXPECT_EQ(app.location(), "/compte");
    EXPECT_EQ(app.providers().read(activeSpaceIdProvider), server::mainShop);
    EXPECT_TRUE(app.shows("Changer de compte, Jamm Mobile"));
}
