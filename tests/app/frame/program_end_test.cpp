/*
 * Checks that the window does not close over something typed and not yet saved. The fixture calls
 * the function in mayCloseWindowProvider, as a window does that is about to close: false keeps it
 * open and raises a question. If the user gives the text up, the program itself sends close to the
 * fake window.
 */
#include "app/core/navigation.h"
#include "app/core/session.h"
#include "app/frame/app_root.h"
#include "tests/app/frame/fake_window.h"
#include "tests/support/shop_app.h"

namespace {

struct ClosingWindow : testing::Test {
    bool mayClose() { return app.providers().read(mayCloseWindowProvider)(); }
    bool isHeld() { return app.providers().read(isWindowHeldProvider)(); }
    bool isClosed() const { return window.calls.contains("close"); }

    // Asked again meanwhile it still waits for an answer.
    void expectOneQuestion() {
        EXPECT_FALSE(mayClose());
        EXPECT_TRUE(app.shows("Abandonner la saisie ?"));
        // A second request while the question is open must not stack another one, so a single
        // “Annuler” clears the screen.
        EXPECT_FALSE(mayClose());
        app.tap("Annuler");
        EXPECT_TRUE(app.hides("Abandonner la saisie ?"));
        EXPECT_FALSE(isClosed());
        EXPECT_TRUE(isHeld());
        EXPECT_FALSE(mayClose());
        // The answer comes after mayClose has returned false, so the program has to close the
        // window itself. From then on nothing holds it.
        app.tap("Abandonner");
        EXPECT_TRUE(app.waitUntil([&] { return isClosed(); }));
        EXPECT_FALSE(isHeld());
        EXPECT_TRUE(mayClose());
    }

    // Stands before app so that it answers the window channel before the program starts and until
    // it is gone.
    FakeWindow window;
    ShopApp app;
};

}  // namespace

TEST_F(ClosingWindow, AsksAboutWhatWasTypedOnAPageOutOfSight) {
    EXPECT_TRUE(mayClose());
    app.open("/dettes");
    app.tap("Nouvelle dette");
    app.type("Montant (FCFA)", "40000");
    app.tap("Clients");
    expectOneQuestion();
}

TEST_F(ClosingWindow, AsksAboutWhatWasTypedInADialog) {
    app.open("/clients");
    app.tap("Nouveau client");
    // An open dialog alone holds nothing back; it takes typed text.
    EXPECT_TRUE(mayClose());
    app.type("Nom", "Coumba");
    expectOneQuestion();
}

TEST_F(ClosingWindow, AsksAboutAMessageInAConversationThatWasLeft) {
    app.open("/messagerie");
    app.tap("…Ousmane Diémé…");
    app.type("Écrire un message", "Je regarde au dépôt");
    app.tap("…Adja Sy…");
    app.tap("Clients");
    EXPECT_FALSE(mayClose());
    EXPECT_TRUE(app.shows("Un message n’est pas encore envoyé : Ousmane Diémé."));
    app.tap("Annuler");
    // Signing out asks the same question, and giving the message up there also frees the window.
    signOutFromPages(app.providers());
    app.tap("Abandonner");
    EXPECT_TRUE(app.shows("Content de vous revoir"));
    EXPECT_TRUE(mayClose());
}

TEST_F(ClosingWindow, AsksAboutWhatWaitsForTheUserOfAnExpiredSession) {
    app.open("/clients");
    app.tap("Nouveau client");
    app.type("Nom", "Coumba");
    app.service.endAllSessions();
    // The refused refresh ends the session while the dialog still holds its text, which waits for
    // the same user to sign in again.
    start(refreshSession(app.providers()));
    EXPECT_TRUE(app.shows("Votre session a expiré…"));
    expectOneQuestion();
}
