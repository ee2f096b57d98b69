/*
 * Signs in with Apple from the welcome page, with the device's part played by a handler on
 * appleIdentityChannel. The fixture's identity and failure decide what that handler answers, so a
 * test sets them before it taps the button. An identity that the service knows leads straight to
 * the dashboard; an unknown one is first asked for a phone number, and then an account is
 * registered.
 */
#include "app/core/session.h"
#include "engine/channels/channel_names.h"
#include "tests/app/account/picture_file.h"
#include "tests/service/world.h"
#include "tests/support/shop_app.h"

using namespace testing;

namespace {

constexpr auto button = "Continuer avec Apple", registration = "POST /auth/inscription";

// The handler is installed before /bienvenue is opened, because the page asks it whether the
// button is offered. It captures this and reads the members at each call, so the destructor has to
// take it away. The clock is declared before the app, and so exists before it and outlives it.
struct AppleSignIn : Test {
    AppleSignIn() {
        answerChannel(appleIdentityChannel, [this](const QString& method, const Json&, const Reply& reply) {
            if (method == u"isOffered") return reply.success(true);
            failure.isEmpty() ? reply.success(identity) : reply.failure(failure, "");
        });
        app.open("/bienvenue");
    }
    ~AppleSignIn() override { answerChannel(appleIdentityChannel, {}); }

    bool arrives() {
        return app.waitUntil([&] { return app.location() == "/tableau-de-bord"; });
    }

    ManualClock clock;
    QString failure;
    Json identity = {{"token", "apple-1"}, {"givenName", "Awa"}, {"familyName", "Sarr"}};
    ShopApp app{ShopApp::nobody, {700, 900}};
};

}  // namespace

TEST_F(AppleSignIn, OpensAnAccountAndLaterFindsIt) {
    const PictureFile picture;
    app.tap(button);
    EXPECT_TRUE(app.shows("Votre numéro"));
    EXPECT_TRUE(app.hides("Votre nom (facultatif)"));
    app.tap("Terminer");
    EXPECT_TRUE(app.shows("Entrez votre numéro de téléphone."));
    app.type("Téléphone", " 76 111 22 33 ");
    app.type("Nom de votre boutique", "Sarr Telecom");
    app.tap("Logo et photo (facultatif)");
    app.tap("Ajouter : Logo");
    EXPECT_TRUE(app.shows("Changer : Logo"));
    // The service opens the account, but the app doesn't hear of it. It must find the account by
    // itself instead of registering twice, which the count below checks.
    app.service.cutAnswer(registration, 1);
    app.tap("Terminer");
    EXPECT_TRUE(arrives());
    EXPECT_EQ(app.service.countRequests(registration), 1) << "its answer was lost, not the account";
    // The name is joined from Apple's given and family names, the phone number is trimmed, and
    // there is no secret code, since the Apple identity takes its place.
    EXPECT_EQ(app.service.lastRequest(registration).body, (Json{{"nom", "Awa Sarr"},
                                                                {"telephone", "76 111 22 33"},
                                                                {"nom_boutique", "Sarr Telecom"},
                                                                {"fournisseur_social", "apple"},
                                                                {"identifiant_social", "apple-1"},
                                                                {"conditions_acceptees", true},
                                                                {"conditions_version", "1.2"}}));
    // The logo is sent separately from the registration, so it may arrive after the dashboard has
    // opened.
    EXPECT_TRUE(app.waitUntil([&] { return !app.service.world().shops.back().logo.isEmpty(); }));

    start(signOut(app.providers()));
    EXPECT_TRUE(app.shows("Content de vous revoir"));
    app.open("/bienvenue");
    // The identity is known by now, so no number is asked for.
    app.tap(button);
    EXPECT_TRUE(arrives());
}

// Without names from Apple the account is called "Vendeur". The number that is taken first leaves
// the form open, so that it can be corrected.
TEST_F(AppleSignIn, NamesWhoTellsNoName) {
    identity = {{"token", "apple-2"}};
    app.tap(button);
    app.type("Téléphone", logins::owner.phone);
    app.press("Return, Return");
    EXPECT_TRUE(app.shows("Ce numéro a déjà un compte."));
    app.type("Téléphone", "76 111 22 34");
    app.tap("Terminer");
    EXPECT_TRUE(arrives());
    EXPECT_EQ(app.service.lastRequest(registration).body["nom"], "Vendeur");
}

TEST_F(AppleSignIn, SaysWhyItFailedUnlessItWasCancelled) {
    // An empty token counts as a failure although the channel reported success. The failure codes
    // then choose between two messages.
    const std::tuple<Json, const char*, const char*> cases[] = {
        {{{"token", ""}}, "", "Apple n’a pas pu confirmer votre identité. Réessayez."},
        {{}, notPossible, "Apple n’a pas pu confirmer votre identité. Réessayez."},
        {{}, notAvailable, "La connexion a échoué. Réessayez."}};
    for (const auto& [told, code, message] : cases) {
        identity = told, failure = code;
        app.tap(button);
        EXPECT_TRUE(app.shows(message));
        // The first two cases share their message; left on the page, the first would satisfy the
        // check of the second.
        clock.advance(10s);  // it has gone
    }
    // Null with no failure is what a cancelled sign-in looks like: the button works again and no
    // message appears. None of the attempts in this test may have reached the service.
    identity = nullptr, failure.clear();
    app.tap(button);
    EXPECT_TRUE(app.isEnabled(button));
    EXPECT_EQ(app.service.countRequests("POST /auth/social"), 0);
    EXPECT_TRUE(app.hides("La connexion a échoué. Réessayez."));
}
