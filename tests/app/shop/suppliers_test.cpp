/*
 * Walks through the suppliers page as a shopkeeper would, against a service played in memory, and
 * checks both the messages shown and what the service holds at the end. Answers are cut, refused
 * or delayed on purpose, so that the page is seen coping with a poor line.
 */
#include "engine/channels/channel_names.h"
#include "tests/service/line.h"
#include "tests/service/world.h"
#include "tests/support/shop_app.h"

TEST(Suppliers, AreNotedOncePutRightCalledAndDeleted) {
    ShopApp app;
    QStringList addresses;
    // Catches the address that would be opened, so that the call can be checked without a
    // telephone.
    answerChannel(linksChannel, [&](const QString&, const Json& arguments, const Reply& reply) {
        addresses += jsonText(arguments["address"]);
        reply.success(true);
    });
    app.open("/fournisseurs");
    app.tap("Nouveau fournisseur");
    app.press("Return");
    EXPECT_TRUE(app.shows("Indiquez le nom."));
    app.type("Grossiste Touba");
    app.type("Téléphone", "77 000");
    app.press("Return");
    EXPECT_TRUE(app.shows("Ce numéro est trop court."));
    app.type("Téléphone", "77 000 11 22");
    app.service.cutAnswer("POST", 1);
    app.press("Return");
    EXPECT_TRUE(app.shows("Fournisseur enregistré : Grossiste Touba."));

    app.tap("Grossiste Touba");
    EXPECT_TRUE(app.shows("Aucun achat noté pour l’instant"));
    app.tap("Appeler");
    // The number typed as "77 000 11 22" is dialled without its spaces and with +221 before it.
    EXPECT_TRUE(app.waitUntil([&] { return addresses == QStringList{"tel:+221770001122"}; }));
    // The handler holds the local list by reference, so it is taken away before the list goes.
    answerChannel(linksChannel, {});

    app.tap("Grossiste Touba");
    app.tap("Modifier");
    app.type("Nom", "Touba Mobile");
    app.tap("Enregistrer");
    app.type("Nom ou téléphone…", "touba");
    EXPECT_TRUE(app.hides("Ndar Import"));

    app.service.cutAnswer("DELETE", 1);
    app.tap("Touba Mobile");
    app.tap("Supprimer");
    app.tap("Supprimer");
    EXPECT_TRUE(app.shows("Fournisseur supprimé."));
    // The search for "touba" still stands, and the supplier just deleted was its one match.
    EXPECT_TRUE(app.shows("Aucun résultat"));
    EXPECT_EQ(app.service.world().shops.front().suppliers.size(), 8);
}

TEST(Suppliers, AFailedDeletionIsToldToWhoeverHasGoneOn) {
    ShopApp app;
    app.open("/fournisseurs");
    app.tap("Ndar Import");
    app.service.failWith(409, "DELETE");
    // The refusal is held back for 300 ms, so that it arrives when the page of the suppliers has
    // been left.
    serviceLine.delay = 300ms;
    app.tap("Supprimer");
    app.tap("Supprimer");
    app.open("/imei");
    EXPECT_TRUE(app.shows("Cette demande est refusée."));
}
