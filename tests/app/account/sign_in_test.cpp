/*
 * Signs in to a whole running application against a simulated service, by keyboard and tap, and
 * judges the outcome by the texts shown, the location and the requests the service has counted.
 * One fixture goes through phone number and code, the other through the QR code, with a clock that
 * it moves itself. A test sets how the service behaves before it acts, then waits, as answers come
 * later than the keys. A session expires in two steps: the service ends it, and a refresh lets the
 * application find out.
 */
#include <ZXing/ReadBarcode.h>
#include <QTest>

#include "app/account/services/session_actions.h"
#include "app/core/navigation.h"
#include "app/core/session.h"
#include "app/frame/sign_out.h"
#include "engine/views/spoken.h"
#include "tests/result_of.h"
#include "tests/service/world.h"
#include "tests/support/shop_app.h"

using namespace testing;

namespace {

constexpr auto phoneField = "Téléphone ou email", codeField = "Code secret (4 chiffres)";

struct SignIn : Test {
    ShopApp app{ShopApp::nobody};

    void useNumber() { app.tap("Se connecter avec un numéro"); }
    // Starts on the page with the QR code, as useNumber taps its link. Nothing is pressed at the
    // end: the complete code sends the form, so faults must be set up before this is called.
    void enter(const Login& login) {
        useNumber();
        app.type(phoneField, login.phone);
        app.type(codeField, login.secret);
    }
    int attempts() const { return app.service.countRequests("POST /auth/connexion"); }
    bool arrivesAt(const QString& location) {
        return app.waitUntil([&] { return app.location() == location; });
    }
};

// The text that a phone reads from a code on the screen.
QString scanned(const QImage& screen) {
    const QImage grey = screen.convertToFormat(QImage::Format_Grayscale8);
    // The view borrows the pixels of grey, which must live until the code is read. Qt fills each
    // row up to a multiple of four bytes, so the row length goes along: 853 grey pixels take 856
    // bytes, and without it the rows would drift apart.
    const ZXing::ImageView pixels{grey.constBits(), grey.width(), grey.height(), ZXing::ImageFormat::Lum,
                                  int(grey.bytesPerLine())};
    // A picture without a readable code gives an empty text, which the callers take as a sign to
    // wait on.
    return QString::fromStdWString(
        ZXing::ReadBarcode(pixels, ZXing::DecodeHints{}.setFormats(ZXing::BarcodeFormat::QRCode)).text());
}

}  // namespace

TEST_F(SignIn, ByKeyboardAfterAWrongCode) {
    app.press("Tab, Space");  // the other way in comes first
    app.type("77 123 45 67\n9999");
    EXPECT_TRUE(app.shows("Code secret incorrect."));
    EXPECT_EQ(app.valueOf(phoneField), "77 123 45 67");
    app.type("2580");  // in place of the wrong one
    EXPECT_TRUE(arrivesAt("/tableau-de-bord"));
    EXPECT_EQ(attempts(), 2);
    EXPECT_EQ(app.service.lastRequest("POST /auth/connexion").body,
              (Json{{"identifiant", "77 123 45 67"}, {"mot_de_passe", "2580"}}));
}

TEST_F(SignIn, AndTheOtherEntryPagesAreCalledByTheirTitles) {
    const std::pair<const char*, const char*> pages[] = {{"/connexion", "Content de vous revoir"},
                                                         {"/bienvenue", "Rejoignez Tolvi"},
                                                         {"/inscription", "Ouvrir ma boutique"}};
    for (const auto& [location, title] : pages) {
        app.open(location);
        EXPECT_TRUE(app.shows(title));
        EXPECT_EQ(spokenTitle(app.stage().root()), title);
    }
}

TEST_F(SignIn, AWrongCodeAnsweredLateDoesNotThrowOutWhoSignedInOtherwise) {
    app.service.holdBack("POST /auth/connexion");
    // The refusal of 9999 waits in the service until another session is open. resultOf then brings
    // the late request to its end, so the session is read after the refusal has been dealt with.
    auto late = signIn(app.providers(), "77 123 45 67", "9999");
    app.signIn();
    app.service.letGo();
    resultOf(std::move(late));
    EXPECT_TRUE(app.providers().read(sessionProvider).session);
}

TEST_F(SignIn, SaysWhatIsMissingWithoutAskingTheService) {
    useNumber();
    app.press("Return");  // on to the code
    app.press("Return");
    EXPECT_TRUE(app.shows("Entrez votre numéro de téléphone."));
    app.type("77 123 45 67");  // the focus went where something is missing
    app.tap("Se connecter");
    EXPECT_TRUE(app.shows("Entrez votre code secret."));
    EXPECT_EQ(attempts(), 0);
}

TEST_F(SignIn, KeepsWhatWasTypedWhenTheServiceFails) {
    struct {
        std::function<void()> fault;
        QString message;
    } cases[] = {{[&] { app.service.dropConnection(); }, "Impossible de joindre Tolvi. Vérifiez votre connexion."},
                 {[&] { app.service.failWith(503); }, "…"},
                 {[&] { app.service.answerInstead("{}"); }, "Connexion impossible. Réessayez."}};
    useNumber();
    app.type(phoneField, logins::owner.phone);
    for (const auto& [fault, message] : cases) {
        // Clears the fault of the round before, so that one message has one cause.
        app.service.behave();
        fault();
        app.type(codeField, logins::owner.secret);
        EXPECT_TRUE(app.shows(message));
        EXPECT_TRUE(app.shows("Se connecter"));
    }
    app.service.behave();
    app.press("Return");  // what was typed is still there
    EXPECT_TRUE(arrivesAt("/tableau-de-bord"));
}

TEST_F(SignIn, AsksOnceHoweverOftenEnterIsPressed) {
    app.service.holdBack("POST /auth/connexion");
    enter(logins::owner);
    // enter has sent the request already, and its answer is held back, so all five presses fall
    // into the wait.
    for (int i = 0; i < 5; ++i) app.press("Return");
    EXPECT_FALSE(app.isEnabled("Connexion en cours"));
    app.service.letGo();
    EXPECT_TRUE(arrivesAt("/tableau-de-bord"));
    EXPECT_EQ(attempts(), 1);
}

TEST_F(SignIn, EnterAtTheMomentOfTheAnswerLeavesTheSessionAlone) {
    const auto isSignedIn = [this] { return app.providers().read(sessionProvider).session.has_value(); };
    const Subscription answer = app.providers().listen(
        [&] {
            // Runs inside the notice of the new session, while a field of the sign-in page may
            // still have the focus. Changes without a session are passed over, and so is a moment
            // without focus.
            if (QWidget* field = app.stage().focusWidget(); field && isSignedIn())
                QTest::keyClick(field, Qt::Key_Return);
        },
        sessionProvider);
    enter(logins::owner);
    EXPECT_TRUE(arrivesAt("/tableau-de-bord"));
    app.waitForAnswers();
    EXPECT_TRUE(isSignedIn());
}

TEST_F(SignIn, WithAnOldPasswordLeadsToANewCode) {
    useNumber();
    app.type(phoneField, logins::oldPassword.phone);
    app.tap("J’ai un ancien mot de passe");
    app.type(QString{logins::oldPassword.secret} + "\n");
    EXPECT_TRUE(arrivesAt("/compte/mot-de-passe"));
    // Going back without a new code is allowed, as the old password has opened the session
    // already.
    app.tap("Retour");
    EXPECT_TRUE(arrivesAt("/tableau-de-bord"));
}

TEST_F(SignIn, TellsOnceThatTheSessionHasExpired) {
    enter(logins::owner);
    EXPECT_TRUE(arrivesAt("/tableau-de-bord"));
    app.service.endAllSessions();
    start(refreshSession(app.providers()));
    EXPECT_TRUE(app.shows("Votre session a expiré. Reconnectez-vous pour continuer."));
    app.open("/conditions");
    app.tap("Retour");
    EXPECT_TRUE(app.shows("Content de vous revoir"));
    EXPECT_TRUE(app.hides("Votre session a expiré…"));
}

TEST_F(SignIn, AWrongCodeAfterASessionThatExpiredWhileTheProgramWasClosed) {
    app.providers().set(expiredSessionProvider, ExpiredSession{1, {}});  // found out behind the start screen
    enter({logins::owner.phone, "9999"});
    // An expired session is still on record here, and the refusal of a code must not be taken for
    // one more expiry.
    EXPECT_TRUE(app.shows("Code secret incorrect."));
    app.type("2580");
    EXPECT_TRUE(arrivesAt("/tableau-de-bord"));
}

// The user finds the pages again, and what was typed into them. Nobody else does.
TEST_F(SignIn, AfterAnExpiredSessionGoesOnWhereTheUserWas) {
    const auto expire = [&] {
        app.service.endAllSessions();
        start(refreshSession(app.providers()));
        EXPECT_TRUE(app.shows("Votre session a expiré…"));
        EXPECT_TRUE(app.hides("Awa Diop…"));
    };
    enter(logins::owner);
    EXPECT_TRUE(arrivesAt("/tableau-de-bord"));
    app.open("/dettes");
    app.tap("Awa Diop");
    app.tap("Encaisser");
    app.type("Montant", "2500");
    expire();
    app.open("/conditions");
    app.tap("Retour");
    enter(logins::owner);
    EXPECT_TRUE(arrivesAt("/dettes"));
    EXPECT_TRUE(app.waitUntil([&] { return app.focusIsOn("Montant"); })) << "even in a dialog";
    // Added to the 2500 typed before the expiry, this makes 25000, shown as 25.000. Had the amount
    // been lost, the field would hold 0.
    app.type("0");
    EXPECT_EQ(app.valueOf("Montant"), "25.000");
    app.tap("Non, l’ajouter");
    app.tap("Enregistrer le règlement");
    EXPECT_TRUE(app.shows("Règlement enregistré."));

    app.tap("Awa Diop");
    expire();
    // Another account must get neither the page nor the amount: it begins on the dashboard.
    enter(logins::employee);
    EXPECT_TRUE(arrivesAt("/tableau-de-bord"));
    EXPECT_TRUE(app.hides("Montant"));
}

TEST_F(SignIn, LogsOutAfterAQuestionEvenWithoutTheService) {
    enter(logins::owner);
    EXPECT_TRUE(arrivesAt("/tableau-de-bord"));
    const Context from = app.stage().root().children().front()->context();
    start(confirmSignOut(from));
    app.tap("Annuler");
    EXPECT_TRUE(app.hides("Se déconnecter ?"));
    EXPECT_EQ(app.location(), "/tableau-de-bord");

    app.service.neverAnswer("POST /auth/deconnexion");
    start(confirmSignOut(from));
    app.tap("Se déconnecter");
    EXPECT_TRUE(arrivesAt("/connexion"));
    EXPECT_FALSE(app.keyStore.texts.contains("tolvi_session"));
    const auto isTold = [&] { return app.service.countRequests("POST /auth/deconnexion") == 1; };
    // The page has changed without waiting for the service, so the request may be seen later than
    // that. It must still carry the token, though the stored session is gone.
    EXPECT_TRUE(app.waitUntil(isTold));
    EXPECT_TRUE(app.service.lastRequest("POST /auth/deconnexion").header("authorization").startsWith("Bearer "));
}

// Time moves by hand here.
struct QrSignIn : Test {
    // Declared before the app, so it is there when the app starts and outlives it.
    ManualClock clock;
    ShopApp app{ShopApp::nobody};

    QString shownCode() {
        QString code;
        EXPECT_TRUE(app.waitUntil([&] { return !(code = scanned(app.picture())).isEmpty(); }));
        return code;
    }
    int polls() const { return app.service.countRequests("GET /auth/qr/"); }
    bool pollsAgain() {
        // Counted before the clock moves, or a poll set off by the move could be missed. Two
        // seconds are enough for the next poll, and the wait ends once it is answered, so that its
        // effect can be checked.
        const int before = polls();
        clock.advance(2s);
        return app.waitUntil([&] { return polls() > before && app.isAllAnswered(); });
    }
};

TEST_F(QrSignIn, OpensTheSessionThatAPhoneHasValidated) {
    const QString code = shownCode();
    EXPECT_TRUE(pollsAgain());
    app.service.dropConnection();
    EXPECT_TRUE(pollsAgain());
    EXPECT_TRUE(app.shows("Connexion à Tolvi perdue, nouvel essai…"));
    app.service.behave();
    EXPECT_TRUE(pollsAgain());
    EXPECT_TRUE(app.hides("Connexion à Tolvi perdue, nouvel essai…"));

    server::World& world = app.service.world();
    world.qrTickets.clear();  // the code has expired
    EXPECT_TRUE(pollsAgain());
    QString next;
    // The old code can stay on the screen for a while, so a readable code isn't enough: it has to
    // be another one.
    EXPECT_TRUE(app.waitUntil([&] { return !(next = scanned(app.picture())).isEmpty() && next != code; }));
    ASSERT_TRUE(next.startsWith("tolvi-connexion:"));
    // The 16 characters of “tolvi-connexion:” are cut off, and what remains is the ticket's key.
    // Giving the ticket an account has the effect of a phone that validates the code.
    world.qrTickets[next.mid(16)].account = world.accountCalled(logins::employee.phone)->id;
    EXPECT_TRUE(pollsAgain());
    EXPECT_TRUE(app.waitUntil([&] { return app.location() == "/tableau-de-bord"; }));
    EXPECT_TRUE(app.shows("Aïda Sène"));
}

TEST_F(QrSignIn, AsksNoMoreOnceTheCodeIsGone) {
    shownCode();
    // Only the next request for a code fails, so the way back from the number ends at “Réessayer”
    // and the second try gets one.
    app.service.failWith(500, "POST /auth/qr", 1);
    app.tap("Se connecter avec un numéro");
    app.tap("Se connecter avec le QR code");
    app.tap("Réessayer");
    shownCode();
    EXPECT_TRUE(pollsAgain());
    app.tap("Se connecter avec un numéro");
    const int before = polls();
    // Ten seconds have room for five polls at two seconds each, so a timer left running would
    // show.
    clock.advance(10s);
    app.waitUntil([] { return true; });
    EXPECT_EQ(polls(), before);
}

TEST_F(SignIn, ADialogAboveAPageForEverybodyGoesWithItsUser) {
    enter(logins::owner);
    EXPECT_TRUE(arrivesAt("/tableau-de-bord"));
    app.open("/clients");
    app.tap("Nouveau client");
    app.type("Nom", "Coumba");
    app.open("/conditions");
    EXPECT_EQ(app.valueOf("Nom"), "Coumba");
    // The conditions can be read without a session, so the page may stay; the dialog belongs to
    // the user and has to go.
    app.service.endAllSessions();
    start(refreshSession(app.providers()));
    EXPECT_TRUE(app.hides("Nom"));
}
