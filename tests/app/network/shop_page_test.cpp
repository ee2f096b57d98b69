/*
 * Visits the shop of Ousmane Diémé the way a buyer gets there, from a conversation through the
 * listing it is about. From that page the tests browse listings by kind, call, report, and start a
 * conversation. The last two hold back the answer that opens the conversation and act in the
 * meantime, to check that words typed early arrive and that a late answer moves nobody.
 */
#include "engine/channels/channel_names.h"
#include "tests/service/sample.h"
#include "tests/service/world.h"
#include "tests/support/shop_app.h"

// Another shop, as whoever buys there sees it.

namespace {

struct ShopPage : ShopApp {
    using ShopApp::ShopApp;

    void openFromTalk() {
        open("/messagerie");
        tap("…Ousmane Diémé…");
        tap("Voir l’annonce Oriva 12");
        tap("Boutique");
        EXPECT_TRUE(shows("Ses annonces"));
    }
};

}  // namespace

TEST(ShopPage, HasItsListingsByKind) {
    ShopPage app;
    auto& lots = server::find(app.service.world().listings, 4901)->lots;
    // Seven lots, of which one is summed up as “+ 1”: the card names six.
    lots.resize(7, lots.front());
    app.openFromTalk();
    EXPECT_TRUE(app.shows("À vendre. Oriva 12…"));
    app.tap("Arrivages");
    EXPECT_TRUE(app.shows("Arrivage. Arrivage de la semaine"));
    EXPECT_TRUE(app.shows("+ 1 autre modèle"));
    app.tap("Recherches");
    EXPECT_TRUE(app.shows("Recherche. …"));
    EXPECT_TRUE(app.hides("À vendre. Oriva 12…"));
}

TEST(ShopPage, IsCalledReviewedAndReported) {
    ShopPage app;
    app.openFromTalk();
    app.tap("Appeler");
    EXPECT_TRUE(app.shows("Appelez le …"));
    app.tap("Plus d’options");
    app.tap("Signaler ce compte…");
    app.tap("Ne livre pas après paiement");
    EXPECT_TRUE(app.shows("Signalement transmis. Merci."));
    EXPECT_EQ(app.service.world().reports.back().about, 4);
    EXPECT_EQ(app.service.world().reports.back().reason, "ne_livre_pas");
    app.tap("Plus d’options");
    app.tap("Donner un avis…");
    EXPECT_TRUE(app.shows("Commande C-00038"));
}

TEST(ShopPage, WhatIsTypedBeforeTheTalkIsOpenIsSaidThere) {
    ShopPage app;
    app.openFromTalk();
    // The message is typed and sent off while the conversation has no answer yet. It has to be
    // kept until then and go to conversation 2.
    app.service.holdBack("POST /messagerie/conversations", 1);
    app.tap("Message");
    app.type("Il est dispo ?");
    app.press("Return");
    app.service.letGo();
    EXPECT_EQ(app.sent("POST /messagerie/conversations/2/messages").body["contenu"], "Il est dispo ?");
}

TEST(ShopPage, ATalkThatOpensLateOpensOverNoOtherPage) {
    ShopPage app;
    app.openFromTalk();
    app.service.holdBack("POST /messagerie/conversations");
    app.tap("Message");
    app.tap("À vendre. Oriva 12…");
    app.service.letGo();
    // The late answer must have been dealt with before the page is checked, or the check could
    // pass too early.
    EXPECT_TRUE(app.waitForAnswers());
    EXPECT_TRUE(app.shows("Caractéristiques"));
}
