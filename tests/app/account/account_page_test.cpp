#include <QClipboard>
#include <QGuiApplication>

#include "app/core/session.h"
#include "tests/app/account/picture_file.h"
#include "tests/service/world.h"
#include "tests/support/shop_app.h"

using namespace testing;

namespace {

const UtilisateurModel& userOf(const ShopApp& app) {
    return app.providers().read(sessionProvider).session->utilisateur;
}

struct AccountDeletion : Test {
    ShopApp app{ShopApp::nobody};
    server::Account& account() { return *app.service.world().accountCalled(logins::owner.phone); }
    void ask() {
        app.signIn();
        app.open("/compte");
        app.tabTo("Supprimer mon compte");
        app.press("Return");
        EXPECT_TRUE(app.shows("Supprimer votre compte ?"));
    }
    bool isDone() { return app.shows("Votre compte est supprimé.") && app.location() == "/connexion"; }
};

}  // namespace

TEST(Profile, IsEditedWithAPicture) {
    const PictureFile picture;
    ShopApp app;
    app.open("/compte");
    EXPECT_FALSE(app.isEnabled("Enregistrer"));
    app.type("Ville", " Thiès ");
    app.tap("Changer la photo");
    app.service.dropConnection("POST /profil", 2);
    app.tap("Enregistrer");
    EXPECT_TRUE(app.shows("La connexion a coupé : rien n’a été enregistré. Réessayez."));
    app.tap("Enregistrer");
    EXPECT_TRUE(app.shows("Profil mis à jour."));
    EXPECT_FALSE(app.isEnabled("Enregistrer"));
    EXPECT_EQ(app.valueOf("Ville"), "Thiès");
    EXPECT_EQ(userOf(app).ville, "Thiès");
    EXPECT_TRUE(userOf(app).photo);
    EXPECT_FALSE(userOf(app).boutiques.empty());
}

TEST(Profile, GoesOnWhenTheWindowGetsNarrower) {
    ShopApp app;
    app.open("/compte");
    app.type("Ville", "Thiès");
    app.resize({700, 800});
    EXPECT_EQ(app.valueOf("Ville"), "Thiès");
    app.resize({1280, 800});
    EXPECT_EQ(app.valueOf("Ville"), "Thiès");
    app.resize({700, 800});
    app.tap("Enregistrer");
    EXPECT_TRUE(app.shows("Modifier"));
}

TEST(Profile, KeepsWhatAnotherDeviceHasSaved) {
    ShopApp app;
    server::Account& account = *app.service.world().accountCalled(logins::owner.phone);
    account.name = "Moussa N. Ndoye";
    app.open("/compte/modifier");
    EXPECT_TRUE(app.waitUntil([&] { return app.valueOf("Nom") == "Moussa N. Ndoye"; }));
    app.type("Email", "moussa");
    app.tap("Enregistrer");
    EXPECT_TRUE(app.shows("Cette adresse n’est pas valide."));
    account.name = "Moussa Ndoye";
    app.type("Email", "moussa@example.sn");
    app.tap("Enregistrer");
    EXPECT_TRUE(app.shows("Profil mis à jour."));
    EXPECT_EQ(account.name, "Moussa Ndoye") << "also when it was saved after the form had opened";
    EXPECT_EQ(app.location(), "/tableau-de-bord");
}

TEST(AccountPage, OffersWhatIsOpenToTheUser) {
    const struct {
        Login user;
        QSize window;
        QStringList shown, hidden;
    } cases[] = {
        {logins::owner, {1280, 800}, {"Aperçu de ma facture…", "Apparence…"}, {"Changer de compte…"}},
        {logins::owner,
         {420, 800},
         {"Aperçu de ma facture…", "Parrainer un ami", "Mon équipe"},
         {"Changer de compte…"}},
        {logins::employee,
         {420, 800},
         {"Contacter Tolvi"},
         {"Aperçu de ma facture…", "Parrainer un ami", "Mon équipe"}},
    };
    for (const auto& [user, window, shown, hidden] : cases) {
        ShopApp app{user, window};
        app.open("/compte");
        for (const QString& entry : shown) EXPECT_TRUE(app.shows(entry));
        for (const QString& entry : hidden) EXPECT_TRUE(app.hides(entry));
    }
}

TEST(AccountPage, LeadsToTheOtherShop) {
    ShopApp app{logins::memberOfTwoShops};
    app.tap("Thiès Connect, Ma boutique");
    EXPECT_TRUE(app.waitUntil([&] { return app.location() == "/tableau-de-bord"; }));
    app.open("/compte");
    app.tap("Changer de compte, Thiès Connect");
    app.tap("Jamm Mobile, Gérant");
    EXPECT_TRUE(app.waitUntil([&] { return app.location() == "/tableau-de-bord"; }));
}

TEST_F(AccountDeletion, AsksForTheSecretCode) {
    ask();
    app.tap("Supprimer définitivement");
    EXPECT_TRUE(app.shows("Tapez votre code secret."));
    app.tap("J’ai un ancien mot de passe");
    EXPECT_TRUE(app.hides("Tapez votre code secret."));
    app.tap("J’ai un code à 4 chiffres");
    app.type("9999");
    EXPECT_TRUE(app.shows("Code secret incorrect."));
    app.service.cutAnswer("DELETE /auth/compte", 1);
    app.type(logins::owner.secret);
    EXPECT_TRUE(app.shows("La connexion a coupé : on ne sait pas encore si votre compte est supprimé.…"));
    app.tap("Supprimer définitivement");
    EXPECT_TRUE(isDone());
    EXPECT_FALSE(app.keyStore.texts.contains("tolvi_session"));
}

TEST_F(AccountDeletion, AsksWhoHasNoSecretCodeToCopyOne) {
    account().socialProvider = "apple";
    ask();
    app.type("0000");
    EXPECT_TRUE(app.shows("Ce n’est pas le code affiché : recopiez…"));
    EXPECT_EQ(app.service.countRequests("DELETE /auth/compte"), 0);
    QString code;
    for (const QString& text : app.texts())
        if (text.startsWith("Code ") && text.size() == 12) code = text.mid(5).remove(' ');
    app.type("Tapez ce code pour confirmer", code);
    EXPECT_TRUE(isDone());
    EXPECT_EQ(app.service.lastRequest("DELETE /auth/compte").body, (Json{{"confirmation", "SUPPRIMER"}}));
}

TEST(Referral, GivesTheCodeAwayAndShowsWhoCame) {
    ManualClock clock{now()};
    ShopApp app;
    const QString code = app.service.world().accountCalled(logins::owner.phone)->referralCode;
    QString shared;
    answerChannel(sharingChannel, [&](const QString&, const Json& told, const Reply& reply) {
        shared = jsonText(jsonAt(told, "text"));
        reply.success(true);
    });
    app.open("/parrainage");
    app.tap("Copier");
    EXPECT_TRUE(app.shows("Code copié. Envoyez-le à votre confrère."));
    EXPECT_EQ(QGuiApplication::clipboard()->text(), code);
    app.tap("Partager");
    EXPECT_TRUE(shared.contains(" mon code " + code + " : https://"));
    answerChannel(sharingChannel, {});

    app.open("/tableau-de-bord");
    server::Account newcomer{.id = 990, .name = "Penda Faye", .town = "Mbour", .joined = now()};
    newcomer.referrer = app.service.world().accountCalled(logins::owner.phone)->id;
    app.service.world().accounts.push_back(newcomer);
    app.pass(clock, 5s);
    app.open("/parrainage");
    EXPECT_TRUE(app.shows("Penda Faye…"));
}
