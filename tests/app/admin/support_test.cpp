/*
 * Signs in as an administrator and works on the accounts of a simulated service through the pages
 * themselves. Each test checks two sides: what the page shows, and what the service holds or was
 * sent. Troubles such as a cut answer are set up before the tap that sends the request, and
 * changes by other administrators are written straight into the service's world. Counting the
 * writes proves that a lost answer never leads to a silent repetition.
 */
#include "tests/service/world.h"
#include "tests/support/shop_app.h"

// The support's work on accounts, on a line that loses answers and beside other administrators.

namespace {

struct SupportApp : ShopApp {
    SupportApp() : ShopApp{logins::administrator} {}

    void openOwner() {
        open("/admin/comptes");
        tap("Moussa Ndoye");
        EXPECT_TRUE(shows("Gestes du support"));
    }
    // Looked up anew at each call, so it shows what the service holds now. The result is
    // dereferenced unchecked: don't call it once the account has been erased.
    server::Account& owner() { return *service.world().accountCalled(logins::owner.phone); }
    // The beginning of a path is enough to match: a write to /admin/messages counts here, too.
    int countPosts() { return service.countRequests("POST /admin"); }
};

}  // namespace

TEST(Support, AnAccountIsFoundAndReactivatedByTheKeyboardAlone) {
    SupportApp app;
    app.open("/admin/comptes");
    app.scrollTo(app.service.world().accounts.back().name);
    EXPECT_TRUE(app.shows("45 comptes au total"));

    const server::Account& suspended = *app.service.world().accountCalled("70 900 10 16");
    // The blanks differ from those of the stored "70 900 10 16", so the search has to compare the
    // digits alone.
    app.type("Nom ou téléphone…", "7090010 16");
    EXPECT_TRUE(app.hides("Moussa Ndoye"));
    EXPECT_TRUE(app.shows("Suspendu"));
    app.tabTo(suspended.name);
    app.press("Space");
    EXPECT_TRUE(app.shows("Compte suspendu"));
    app.tabTo("Réactiver le compte");
    // The next key only opens the confirmation; the write leaves with Return. The service carries
    // it out although its answer is lost.
    app.service.cutAnswer("POST", 1);
    app.press("Space");
    EXPECT_TRUE(app.shows("Il pourra de nouveau se connecter."));
    app.press("Return");
    EXPECT_TRUE(app.shows("C’est fait."));
    EXPECT_TRUE(app.shows("Suspendre le compte"));
    EXPECT_FALSE(suspended.isSuspended);
    EXPECT_EQ(app.countPosts(), 1) << "its answer was lost, and the account told";
}

TEST(Support, WhatAnotherAdministratorDidMeanwhileShows) {
    SupportApp app;
    app.openOwner();
    // The page must have loaded the active account before the world changes, or it would offer the
    // reactivation at once.
    app.waitForAnswers();
    app.owner().isSuspended = true;
    app.tap("Suspendre le compte");
    app.tap("Suspendre");
    EXPECT_TRUE(app.shows("Compte suspendu."));
    EXPECT_TRUE(app.shows("Réactiver le compte"));

    app.waitForAnswers();
    std::erase_if(app.service.world().accounts, [](const auto& account) { return account.name == "Moussa Ndoye"; });
    app.tap("Réactiver le compte");
    app.tap("Réactiver");
    EXPECT_TRUE(app.shows("Compte supprimé"));
}

TEST(Support, AOneTimeCodeIsShownOnceAndStaysUntilItIsNoted) {
    SupportApp app;
    app.openOwner();
    app.tap("Code provisoire…");
    // Keeps the code pending while the user moves on to another part of the page; it must show up
    // there all the same.
    app.service.holdBack("POST");
    app.tap("Créer");
    app.tap("Utilisation");
    app.service.letGo();
    EXPECT_TRUE(app.shows("Montré une seule fois : dictez-le maintenant."));
    // Splitting at "" gives single characters, so a secret "4821" is expected as "Code 4 8 2 1".
    // It is read after the answer, when it is the new one.
    const QString code = "Code " + app.owner().secret.split("", Qt::SkipEmptyParts).join(' ');
    app.press("Escape");
    app.tap("Revoir le code");
    EXPECT_TRUE(app.shows(code));
    app.tap("C’est noté");
    EXPECT_TRUE(app.hides(code));
}

TEST(Support, ACodeThatNeverArrivedIsToldAndAnotherOneIsMade) {
    ManualClock clock;
    SupportApp app;
    app.openOwner();
    app.service.cutAnswer("POST", 1);
    app.tap("Code provisoire…");
    app.tap("Créer");
    // Time may only pass once the answer is lost, as the warning is expected after these 11
    // seconds.
    EXPECT_TRUE(app.waitUntil([&] { return app.countPosts() == 1 && app.isAllAnswered(); }));
    clock.advance(11s);
    EXPECT_TRUE(app.shows("Le nouveau code n’est pas arrivé jusqu’ici, et l’ancien ne marche peut-être plus : …"));
    app.tap("Code provisoire…");
    app.tap("Créer");
    EXPECT_TRUE(app.waitUntil([&] { return app.countPosts() == 2 && app.isAllAnswered(); }));
    EXPECT_TRUE(app.shows("Code " + app.owner().secret.split("", Qt::SkipEmptyParts).join(' ')));
}

TEST(Support, AMessageToAllIsAskedForAndNeverRepeatedUnasked) {
    SupportApp app;
    app.tap("Nouveau message");
    app.tap("Envoyer");
    EXPECT_TRUE(app.shows("Écrivez le message avant de l’envoyer."));
    // The blanks around the text are dropped: further down, the same words without them are
    // recognised as the message that may have gone already.
    app.type("Message", "  Salam à tous ");
    app.tap("Envoyer");
    app.tap("Annuler");
    EXPECT_EQ(app.countPosts(), 0);

    app.service.cutAnswer("POST", 1);
    app.tap("Envoyer");
    app.tap("Envoyer à tous");
    EXPECT_TRUE(app.shows("… Le message est peut-être déjà parti."));
    app.tap("Fermer");
    app.tap("Abandonner");

    app.tap("Nouveau message");
    app.type("Message", "Salam à tous");
    app.tap("Envoyer");
    EXPECT_TRUE(app.shows("Tolvi n’a pas confirmé l’envoi de « Salam à tous » : …"));
    // Still the first one: this tap has only brought the warning.
    EXPECT_EQ(app.countPosts(), 1);
    app.tap("Envoyer quand même");
    EXPECT_TRUE(app.shows("Message envoyé à 45 vendeurs."));
    EXPECT_EQ(app.service.lastRequest("POST /admin/messages").body,
              Json({{"contenu", "Salam à tous"}, {"cible", "tous"}}));
}

TEST(Support, AMessageToOneGoesAtOnce) {
    SupportApp app;
    app.openOwner();
    app.tap("Écrire dans Tolvi");
    EXPECT_TRUE(app.shows("Écrire à Moussa Ndoye"));
    app.type("Message", "Salam Moussa");
    // Unlike a message to all, this one leaves without a confirmation.
    app.tap("Envoyer");
    EXPECT_TRUE(app.shows("Message envoyé."));
    EXPECT_EQ(app.service.lastRequest("POST /admin/professionnels/1/message").body,
              Json({{"contenu", "Salam Moussa"}}));
}
