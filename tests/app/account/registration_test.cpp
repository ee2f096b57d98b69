/*
 * Opens accounts through the registration form, from typing by keyboard to arriving at the
 * dashboard. fillIn() leaves a complete form with the terms accepted and the focus on them, so a
 * test can send it by pressing Return or go on editing. A good part of the tests is about lost
 * answers: the app then tries to sign in with what was typed, to learn whether the account exists.
 * The expected messages tell the three outcomes apart: created, not created and not known yet.
 */
#include "app/core/my_shops.h"
#include "app/core/session.h"
#include "tests/app/account/picture_file.h"
#include "tests/result_of.h"
#include "tests/service/world.h"
#include "tests/support/shop_app.h"

using namespace testing;

namespace {

constexpr auto terms = "J’accepte les conditions d’utilisation de Tolvi", create = "Créer mon compte",
               request = "POST /auth/inscription";

struct Registering : Test {
    ShopApp app{ShopApp::nobody};

    // By keyboard alone: each field hands over to the next.
    void fillIn(const QString& phone = "76 111 22 33") {
        app.open("/bienvenue");
        app.tabTo("Créer un compte");
        app.press("Return");
        EXPECT_TRUE(app.waitUntil([&] { return app.focusIsOn("Votre nom"); }));
        // Newlines end the fields of free length, while 73917391 fills the code and its
        // confirmation without one. The last newline passes over the optional referral code. The
        // spaces around the name are there to be trimmed.
        app.type(" Fatou Sow \n" + phone + "\nSow Telecom\nMbour\n73917391\n");
        EXPECT_TRUE(app.focusIsOn(terms));
        app.press("Space");
    }
    bool arrives() {
        return app.waitUntil([&] { return app.location() == "/tableau-de-bord"; });
    }
};

}  // namespace

TEST_F(Registering, OpensAShopWithItsLogoAndCover) {
    const PictureFile picture;
    fillIn();
    app.type("Code de parrainage (facultatif)", "tolvi");
    EXPECT_EQ(app.valueOf("Code de parrainage (facultatif)"), "TOLVI");
    // Emptied again, so that the body below must come without a referral code.
    app.type("Code de parrainage (facultatif)", "");
    app.tabTo("Logo et photo (facultatif)");
    // Return unfolds the section, Tab goes to the logo's button and Return presses it. The cover
    // is then added by tapping.
    app.press("Return, Tab, Return");
    app.tap("Ajouter : Photo de fond");
    EXPECT_TRUE(app.shows("Changer : Photo de fond"));
    app.tap(create);
    EXPECT_TRUE(arrives());
    EXPECT_EQ(app.service.lastRequest(request).body, (Json{{"nom", "Fatou Sow"},
                                                           {"telephone", "76 111 22 33"},
                                                           {"nom_boutique", "Sow Telecom"},
                                                           {"adresse", "Mbour"},
                                                           {"mot_de_passe", "7391"},
                                                           {"mot_de_passe_confirmation", "7391"},
                                                           {"conditions_acceptees", true},
                                                           {"conditions_version", "1.2"}}));
    const server::Shop& shop = app.service.world().shops.back();
    // The pictures follow in requests of their own, so they may arrive after the dashboard has
    // opened.
    EXPECT_TRUE(app.waitUntil([&] { return !shop.logo.isEmpty() && !shop.cover.isEmpty(); }));
    EXPECT_EQ(shop.name, "Sow Telecom");
}

// The category is chosen before the entry begins, so the form must not ask again what is to be
// entered.
TEST_F(Registering, LeadsToAShopWhoseStockCanBegin) {
    fillIn();
    app.tap(create);
    EXPECT_TRUE(arrives());
    app.tap("Stock");
    app.tap("Montres");
    app.tap("Faire une entrée");
    EXPECT_TRUE(app.shows("Par quantité, sans numéro"));
    EXPECT_TRUE(app.hides("Que voulez-vous entrer ?")) << "that is known";
}

TEST_F(Registering, TellsOnTheNextPageThatThePicturesAreMissing) {
    const PictureFile picture;
    // Hits the sending of pictures but not the registration, which has another path. The account
    // must be opened regardless.
    app.service.dropConnection("POST /boutiques/");
    fillIn();
    app.tap("Logo et photo (facultatif)");
    app.tap("Ajouter : Logo");
    EXPECT_TRUE(app.shows("Changer : Logo"));
    app.tap(create);
    EXPECT_TRUE(arrives());
    EXPECT_TRUE(app.shows("Compte créé."));
}

// Leaving a form with something typed in it asks first: "Annuler" keeps the text, "Abandonner"
// goes on to the sign-in page.
TEST_F(Registering, IsNotLeftByMistake) {
    app.open("/inscription");
    app.type("Votre nom", "Fatou Sow");
    app.tap("Se connecter");
    app.tap("Annuler");
    EXPECT_EQ(app.valueOf("Votre nom"), "Fatou Sow");
    app.tap("Se connecter");
    app.tap("Abandonner");
    EXPECT_TRUE(app.shows("Content de vous revoir"));
}

TEST_F(Registering, ChecksBeforeAskingTheService) {
    app.open("/inscription");
    // The button stays disabled until the terms are accepted. The other faults are told after a
    // tap on it.
    EXPECT_FALSE(app.isEnabled(create));
    app.type("Code secret (4 chiffres)", "7391");
    app.press("Tab");  // the last digit has led on already
    app.type("7392");
    EXPECT_TRUE(app.focusIsOn("Code de parrainage (facultatif)"));
    app.tap(terms);
    app.tap(create);
    // The messages appear together, and the focus goes to the first field at fault. Nothing is
    // sent.
    for (const char* message : {"Entrez votre nom.", "Entrez votre numéro de téléphone.",
                                "Entrez le nom de votre boutique.", "Les deux codes ne sont pas identiques."})
        EXPECT_TRUE(app.shows(message));
    EXPECT_TRUE(app.focusIsOn("Votre nom"));
    EXPECT_EQ(app.service.countRequests(request), 0);
    // Four digits replace the refused 7392 instead of being added to it.
    app.tap("Confirmez le code");
    app.type("7391");
    app.tap(create);
    EXPECT_TRUE(app.hides("Les deux codes ne sont pas identiques.")) << "it took the place of the refused one";
}

// Neither reading the terms nor a cancelled departure may lose the fields or the acceptance. The
// Return at the end sends the form, which succeeds only if both are still there.
TEST_F(Registering, KeepsWhatWasTypedWhileTheTermsAreRead) {
    fillIn();
    app.tap("Lire les conditions complètes");
    app.tap("Retour");
    app.tap("Se connecter");
    app.tap("Annuler");
    app.tabTo(terms);
    app.press("Return");
    EXPECT_TRUE(arrives());
}

TEST_F(Registering, GoesOnToSigningInWithANumberThatHasAnAccount) {
    fillIn(logins::owner.phone);
    app.tap(create);
    EXPECT_TRUE(app.shows("Ce numéro a déjà un compte."));
    // The form is filled in, yet no question comes as it does in IsNotLeftByMistake: signing in is
    // the way on from here, and the number is taken along.
    app.tap("Se connecter");  // without a question
    EXPECT_EQ(app.valueOf("Téléphone ou email"), logins::owner.phone);
    app.type("Code secret (4 chiffres)", logins::owner.secret);
    EXPECT_TRUE(arrives());
}

TEST_F(Registering, LocksNobodyOutWhenItsAnswerIsLost) {
    constexpr auto look = "POST /auth/connexion";
    // With the first answer cut, the sign-in finds the account and no message is needed. With an
    // empty answer or no connection it finds none, so the page can say that nothing was created.
    // In the last case the sign-in is lost as well, and the page can't tell.
    const std::pair<std::function<void()>, QString> losses[] = {
        {[&] { app.service.cutAnswer(request, 1); }, ""},
        {[&] { app.service.answerInstead("{}", request, 1); }, "La connexion a coupé avant la création du compte.…"},
        {[&] { app.service.dropConnection(request, 1); }, "La connexion a coupé avant la création du compte.…"},
        {[&] { app.service.cutAnswer(request, 1), app.service.dropConnection(look, 1); },
         "La connexion a coupé : on ne sait pas encore si votre compte est créé.…"}};
    int number = 0;
    for (const auto& [lose, message] : losses) {
        // The numbers run from 76 111 22 31 to 34, one for each round, because the accounts of
        // earlier rounds stay in the service.
        const QString phone = QString{"76 111 22 3%1"}.arg(++number);
        fillIn(phone);
        lose();
        app.press("Return");
        if (!message.isEmpty()) {
            EXPECT_TRUE(app.shows(message));
            // The text is kept as it was typed, spaces included; trimming is left to the request.
            EXPECT_EQ(app.valueOf("Votre nom"), " Fatou Sow ");
            app.press("Return");
        }
        EXPECT_TRUE(arrives());
        EXPECT_EQ(app.providers().read(sessionProvider).session->utilisateur.telephone, phone);
        // The next round starts from the welcome page, which needs a user who is signed out.
        resultOf(signOut(app.providers()));
    }
}

// The account with 33 exists, but both the answer and the sign-in that would have shown it were
// lost. Sending 34 must first find that account; otherwise one person would have two.
TEST_F(Registering, OpensOneAccountWhenItsNumberIsCorrectedAfterALostAnswer) {
    fillIn("76 111 22 33");
    app.service.loseAnswer(request, 1);
    app.service.dropConnection("POST /auth/connexion", 1);
    app.press("Return");
    EXPECT_TRUE(app.shows("La connexion a coupé : on ne sait pas encore si votre compte est créé.…"));
    app.type("Téléphone", "76 111 22 34");
    app.tap(create);
    EXPECT_TRUE(arrives());
    // The user typed 34 last, so they have to be told which number the account really has.
    EXPECT_TRUE(app.shows("Votre compte a le numéro 76 111 22 33."));
    EXPECT_FALSE(app.service.world().accountCalled("76 111 22 34"));
}
