/*
 * Follows a written tip from the administrator's form to the shop's dashboard and back, with one
 * simulated service behind both. The first test covers a lost answer, the delay before shops see a
 * new tip, and hiding. The second lets another administrator change and delete the tip while it is
 * being edited, by altering the service's list directly. Counted requests show when the app asks
 * or looks before it writes.
 */
#include "tests/service/world.h"
#include "tests/support/shop_app.h"

// The tips that administrators write, and what the shops see of them.

TEST(WrittenTips, ReachTheShopsUntilTheyAreHidden) {
    ManualClock clock{now()};
    ShopApp app{logins::administrator};
    app.open("/admin/astuces");
    app.tap("Ajouter");
    app.press("Return");
    EXPECT_TRUE(app.shows("Donnez un titre."));
    EXPECT_TRUE(app.shows("Écrivez le texte de la fiche."));
    EXPECT_EQ(app.service.countRequests("POST /admin"), 0);
    app.type(" Un geste ");
    app.press("Tab");
    app.type("Touchez deux fois.");
    app.service.cutAnswer("POST", 1);
    app.tabTo("Enregistrer");
    app.press("Space");
    app.pass(clock, 3s);  // until it has looked whether the tip arrived
    EXPECT_TRUE(app.shows("Fiche enregistrée."));
    // One tip, not two: the write whose answer was cut hasn't been made again.
    EXPECT_EQ(app.service.world().tips.size(), 1);

    app.signIn(logins::owner);
    app.open("/tableau-de-bord");
    EXPECT_TRUE(app.shows("Un geste"));
    // Put in behind the app's back, so only a new reading can bring it to the shop: not after a
    // minute, but after a further hour.
    app.service.world().tips.push_back({900, "Deux gestes", "Touchez encore."});
    app.pass(clock, 1min);
    EXPECT_TRUE(app.hides("Fiche 1 sur 2")) << "they aren’t asked for each minute";
    clock.advance(1h);
    app.hover("Ventes");
    EXPECT_TRUE(app.shows("Fiche 1 sur 2"));
    app.service.world().tips.pop_back();

    app.signIn(logins::administrator);
    app.open("/admin/astuces");
    app.tap("Un geste…");
    app.tap("Visible");
    app.tap("Enregistrer");
    EXPECT_TRUE(app.shows("Masquée"));
    EXPECT_EQ(app.service.lastRequest("PUT /admin/astuces").body,
              Json({{"titre", "Un geste"}, {"texte", "Touchez deux fois."}, {"active", false}}));
}

TEST(WrittenTips, AnotherAdministratorsChangeIsReplacedOnlyWhenAgreed) {
    ShopApp app{logins::administrator};
    auto& tips = app.service.world().tips;
    tips = {{7, "Un geste", "Touchez deux fois."}};
    app.open("/admin/astuces");
    app.tap("Un geste…");
    // The form is already open with the old text, so the change can only be noticed on saving,
    // before any PUT.
    tips[0].text = "Touchez trois fois.";
    app.type("Texte", "Touchez une fois.");
    app.tap("Enregistrer");
    EXPECT_TRUE(app.shows("Il vient de la changer : « Un geste — Touchez trois fois. »"));
    EXPECT_EQ(app.service.countRequests("PUT"), 0);
    // The PUT arrives, but neither its answer nor a look afterwards can tell the app so.
    app.service.loseAnswer("PUT", 1);
    app.loseLineAfter("PUT", [&] { app.tap("Remplacer"); });
    EXPECT_TRUE(app.shows("La connexion a coupé : on ne sait pas encore si c’est enregistré. …"));
    app.service.behave();
    app.type("Texte", "Ne touchez pas.");  // the one that has arrived was nobody else's
    app.tap("Enregistrer");
    EXPECT_TRUE(app.shows("Fiche enregistrée."));
    EXPECT_TRUE(app.shows("Ne touchez pas."));
    EXPECT_EQ(tips[0].text, "Ne touchez pas.");
    // The replacement whose answer was lost, and the last text.
    EXPECT_EQ(app.service.countRequests("PUT"), 2);

    app.tap("Un geste…");
    tips.clear();
    app.tap("Enregistrer");
    EXPECT_TRUE(app.shows("Un autre administrateur a supprimé cette fiche entre-temps."));
    // Deleting a tip that is already gone must end as done even when nothing can be read.
    app.service.dropConnection("GET");
    app.tap("Supprimer");
    app.tap("Supprimer");
    EXPECT_TRUE(app.shows("Fiche supprimée."));
    EXPECT_TRUE(app.shows("Aucune fiche"));
}
