/*
 * Takes a payment through the user interface, ends the session while the service's answer is held
 * back, and checks that the late answer neither leaves the sign-in page nor announces a success.
 */
#include "app/core/session_store.h"
#include "tests/support/shop_app.h"

// On a poor connection the user is elsewhere when the answers come.
TEST(LateAnswers, DisturbNobodyWhoHasGoneOn) {
    ShopApp app;
    app.service.answerSlowly(20ms);
    for (const char* location : {"/clients", "/dettes/nouvelle", "/espaces", "/compte/mot-de-passe", "/dettes"})
        app.open(location);
    app.tap("Awa Diop");
    app.tap("Encaisser");
    app.type("Montant", "25000");
    app.tap("Non, l’ajouter");
    app.tap("Wave");
    // Held before the tap that sends the request, or the answer could already have come.
    app.service.holdBack("POST /dettes/1/regler");
    app.tap("Enregistrer le règlement");
    app.sent("POST /dettes/1/regler");
    endSession(app.providers());
    EXPECT_TRUE(app.shows("Se connecter…"));
    app.service.letGo();
    EXPECT_TRUE(app.waitForAnswers());
    EXPECT_EQ(app.location(), "/connexion");
    EXPECT_TRUE(app.hides("Règlement enregistré…"));
}
