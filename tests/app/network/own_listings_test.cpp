/*
 * Puts a seller's hands on listing 3002 and checks each change twice: by what the screen says and
 * by what the service's world then holds. The fixture opens the listing from the shop's page and
 * picks actions from its menu. Tests arrange data and failures in the service before the tap they
 * are meant for, as the app meets them on its next request. Several saves run with a cut, refused
 * or lost answer, so that the messages are tested against a bad line as well.
 */
#include "tests/service/sample.h"
#include "tests/service/world.h"
#include "tests/support/shop_app.h"

// A shop's own listings: corrected, hidden and deleted.

namespace {

struct OwnListings : ShopApp {
    using ShopApp::ShopApp;

    // Looks the listing up anew at each call, so a test sees what the service holds now. Null once
    // it is deleted, so it can be dereferenced only while the listing exists.
    server::Listing* listing() { return server::find(service.world().listings, 3002); }
    // Takes the title from the world at the time of the call, so a renamed listing is still found.
    // The wait for its details keeps the next step from acting on the list that was left.
    void openListing() {
        open("/ma-boutique");
        tap("À vendre. " + listing()->title + "…");
        EXPECT_TRUE(shows("Caractéristiques"));
    }
    void choose(const QString& action) {
        tap("Actions sur …");
        tap(action + "…");
    }
};

}  // namespace

TEST(OwnListings, AreCorrected) {
    OwnListings app;
    app.listing()->photos = {{7, "/storage/a.jpg"}, {8, "/storage/b.jpg"}};
    app.openListing();
    app.choose("Modifier l’annonce");
    // A title of two letters and an empty price are both refused, and both reasons must show after
    // a single tap. The form finds this out by itself: no request may leave.
    app.type("Titre", "Or");
    app.type("Prix (FCFA)", "");
    app.tap("Enregistrer");
    EXPECT_TRUE(app.shows("Le titre est trop court pour être trouvé."));
    EXPECT_TRUE(app.shows("Indiquez un prix : une annonce sans prix ne se vend pas."));
    EXPECT_EQ(app.service.countRequests("POST /publications/3002"), 0);

    app.type("Titre", "Oriva 10, comme neuf");
    app.type("Prix (FCFA)", "350000");
    // 15 % off 350 000 F leaves 350 000 × 0.85 = 297 500 F, shown before anything is saved.
    app.type("Remise (%)", "15");
    EXPECT_TRUE(app.shows("Affiché 297 500 F au lieu de 350 000 F."));
    // An emptied quantity is no error here: the save goes through and the stored quantity stays.
    app.type("Quantité", "");
    app.type("Description", "Avec chargeur ");
    app.tap("Insérer un emoji");
    app.tap("🔋");
    app.service.cutAnswer("POST /publications/3002", 1);
    // Read before the save. Read afterwards, it would be compared with itself.
    const int quantity = app.listing()->quantity;
    app.tap("Enregistrer");
    EXPECT_TRUE(app.shows("Annonce mise à jour."));
    EXPECT_TRUE(app.shows("Oriva 10, comme neuf"));
    EXPECT_EQ(app.listing()->text, "Avec chargeur 🔋");
    EXPECT_EQ(app.listing()->discount, 15);
    EXPECT_EQ(app.listing()->quantity, quantity);
    EXPECT_FALSE(app.service.lastRequest("POST /publications/3002").body.contains("ville")) << "only what was changed";
}

TEST(OwnListings, APriceThatIsTypedBackAfterALostAnswerHolds) {
    OwnListings app;
    app.openListing();
    app.choose("Modifier l’annonce");
    // The service takes 19 000 while the app never hears of it. Typing 190 000 again must
    // therefore send the price, even if the form takes it for the one it began with; otherwise 19
    // 000 would stay.
    app.type("Prix (FCFA)", "19000");
    app.service.loseAnswer("POST /publications/3002", 1);
    app.loseLineAfter("POST /publications/3002", [&] { app.tap("Enregistrer"); });
    EXPECT_TRUE(app.shows("La connexion a coupé : on ne sait pas encore si c’est enregistré. …"));
    EXPECT_EQ(app.listing()->price, 19'000);

    app.service.behave();
    // The title changes behind the open form. It must survive the second save, so the form may not
    // send back fields that nobody touched in it.
    app.listing()->title = "Oriva 12, neuf";  // by another device
    app.type("Prix (FCFA)", "190000");
    app.tap("Enregistrer");
    EXPECT_TRUE(app.shows("Annonce mise à jour."));
    EXPECT_EQ(app.listing()->price, 190'000);
    EXPECT_EQ(app.listing()->title, "Oriva 12, neuf");
}

TEST(OwnListings, AreCorrectedFromAmongOthersWithAllThatTheyTell) {
    OwnListings app;
    app.open("/ma-boutique");
    // Held back before the form opens, so that the form has to begin without the full answer. It
    // offers no saving until that has come.
    app.service.holdBack("GET /publications/3002");
    app.hold("À vendre. " + app.listing()->title + "…");
    EXPECT_TRUE(app.shows("Modifier l’annonce…"));
    app.letGo();
    app.tap("Modifier l’annonce…");
    EXPECT_TRUE(app.hides("Enregistrer")) << "lists may tell less";
    app.listing()->text = "Écrit ailleurs";
    // Releases the held answer, whereas app.letGo() above ended the long press.
    app.service.letGo();
    EXPECT_TRUE(app.waitUntil([&] { return app.valueOf("Titre") == app.listing()->title; }));
}

TEST(OwnListings, APhotoThatStaysOnTheServiceComesBack) {
    OwnListings app{logins::owner, {1280, 1400}};  // the notice covers no photo
    app.listing()->photos = {{7, "/storage/a.jpg"}, {8, "/storage/b.jpg"}};
    app.openListing();
    app.choose("Modifier l’annonce");
    app.service.failWith(403, "DELETE /publications/3002/medias/7", 1);
    app.tap("Retirer cette photo");
    EXPECT_TRUE(app.shows("Cette demande est refusée."));
    // The refused photo 7 is back in first place, so the second button belongs to photo 8. Had 7
    // stayed away, there would be one button and nothing second to tap.
    app.tapNth(2, "Retirer cette photo");
    EXPECT_TRUE(app.waitUntil([&] { return app.listing()->photos.size() == 1; }));
    EXPECT_EQ(app.listing()->photos.front().first, 7);
}

TEST(OwnListings, AreHiddenAndPutBack) {
    OwnListings app;
    app.openListing();
    app.service.cutAnswer("POST /publications/3002/archiver", 1);
    app.choose("Masquer du réseau");
    EXPECT_TRUE(app.shows("Annonce masquée : le réseau ne la voit plus."));
    EXPECT_EQ(app.listing()->state, "archivee");
    // A hidden listing is reached through the list of hidden ones, which is where it has to be
    // found to be put back.
    app.tap("Retour");
    app.tap("Masquées");
    app.tap("À vendre. " + app.listing()->title + "…");
    app.choose("Republier");
    EXPECT_TRUE(app.shows("Annonce republiée : le réseau la voit."));
    EXPECT_EQ(app.listing()->state, "active");
    app.choose("Marquer « stock épuisé »");
    EXPECT_TRUE(app.shows("Épuisé"));
    app.tap("Retour");
    // With nothing hidden any more, that list is no longer offered. Being out of stock doesn't
    // count as hidden.
    EXPECT_TRUE(app.hides("Masquées"));
}

TEST(OwnListings, AreDeletedOnceThatIsConfirmed) {
    OwnListings app;
    app.openListing();
    // Copied now, as there is no listing left to ask for its title after the deletion.
    const QString title = app.listing()->title;
    app.choose("Supprimer définitivement");
    app.tap("Annuler");
    EXPECT_TRUE(app.listing());
    app.choose("Supprimer définitivement");
    app.service.cutAnswer("DELETE /publications/3002", 1);
    app.tap("Supprimer");
    EXPECT_TRUE(app.shows("Annonce supprimée."));
    EXPECT_FALSE(app.listing());
    EXPECT_TRUE(app.shows("Vos annonces")) << "its own page is gone, too";
    EXPECT_TRUE(app.hides("À vendre. " + title + "…"));
}
