/*
 * Tries the page where an owner manages the team, and what a change of access or a removal does in
 * the running application of the member. The pages are used as a person would use them, while the
 * tests read and alter the data of the simulated service directly, in the part of another device
 * or of the owner. Network faults are set before the request they are meant for. The outcome is
 * judged by what the page says, what the service has kept and how many requests it took.
 */
#include <QClipboard>
#include <QGuiApplication>

#include "app/account/services/team.h"
#include "app/core/my_shops.h"
#include "app/core/session.h"
#include "tests/result_of.h"
#include "tests/service/world.h"
#include "tests/support/shop_app.h"

// The owner chooses who works in the shop, and what each of them may open.

namespace {

struct TeamApp : ShopApp {
    TeamApp() { open("/equipe"); }

    void typeMember() {
        // The spaces around the name are there to be cut off: the request is expected to hold
        // “Fatou Sow”.
        type("Nom", "  Fatou Sow ");
        type("Téléphone", "76 555 44 33");
        tap("Ventes…");
    }
    void submit() { press("Return"); }

    // Null if nobody has this number or the account has no place in the first shop, so a test can
    // also ask whether somebody is gone.
    const server::Membership* placeOf(const QString& phone) {
        const server::Account* account = service.world().accountCalled(phone);
        return account ? service.world().membership(*account, service.world().shops.front().id) : nullptr;
    }
    // Writing to the result changes what the service knows, as if from another device. The account
    // must still have a membership: once the list is emptied there is no first one to refer to.
    server::Membership& aida() { return service.world().accountCalled(logins::employee.phone)->memberships.front(); }
};

QString copied() { return QGuiApplication::clipboard()->text(); }

}  // namespace

TEST(MyTeam, ARefusalOfTheAreasIsInSightInALowWindow) {
    TeamApp app;
    app.resize({853, 440});
    app.tap("Ajouter");
    app.type("Nom", "Fatou Sow");
    app.type("Téléphone", "76 555 44 33");
    app.tap("Ajouter");
    EXPECT_TRUE(app.shows("Cochez au moins une case."));
    EXPECT_TRUE(app.waitUntil([&app] { return app.focusIsOn("Ventes"); }));
    const Part* refusal =
        app.stage().findInFront([](const Part& part) { return part.spokenText().startsWith("Cochez au moins"); });
    ASSERT_TRUE(refusal);
    constexpr double foot = 80;
    // The refusal must end above the strip of 80 at the foot: on a stage 440 high, above 360.
    EXPECT_LT(refusal->boundsInWindow().bottom(), app.stage().height() - foot);
    app.tap("Gérant");
    EXPECT_TRUE(app.hides("Cochez au moins une case.")) << "he has them all";
}

TEST(MyTeam, TheCodeOfANewAccountStaysUntilItIsNoted) {
    TeamApp app;
    app.tap("Ajouter");
    app.press("Return");
    EXPECT_TRUE(app.shows("Entrez son nom."));
    EXPECT_TRUE(app.shows("Entrez son numéro de téléphone."));
    EXPECT_TRUE(app.shows("Cochez au moins une case."));
    EXPECT_EQ(app.service.countRequests("POST /boutiques"), 0);

    app.typeMember();
    app.submit();
    EXPECT_TRUE(app.shows("Compte créé"));
    const Json body = app.service.lastRequest("POST /boutiques/3/equipe").body;
    EXPECT_EQ(body,
              Json({{"nom", "Fatou Sow"}, {"telephone", "76 555 44 33"}, {"role", "employe"}, {"acces", {"ventes"}}}));
    // The code of the new account is on the screen, and neither key may lose it: a way back to it
    // is still offered afterwards.
    app.press("Return");
    app.press("Escape");
    app.tap("Revoir le code");
    app.tap("Copier");
    EXPECT_EQ(copied(), "Tolvi - 76 555 44 33 / " + app.service.world().accountCalled("76 555 44 33")->secret);
    EXPECT_TRUE(app.hides("Compte créé"));
    EXPECT_TRUE(app.shows("5 personnes travaillent avec vous.…"));
    EXPECT_TRUE(app.shows("Fatou Sow"));
}

TEST(MyTeam, SomebodyWithAnAccountIsAttachedByTheKeyboardAlone) {
    TeamApp app;
    app.service.world().accounts.push_back({900, "Penda Gueye", "76 111 00 11", {}, "1357", "employe"});
    app.tabTo("Ajouter");
    app.press("Space");
    app.type("Penda");
    app.press("Tab");
    // Typed without spaces, it still has to find the account kept as “76 111 00 11”.
    app.type("761110011");
    app.tabTo("Employé");
    // Right moves the role from “Employé” to “Gérant”, and Return sends. The line is lost after
    // that, so the list can't be loaded again and the new card rests on what the application
    // already knew.
    app.loseLineAfter("POST", [&] { app.press("Right, Return"); });
    EXPECT_TRUE(app.shows("Membre ajouté."));
    EXPECT_FALSE(app.isEnabled("Modifier Penda")) << "there at once, though the service has yet to tell more";
    ASSERT_TRUE(app.placeOf("76 111 00 11"));
    EXPECT_EQ(app.placeOf("76 111 00 11")->role, "gerant");
}

TEST(MyTeam, AMemberWhoseAnswerWasLostIsNotAddedTwice) {
    for (const bool isNumberCorrected : {false, true}) {
        TeamApp app;
        app.service.loseAnswer("POST", 1);
        app.tap("Ajouter");
        app.typeMember();
        // The member is saved, but the answer is lost and the line with it, so the application
        // can't find out how it ended.
        app.loseLineAfter("POST", [&] { app.submit(); });
        EXPECT_TRUE(app.shows("La connexion a coupé : on ne sait pas encore si c’est enregistré. …"));

        app.service.behave();
        if (isNumberCorrected) app.type("Téléphone", "76 555 44 34");
        app.submit();
        if (isNumberCorrected) {
            EXPECT_TRUE(app.shows("Fatou Sow · 76 555 44 33…"));
            app.hand("<500>");  // what is typed at once isn't meant for a question
            app.tabTo("Fatou Sow · 76 555 44 33, Ma première version, sans mes corrections");
            app.press("Return");
        }
        EXPECT_TRUE(app.shows("Fatou Sow est dans l’équipe"));
        EXPECT_TRUE(app.shows("…demandez-en un autre au support Tolvi, dans la messagerie."));
        // The second submit has to find the member that the first one saved. Another POST could
        // add somebody twice, or under the corrected number as well.
        EXPECT_EQ(app.service.countRequests("POST"), 1);
    }
}

TEST(MyTeam, ChangesKeepWhatAnotherDeviceSaves) {
    TeamApp app;
    EXPECT_TRUE(app.shows("Aïda Sène"));
    // Changed after the list was loaded: the form has to open with what the service holds now, so
    // “Stock” isn't ticked.
    app.aida().access = QStringList{"ventes"};
    app.tap("Modifier Aïda Sène");
    app.type("Nom", "");
    EXPECT_FALSE(app.isSelected("Stock…"));
    app.tap("Commandes…");
    app.aida().access = QStringList{"clients"};
    app.loseLineAfter("PUT", [&] { app.submit(); });
    EXPECT_TRUE(app.shows("Membre mis à jour."));
    EXPECT_TRUE(app.shows("Hors ligne — données …"));
    // The form began with ventes and the user added commandes; meanwhile the service went over to
    // clients. Only the user's own change is applied, so clients stays, commandes comes in, and
    // ventes doesn't return.
    EXPECT_EQ(app.aida().access, (QStringList{"clients", "commandes"}));
    EXPECT_TRUE(app.shows("Commandes")) << "the cards know it without the service";

    app.service.behave();
    std::erase_if(app.service.world().accounts, [](const auto& account) { return account.name == "Habib Kane"; });
    app.tap("Modifier Habib Kane");
    EXPECT_TRUE(app.shows("Habib Kane ne fait plus partie de l’équipe."));
    EXPECT_TRUE(app.hides("Habib Kane"));
}

TEST(MyTeam, NobodyIsRenamedByWhatIsTypedOnAnotherPage) {
    TeamApp app;
    EXPECT_TRUE(app.shows("Aïda Sène"));
    app.service.holdBack("GET /boutiques/3/equipe");
    // The form waits for this answer, which comes when another page is open and must not bring the
    // form up there.
    app.tap("Modifier Aïda Sène");
    app.tap("Clients");
    app.service.letGo();
    EXPECT_TRUE(app.waitForAnswers());
    EXPECT_TRUE(app.hides("Enregistrer"));
}

TEST(MyTeam, LeavesAsTheyAreWhomAnotherDeviceHasAddedMeanwhile) {
    ManualClock clock;
    TeamApp app;
    app.tap("Ajouter");
    app.typeMember();
    server::Account fatou{900, "Fatou", "76 555 44 33", {}, "1357", "employe"};
    fatou.memberships = {{3, "gerant"}};
    app.service.world().accounts.push_back(fatou);
    app.service.dropConnection("POST", 1);
    app.submit();
    // The request must be on its way before the clock moves, or the eleven seconds would not count
    // for it.
    app.sent("POST");
    app.pass(clock, 11s);  // until the request can no longer arrive
    EXPECT_TRUE(app.shows("La connexion a coupé : rien n’a été enregistré. Réessayez."));
    app.submit();
    EXPECT_TRUE(app.shows("Cette personne est déjà dans l’équipe."));
    app.tap("Fermer");
    app.tap("Abandonner");
    EXPECT_TRUE(app.isEnabled("Modifier Fatou"));
    EXPECT_EQ(app.placeOf("76 555 44 33")->role, "gerant");
}

TEST(MyTeam, AChangeIsSavedAgainUnlessTheServiceHasSaidYes) {
    TeamApp app;
    app.tap("Modifier Aïda Sène");
    app.tap("Gérant");
    EXPECT_TRUE(app.shows("Tous les accès de la boutique.…"));
    // Two lost requests end in a message, while one cut answer is got over without the user, who
    // sees only the success. Saving the same values twice changes nothing, so a PUT may be
    // repeated.
    app.service.dropConnection("PUT", 2);
    app.submit();
    EXPECT_TRUE(app.shows("La connexion a coupé : rien n’a été enregistré. Réessayez."));
    app.service.cutAnswer("PUT", 1);
    app.submit();
    EXPECT_TRUE(app.shows("Membre mis à jour."));
    const Json sent{{"role", "gerant"}, {"acces", {"ventes", "stock", "clients"}}, {"nom", "Aïda Sène"}};
    EXPECT_EQ(app.service.lastRequest("PUT /boutiques/3/equipe/2").body, sent);
}

TEST(MyTeam, WhoeverIsRemovedIsGoneWhateverBecomesOfTheAnswer) {
    const std::function<void(TeamApp&)> troubles[]{
        [](TeamApp&) {}, [](TeamApp& app) { app.service.cutAnswer("DELETE"); },
        [](TeamApp& app) { app.aida().shop = 4; },  // another device was quicker
    };
    for (const auto& trouble : troubles) {
        TeamApp app;
        app.tap("Retirer Aïda Sène");
        // Strikes between the question and its confirmation, when the page still counts on her
        // being in the team.
        trouble(app);
        app.tap("Retirer");
        EXPECT_TRUE(app.shows("Membre retiré : Aïda Sène."));
        // Her name stays in the message, so her number is what tells that the card is gone.
        EXPECT_TRUE(app.hides("78 234 56 78"));
        EXPECT_LE(app.service.countRequests("DELETE /boutiques/3/membres/2"), 2);
        EXPECT_FALSE(app.placeOf(logins::employee.phone));
    }
}

TEST(MyTeam, IsThatOfAShopOfOnesOwn) {
    Surroundings around;
    resultOf(openSession(around.providers, around.newSession(logins::employee)));
    // An employee's session gets no team at all, and the count shows that the service wasn't even
    // asked for one.
    EXPECT_EQ(resultOf(around.providers.load(teamProvider)), std::nullopt);
    EXPECT_EQ(around.service.countRequests("GET /boutiques/"), 1) << "for the shops only";
}

TEST(MyTeam, AnEmployeeSeesAtOnceWhatTheOwnerHasOpenedOrClosed) {
    ManualClock clock;
    ShopApp app{logins::oldPassword};
    server::Membership& membership = app.service.world().accountCalled(logins::oldPassword.phone)->memberships.front();
    app.open("/dettes");
    app.tap("Awa Diop");
    EXPECT_TRUE(app.shows("On vous doit…"));
    membership.access = QStringList{"clients"};
    start(refreshSession(app.providers()));
    EXPECT_TRUE(app.waitUntil([&] { return app.location() == "/tableau-de-bord"; }));
    EXPECT_TRUE(app.shows("Vos accès ont été réduits"));
    EXPECT_TRUE(app.hides("Dettes et créances"));
    EXPECT_TRUE(app.hides("On vous doit…"));

    membership.access = QStringList{"clients", "stock"};
    // No refresh is started this time: after 61 seconds, opening a page is enough for the wider
    // access to be noticed.
    clock.advance(61s);
    app.open("/clients");
    EXPECT_TRUE(app.shows("Fournisseurs"));
}

TEST(MyTeam, APageThatIsClosedToAnEmployeeLeavesTheOthersAsTheyAre) {
    ShopApp app{logins::employee};
    app.tap("Profil");
    app.type("Ville", "Thiès");
    app.tap("Clients");
    EXPECT_TRUE(app.shows("Awa Diop"));
    // Closes “Clients” while it is open. Only that page may go: the profile keeps the town typed
    // before.
    app.service.world().accountCalled(logins::employee.phone)->memberships.front().access = {"ventes"};
    start(refreshSession(app.providers()));
    EXPECT_TRUE(app.waitUntil([&] { return app.location() == "/tableau-de-bord"; }));
    app.tap("Profil");
    EXPECT_EQ(app.valueOf("Ville"), "Thiès");
}

TEST(MyTeam, WhoeverIsRemovedKeepsOnlyWhatTheyTyped) {
    ShopApp app{logins::employee};
    app.open("/clients");
    EXPECT_TRUE(app.shows("Awa Diop"));
    app.tap("Nouveau client");
    app.type("Nom", "Modou Sarr");
    app.service.world().accountCalled(logins::employee.phone)->memberships.clear();
    // The refusal leaves the typed name in the dialog until the user gives it up. The shop's
    // customers must be gone from the page once the dialog is closed.
    app.tap("Enregistrer le client");
    EXPECT_TRUE(app.shows("Vous ne faites pas partie de cette boutique."));
    EXPECT_EQ(app.valueOf("Nom"), "Modou Sarr");
    app.press("Escape");
    app.tap("Abandonner");
    EXPECT_TRUE(app.hides("Awa Diop"));
    EXPECT_TRUE(app.hides("Mon équipe")) << "an owner's menu";
    EXPECT_TRUE(app.shows("Vous n’êtes dans aucune équipe"));
}

namespace {

// Works in one of three shops, until its owner removes them.
struct RemovedManager : ShopApp {
    RemovedManager() : ShopApp{logins::memberOfTwoShops} {
        tap("Jamm Mobile, Gérant");
        EXPECT_TRUE(waitUntil([this] { return isAtWork(); }));
        // Answers still under way could bring further requests into the counts, so they are let in
        // before the requests are forgotten.
        waitForAnswers();
        service.forgetRequests();
        server::Shop third = service.world().shops.back();
        third.id = service.world().newId();
        third.name = "Jamm Colobane";
        service.world().shops.push_back(third);
        auto& memberships = service.world().accountCalled(logins::memberOfTwoShops.phone)->memberships;
        // The new list copies the first membership before the assignment replaces the old ones.
        // What falls away is the place at Jamm Mobile, while the application still stands in that
        // shop.
        memberships = {memberships.front(), {third.id, "gerant"}};
    }
    bool isAtWork() const { return location() == "/tableau-de-bord"; }
};

}  // namespace

TEST(MyTeam, WhoeverIsRemovedGoesOnInAnotherShop) {
    ManualClock clock;
    RemovedManager app;
    app.providers().loadAgainWhatIsWatched();  // the dashboard asks for much at once
    EXPECT_TRUE(app.shows("Vous n’avez plus accès à Jamm Mobile"));
    EXPECT_EQ(app.service.countRequests("GET /auth/moi"), 2) << "in that shop’s name, and then without it";
    app.tap("Jamm Colobane, Gérant");
    EXPECT_TRUE(app.waitUntil([&] { return app.isAtWork(); }));
    clock.advance(1s);
    EXPECT_TRUE(app.shows("Vous n’avez plus accès à Jamm Mobile")) << "there is still time to read it";
}

TEST(MyTeam, WhoeverIsRemovedWhileTheyChangeShopsStaysInTheOtherOne) {
    RemovedManager app;
    app.service.holdBack("GET /auth/moi", 1);
    app.providers().loadAgainWhatIsWatched();
    // Waits until the request in the name of the old shop has left, so that its refusal comes back
    // after the change of shop.
    app.sent("GET /auth/moi");
    app.open("/espaces");
    app.tap("Thiès Connect, Ma boutique");
    EXPECT_TRUE(app.waitUntil([&] { return app.isAtWork(); }));
    app.service.letGo();
    app.waitForAnswers();
    EXPECT_TRUE(app.isAtWork());
    EXPECT_TRUE(app.shows("Vous n’avez plus accès à Jamm Mobile"));
}

TEST(MyTeam, IsAskedForOnceWhileTheShopsAreLoadedAgain) {
    ManualClock clock;
    ShopApp app;
    app.pass(clock, 10min);
    app.service.forgetRequests();
    app.providers().invalidate(myShopsProvider);
    app.open("/equipe");
    EXPECT_TRUE(app.shows("Aïda Sène"));
    // The shops have to be loaded before the team's requests are counted: a second one could still
    // follow from their answer.
    EXPECT_TRUE(app.waitUntil([&] {
        return app.service.countRequests("GET /boutiques/miennes") == 1 &&
               !app.providers().read(myShopsProvider).isLoading;
    }));
    EXPECT_TRUE(app.shows("Aïda Sène"));
    EXPECT_EQ(app.service.countRequests("GET /boutiques/3/equipe"), 1);
}
