/*
 * Checks secret codes, the forms that change them, signing out, the terms card and the choice of
 * the active shop, mostly by typing and tapping in a ShopApp that talks to a simulated service.
 * Faults are set on app.service before the request they are meant to hit, and the outcome is read
 * from the page, the providers or the service's own world. Tests about late answers keep one
 * order: hold the answer back, trigger the request, act in the meantime, let go, then check. The
 * last two tests call the account functions on bare Surroundings, without pages.
 */
#include <QTest>

#include "app/account/change_code.h"
#include "app/account/legal_notice.h"
#include "app/account/services/secret_code.h"
#include "app/account/services/session_actions.h"
#include "app/core/my_shops.h"
#include "app/core/navigation.h"
#include "app/core/session.h"
#include "app/core/startup_values.h"
#include "app/kit/adaptive_sheet.h"
#include "tests/result_of.h"
#include "tests/service/world.h"
#include "tests/support/shop_app.h"

using namespace testing;

// An empty message means that the code is accepted. The three loops cover codes that are too
// simple, codes of the wrong form and codes that pass.
TEST(SecretCode, RefusesWhatIsGuessedFirst) {
    // Either one repeated digit or a run with a constant step of one: 0123 rises by 1 each time,
    // 3210 falls by 1.
    for (const char* code : {"0000", "1111", "0123", "5678", "9876", "3210"})
        EXPECT_EQ(codeRuleMessage(code), "Ce code est trop simple : évitez 0000, 1234 ou 4321.") << code;
    // Nothing is trimmed, and the form is judged before the simplicity: "1234\n" is told to have
    // four digits, not that it is too simple. The last entry is four Unicode digits, which are
    // refused because they are not ASCII.
    for (const char* code : {"", "123", "12345", " 123", "12a4", "1234\n", "١٢٣٥"})
        EXPECT_EQ(codeRuleMessage(code), "Tapez 4 chiffres.") << code;
    // Near misses of the rule above: 1235 breaks its run at the last digit (+1, +1, +2), 1357 has
    // a constant step but of 2, and 1243 turns back at the end.
    for (const char* code : {"1235", "1357", "2024", "1243"}) EXPECT_EQ(codeRuleMessage(code), "") << code;
}

// A newcomer who asks for /ventes lands on the code page, without a way back. The steps then go
// from refusals made on the page itself to one about the current code, and end with a success that
// opens the dashboard.
TEST(ChangeCode, IsAllThatANewMemberCanDoFirst) {
    ShopApp app{logins::newcomer};
    EXPECT_TRUE(app.shows("Bienvenue dans l’équipe"));
    app.open("/ventes");
    EXPECT_EQ(app.location(), "/compte/mot-de-passe");
    EXPECT_TRUE(app.hides("Retour"));

    // The twelve digits split into current code 2468, new code 1234 and confirmation 1234, so the
    // refusal is about the new code.
    app.type("246812341234");  // each field hands over to the next, and the last one saves
    EXPECT_TRUE(app.shows("Ce code est trop simple : évitez 0000, 1234 ou 4321."));
    app.type("2468");  // what was refused is typed anew
    app.tap("Enregistrer");
    EXPECT_TRUE(app.shows("Le nouveau code est identique à l’ancien."));
    // Eight digits fill the new code with 7391 and its confirmation with 7390.
    app.type("73917390");
    EXPECT_TRUE(app.shows("Les deux codes ne sont pas identiques."));
    EXPECT_EQ(app.service.countRequests("POST /auth/mot-de-passe"), 0);

    // The new code is still 7391 from above. Once the confirmation agrees with it, the current
    // code is the one wrong field left.
    app.type("Code secret actuel", "1111");
    app.type("Confirmez le code", "7391");
    EXPECT_TRUE(app.shows("Ce n’est pas votre code actuel."));
    app.keyStore.isBroken = true;  // the new code holds all the same
    // No field is named, so the digits go where the focus is: the refused current code. The other
    // two fields keep 7391.
    app.type("2468");
    app.press("Return, Return");
    EXPECT_TRUE(app.shows("Code secret modifié."));
    EXPECT_TRUE(app.waitUntil([&] { return app.location() == "/tableau-de-bord"; }));
    EXPECT_TRUE(resultOf(reloadSession(app.providers())));  // with the new token
}

// Here the change is made in a dialog, for an account whose secret is an old password instead of a
// four-digit code.
TEST(ChangeCode, ReplacesAnOldPasswordFromADialog) {
    ShopApp app{logins::oldPassword};
    const Context from = app.stage().root().children().front()->context();
    // The context is a parameter and not a capture: a coroutine copies its parameters into its
    // frame, whereas captures live in the lambda object, which is gone at the end of this
    // statement. start() doesn't wait for the dialog to close, so the test can go on and type into
    // it.
    start([](Context from) -> Task<void> { co_await showAdaptiveSheet<Nothing>(from, ChangeCodeSheet{}); }(from));
    app.tap("J’ai un ancien mot de passe");
    // The newline ends the old password; the eight digits after it need none to fill the new code
    // and its confirmation.
    app.type(QString{logins::oldPassword.secret} + "\n73917391");
    EXPECT_TRUE(app.shows("Code secret modifié."));
    EXPECT_TRUE(app.hides("Changer le code secret"));
    // Signing in at the service itself proves that the new code holds there, whatever the page
    // says.
    EXPECT_NO_THROW(app.service.signIn({logins::oldPassword.phone, "7391"}));
}

// 2580 is typed as current code, new code and confirmation alike. The newcomer above is refused
// for this; here it must go through.
TEST(ChangeCode, MayKeepTheCodeWhenOnlyALostPhoneIsToBeSignedOut) {
    ShopApp app{logins::owner};
    const Context from = app.stage().root().children().front()->context();
    start([](Context from) -> Task<void> { co_await showAdaptiveSheet<Nothing>(from, ChangeCodeSheet{}); }(from));
    app.type("Code secret actuel", "258025802580");
    EXPECT_TRUE(app.shows("Code secret modifié."));
}

constexpr auto change = "POST /auth/mot-de-passe";

// The first attempt succeeds, and the second doesn't arrive.
static void loseBothAnswers(LocalService& service) {
    service.dropConnection(change, 2);
    service.cutAnswer(change, 1);
}

// When the answer is lost, the app can't know whether 2580 or 7391 holds. Whatever was lost, the
// user must end up with 7391 at the service and a token that still loads the session.
TEST(ChangeCode, LocksNobodyOutWhenItsAnswerIsLost) {
    // The flag tells whether the page recovers without the user. One lost attempt is made good at
    // once; when the second fails too, the page admits that it doesn't know and waits for
    // "Enregistrer".
    const std::pair<std::function<void(LocalService&)>, bool> losses[]{
        {[](LocalService& service) { service.dropConnection(change, 1); }, true},
        {[](LocalService& service) { service.cutAnswer(change, 1); }, true},
        {[](LocalService& service) { service.dropConnection(change, 2); }, false},
        {loseBothAnswers, false},
    };
    for (const auto& [lose, isBackAtOnce] : losses) {
        ShopApp app{logins::owner};
        app.open("/compte/mot-de-passe");
        // The fault has to be in place before the typing, since the last digit sends the request.
        lose(app.service);
        app.type("258073917391");
        if (!isBackAtOnce) {
            EXPECT_TRUE(app.shows("La connexion a coupé : on ne sait pas encore quel code est valable.…"));
            // The codes are still in their fields, so saving again takes no typing.
            app.tap("Enregistrer");
        }
        EXPECT_TRUE(app.shows("Code secret modifié."));
        EXPECT_TRUE(resultOf(reloadSession(app.providers()))) << "with a token that holds";
        EXPECT_EQ(app.service.world().accountCalled(logins::owner.phone)->secret, "7391");
    }
}

// After two failures the user picks a third code. Whether the service holds 2580 or 7391 by then,
// 8402 has to replace it.
TEST(ChangeCode, TakesAnotherCodeAfterOneWhoseAnswerWasLost) {
    // Both faults are member functions with the same parameters, so a pointer to each lets one
    // body test them.
    for (const auto lose : {&LocalService::loseAnswer, &LocalService::dropConnection}) {
        ShopApp app{logins::owner};
        app.open("/compte/mot-de-passe");
        (app.service.*lose)(change, 2);
        app.type("258073917391");
        EXPECT_TRUE(app.shows("La connexion a coupé : on ne sait pas encore quel code est valable.…"));
        app.type("Nouveau code (4 chiffres)", "8402");
        app.type("Confirmez le code", "8402");
        EXPECT_TRUE(app.shows("Code secret modifié."));
        EXPECT_TRUE(resultOf(reloadSession(app.providers()))) << "with a token that holds";
        EXPECT_EQ(app.service.world().accountCalled(logins::owner.phone)->secret, "8402");
    }
}

// If the session ends while the outcome is unknown, the sign-in page must mention both codes, or a
// user whose new code was saved would keep trying the old one.
TEST(ChangeCode, TellsWhoeverHasToSignInWhichCodeMayHold) {
    ShopApp app{logins::owner};
    app.open("/compte/mot-de-passe");
    loseBothAnswers(app.service);
    app.type("258073917391");
    EXPECT_TRUE(app.shows("La connexion a coupé : on ne sait pas encore quel code est valable.…"));
    // The first attempt got through, so the app still holds a token from before the change.
    // Refreshing with it ends the session.
    start(refreshSession(app.providers()));
    EXPECT_TRUE(app.shows("Votre session a expiré. Si votre ancien code secret est refusé, essayez le nouveau."));
}

// Both users are held on a page they can't skip, the newcomer on the code change and the other on
// the choice of a shop. Signing out must work from there.
TEST(SignOut, IsPossibleWhereNothingElseIs) {
    for (const Login& user : {logins::newcomer, logins::memberOfTwoShops}) {
        ShopApp app{user};
        app.tap("Se déconnecter");
        EXPECT_TRUE(app.shows("Se déconnecter ?"));
        // The same label now answers the question that the first tap opened.
        app.tap("Se déconnecter");
        EXPECT_TRUE(app.waitUntil([&] { return app.location() == "/connexion"; }));
    }
}

TEST(TermsAcceptance, IsNotChangedByReadingTheTerms) {
    ShopApp app{ShopApp::nobody};
    // Empty means that onChanged was not called, which a plain bool couldn't tell from a call with
    // false.
    std::optional<bool> answer;
    app.show(TermsAcceptanceCard{.isAccepted = true, .onChanged = [&](bool isAccepted) { answer = isAccepted; }});
    app.tap("Lire les conditions complètes");
    EXPECT_EQ(app.location(), "/conditions");
    EXPECT_EQ(answer, std::nullopt);
    EXPECT_TRUE(app.isSelected("J’accepte les conditions d’utilisation de Tolvi"));
    app.tap("J’accepte les conditions d’utilisation de Tolvi");
    EXPECT_EQ(answer, false);
}

// A failed entry must leave no shop active, and the same tap must work once the service answers
// again.
TEST(SpaceChoice, ComesBeforeAnythingElse) {
    ShopApp app{logins::memberOfTwoShops};
    EXPECT_TRUE(app.shows("Salam Ousmane, où travaillez-vous maintenant ?"));
    // No count is given, so the fault lasts until behave().
    app.service.dropConnection("GET /auth/moi");
    app.tap("Jamm Mobile, Gérant");
    EXPECT_TRUE(app.shows("Impossible de joindre Tolvi. Vérifiez votre connexion."));
    EXPECT_EQ(app.providers().read(activeSpaceIdProvider), std::nullopt);

    app.service.behave();
    app.tap("Jamm Mobile, Gérant");
    EXPECT_TRUE(app.waitUntil([&] { return app.location() == "/tableau-de-bord"; }));
    const auto shop = app.providers().read(activeSpaceIdProvider);
    ASSERT_TRUE(shop);
    // The shop that was entered is named by its id in the x-boutique header of the request.
    EXPECT_EQ(app.service.lastRequest("GET /auth/moi").header("x-boutique"), QString::number(*shop));
    EXPECT_EQ(resultOf(app.providers().load(myShopProvider))->nom, "Thiès Connect");
}

// The client list serves as a probe of the active shop. It must stay the same while the switch is
// under way, and after the switch has failed and the connection is gone.
TEST(SpaceChoice, ChangesNothingUntilTheServiceLetsTheUserIn) {
    ShopApp app{logins::memberOfTwoShops};
    app.tap("Jamm Mobile, Gérant");
    EXPECT_TRUE(app.waitUntil([&] { return app.location() == "/tableau-de-bord"; }));
    const auto clients = [&] { return resultOf(ApiClient{app.providers()}.getJson("/clients")); };
    const Json before = clients();
    app.open("/espaces");
    app.waitForAnswers();
    // Without this, sent() could be satisfied by a request from before the tap.
    app.service.forgetRequests();
    // Together these two make an answer that comes late and is then a 503.
    app.service.holdBack("GET /auth/moi", 1);
    app.service.failWith(503, "GET /auth/moi", 1);
    app.tap("Thiès Connect, Ma boutique");
    app.sent("GET /auth/moi");
    EXPECT_EQ(clients(), before) << "in the shop that is still the active one";
    app.service.letGo();
    app.waitForAnswers();
    // Without arguments the fault isn't limited to one request, so the list has to come from what
    // was kept for the shop that is still active.
    app.service.dropConnection();
    EXPECT_EQ(clients(), before) << "what was kept for the time without a line";
}

// Leaving by the menu and leaving by address must both cancel the pending switch and say so.
TEST(SpaceChoice, IsGivenUpAloudByOpeningAnotherPage) {
    for (const bool isByMenu : {false, true}) {
        ShopApp app{logins::memberOfTwoShops};
        app.tap("Thiès Connect, Ma boutique");
        EXPECT_TRUE(app.waitUntil([&] { return app.location() == "/tableau-de-bord"; }));
        const auto shop = app.providers().read(activeSpaceIdProvider);
        app.open("/espaces");
        app.waitForAnswers();
        app.service.holdBack("GET /auth/moi", 1);
        app.tap("Jamm Mobile, Gérant");
        isByMenu ? app.tap("Dettes et créances") : app.open("/dettes");
        // The answer arrives once the user is on /dettes. It must neither lead to the dashboard
        // nor change the shop.
        app.service.letGo();
        EXPECT_TRUE(app.shows("Vous n’avez pas changé de boutique."));
        EXPECT_EQ(app.location(), "/dettes");
        EXPECT_EQ(app.providers().read(activeSpaceIdProvider), shop);
    }
}

// The second tap comes while the answer to the first is held back, so the older answer must not
// decide.
TEST(SpaceChoice, GoesByTheLastShopThatWasTapped) {
    ShopApp app{logins::memberOfTwoShops};
    app.service.holdBack("GET /auth/moi", 1);
    app.tap("Jamm Mobile, Gérant");
    app.tap("Thiès Connect, Ma boutique");
    app.service.letGo();
    EXPECT_TRUE(app.waitUntil([&] { return app.location() == "/tableau-de-bord"; }));
    EXPECT_EQ(resultOf(app.providers().load(myShopProvider))->nom, "Thiès Connect");
}

TEST(SpaceChoice, AShopThatTheUserHasLostLeavesTheList) {
    ShopApp app{logins::memberOfTwoShops};
    // A reference into the service's world: the membership disappears there while the page still
    // lists the shop, and the tap is what finds out.
    auto& memberships = app.service.world().accountCalled(logins::memberOfTwoShops.phone)->memberships;
    std::erase_if(memberships, [](const server::Membership& membership) { return membership.role == "gerant"; });
    app.tap("Jamm Mobile, Gérant");
    EXPECT_TRUE(app.shows("Vous n’avez plus accès à Jamm Mobile"));
    EXPECT_TRUE(app.hides("Jamm Mobile"));
    app.tap("Thiès Connect, Ma boutique");
    EXPECT_TRUE(app.waitUntil([&] { return app.location() == "/tableau-de-bord"; }));
}

// A refresh begun in one shop is answered after the switch to another. Its answer still describes
// the former shop and must not overwrite boutiqueActive.
TEST(SpaceChoice, IsNotUndoneByALateAnswerAboutTheOtherShop) {
    ShopApp app{logins::memberOfTwoShops};
    app.tap("Jamm Mobile, Gérant");
    EXPECT_TRUE(app.waitUntil([&] { return app.location() == "/tableau-de-bord"; }));
    app.waitForAnswers();
    app.service.forgetRequests();
    app.service.holdBack("GET /auth/moi", 1);
    start(refreshSession(app.providers()));
    app.sent("GET /auth/moi");
    // Read anew at each call, because the switch and the late answer may both change the session.
    const auto session = [&]() -> const SessionModel& { return *app.providers().read(sessionProvider).session; };
    // The shop entered above is the one where the user is "gerant", so the role "proprietaire"
    // finds the other.
    const qint64 other = std::ranges::find(session().espaces, "proprietaire", &EspaceCompte::role)->boutiqueId;
    // The switch is complete before the held answer is let go; that order is what the test is
    // about.
    resultOf(switchSpace(app.providers(), other));
    app.service.letGo();
    app.waitForAnswers();
    EXPECT_EQ(session().boutiqueActive, other);
}

// The first user's switch is still pending, and bound to fail, when the session ends. Its late
// answer must not disturb the employee who signs in next.
TEST(SpaceChoice, OfOneUserIsNothingToTheNext) {
    ShopApp app{logins::memberOfTwoShops};
    app.tap("Thiès Connect, Ma boutique");
    EXPECT_TRUE(app.waitUntil([&] { return app.location() == "/tableau-de-bord"; }));
    app.open("/espaces");
    app.waitForAnswers();
    app.service.forgetRequests();
    app.service.holdBack("GET /auth/moi", 1);
    app.service.failWith(503, "GET /auth/moi", 1);
    app.tap("Jamm Mobile, Gérant");
    app.sent("GET /auth/moi");
    endSession(app.providers());
    app.signIn(logins::employee);
    app.service.letGo();
    app.waitForAnswers();
    app.open("/clients");
    EXPECT_TRUE(app.shows("Awa Diop"));
}

TEST(AuthService, OpensAndDeletesAccounts) {
    Surroundings around;
    const auto state = [&] { return around.providers.read(sessionProvider); };
    resultOf(registerShop(around.providers, {.name = "Fatou Sow",
                                             .phone = "76 111 22 33",
                                             .shopName = "Sow Telecom",
                                             .address = "Mbour",
                                             .code = "7391",
                                             .confirmation = "7391"}));
    ASSERT_TRUE(state().session);
    EXPECT_EQ(state().session->utilisateur.nom, "Fatou Sow");
    const Json& sent = around.service.lastRequest("POST /auth/inscription").body;
    // A referral code that wasn't given is left out of the body, not sent empty.
    EXPECT_FALSE(sent.contains("code_parrainage"));
    EXPECT_EQ(sent["conditions_version"], "1.2");

    const AuthService service{around.providers.read(apiClientProvider)};
    // A wrong code must leave the account in place, for the next line deletes it with the right
    // one.
    EXPECT_THROW(resultOf(service.deleteAccount("0000")), ApiException);
    resultOf(service.deleteAccount("7391"));
    EXPECT_THROW(resultOf(service.signIn("76 111 22 33", "7391")), ApiException);

    // Declared outside the try block because the registration below needs it. Were nothing thrown,
    // it would stay empty and the check of its name would fail.
    SocialSignUpRequired identity;
    try {
        resultOf(service.signInWithApple({"apple-1", "Awa"}));
    } catch (const SocialSignUpRequired& required) {
        identity = required;
    }
    EXPECT_EQ(identity.nom, "Awa");
    resultOf(service.registerWithApple(identity, "Awa", "", "76 222 33 44"));
    // This time Apple's part carries no name, so "Awa" comes from the account.
    EXPECT_EQ(resultOf(service.signInWithApple({"apple-1"})).utilisateur.nom, "Awa");
}

// With the key store locked throughout, signing in waits for it, but goes ahead once three seconds
// have passed.
TEST(AuthService, WaitsForALockedKeyStoreForAFewSecondsOnly) {
    ManualClock clock;
    Surroundings around;
    around.keyStore.isLocked = true;
    const auto isSignedIn = [&] { return around.providers.read(sessionProvider).session.has_value(); };
    EXPECT_FALSE(isSignedIn());
    // Started without waiting for its result, since it can't finish before the clock is moved
    // below.
    start(signIn(around.providers, logins::owner.phone, logins::owner.secret));
    // The clock may move only after the write was tried; moved earlier, the three seconds would
    // pass before the wait began.
    EXPECT_TRUE(QTest::qWaitFor([&] { return around.keyStore.calls.contains("write tolvi_session"); }));
    clock.advance(3s);
    EXPECT_TRUE(isSignedIn());
}
