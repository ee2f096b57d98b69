/*
 * Leads a buyer through the listings of other shops, with the whole app running against a service
 * whose world the tests read and change. Many tests reach listing 4002 from the talk with Ousmane
 * Diémé, act through the labels on screen, then compare the screen with the world. Answers are
 * held back, cut or refused to see what is shown meanwhile and what remains afterwards. The last
 * tests call the functions for prices and for similar listings without any app.
 */
#include "app/network/services/listings.h"

#include <QImage>

#include "app/core/session_store.h"
#include "app/kit/brand_marks.h"
#include "app/network/services/listing_facts.h"
#include "engine/channels/channel_names.h"
#include "engine/views/picture_source.h"
#include "tests/service/sample.h"
#include "tests/service/world.h"
#include "tests/support/shop_app.h"

// The listings of other shops, as a buyer sees them.

namespace {

struct ListingsApp : ShopApp {
    using ShopApp::ShopApp;

    // A phone that Ousmane Diémé offers, by way of the talk about it.
    void openFromTalk() {
        open("/messagerie");
        tap("…Ousmane Diémé…");
        tap("Voir l’annonce Oriva 12");
    }
    // The result of the search is dereferenced unchecked, so the id must exist. What is changed
    // through the reference shows in later answers of the service.
    server::Listing& listing(server::Id id = 4002) { return *server::find(service.world().listings, id); }
    // The service keeps a conversation once for each side. This looks at the side of `account`,
    // and gives a copy of its messages, or none if the two have no talk.
    std::vector<server::Message> receivedBy(server::Id account, server::Id from) {
        for (const server::Conversation& each : service.world().conversations)
            if (each.account == account && each.partner == from) return each.messages;
        return {};
    }
};

}  // namespace

TEST(Listings, LeadFromATalkToTheirShopAndToAnOrder) {
    ListingsApp app;
    app.openFromTalk();
    EXPECT_TRUE(app.shows("Caractéristiques"));
    app.tap("Suivre");
    EXPECT_TRUE(app.shows("Abonné"));
    // The label on the button may be ahead of the service, so the world is asked until it has the
    // follow.
    EXPECT_TRUE(app.waitUntil([&] { return app.service.world().follows.contains({1, server::secondShop}); }));
    app.tap("Boutique");
    EXPECT_TRUE(app.shows("Ses annonces"));
    EXPECT_TRUE(app.shows("Abonné"));
    app.tap("Retour");
    app.tap("Commander");
    app.tap("Envoyer la commande");
    EXPECT_TRUE(app.shows("Commande envoyée au vendeur."));
    const server::Order& order = app.service.world().orders.back();
    EXPECT_EQ(order.lines.front().listing, 4002);

    app.open(QString{"/commandes/%1"}.arg(order.id));
    app.tap("Oriva 12, …");
    EXPECT_TRUE(app.shows("Caractéristiques")) << "its lines lead there, too";
}

TEST(Listings, OneThatIsGoneSaysSo) {
    ListingsApp app;
    app.open("/messagerie");
    app.tap("…Ousmane Diémé…");
    // The talk must have loaded with its link to the listing before the listings vanish, or there
    // might be nothing to tap.
    app.waitForAnswers();
    app.service.world().listings.clear();
    app.tap("Voir l’annonce Oriva 12");
    EXPECT_TRUE(app.shows("Cet élément n’existe pas ou plus."));
    app.tap("Retour");
    EXPECT_TRUE(app.shows("Messagerie"));
}

TEST(Listings, LeadOnToWhatOtherShopsOfferOfTheSame) {
    ListingsApp app;
    server::World& world = app.service.world();
    // A third shop is made from the second, under another id and name and with an account as its
    // owner. Once its stock is published, the same model is on offer from two sellers.
    world.shops.push_back(*server::find(world.shops, server::secondShop));
    world.shops.back().id = 5;
    world.shops.back().name = "Galerie Mobile";
    world.accounts.push_back({.id = 50, .name = "Adja Sy", .memberships = {{5, "proprietaire"}}});
    server::publishStock(world, 5);
    app.openFromTalk();
    EXPECT_TRUE(app.shows("Annonces similaires"));
    app.tap("À vendre. Oriva 12. …");
    EXPECT_TRUE(app.shows("Voir la boutique Galerie Mobile"));
    app.tap("Retour");
    EXPECT_TRUE(app.shows("Voir la boutique Thiès Connect"));
    // The finger stays down until letGo. A long press has to bring up the menu and leave the page
    // where it is.
    app.hold("À vendre. Oriva 12. …");
    EXPECT_TRUE(app.shows("Envoyer à un confrère…")) << "without being opened";
    app.letGo();
}

TEST(Listings, AQuestionAboutOneReachesItsSeller) {
    ListingsApp app;
    app.openFromTalk();
    // The first request reaches the service and only its answer is lost. The second tap therefore
    // asks for a conversation that exists already, and must not create another pair.
    app.service.cutAnswer("POST /messagerie/conversations", 1);
    app.tap("Message");
    EXPECT_TRUE(app.shows("…connexion…"));
    app.tap("Message");
    app.type("Écrire un message", "Toujours disponible ?");
    app.press("Return");
    EXPECT_TRUE(app.waitUntil([&] { return !app.receivedBy(4, 1).empty(); }));
    EXPECT_EQ(app.receivedBy(4, 1).back().text, "Toujours disponible ?");
    // This is the seller's side of the talk, where the buyer's words aren't one's own.
    EXPECT_FALSE(app.receivedBy(4, 1).back().isOwn);
    EXPECT_EQ(app.service.world().conversations.size(), 5) << "each side has one, however often it was asked for";
}

TEST(Listings, AMarkShowsAtOnceAndEndsAsTheServiceHasIt) {
    ListingsApp app;
    // The number shown is these earlier likes plus the accounts in `likes`, so the user's own mark
    // turns 4 into 5.
    app.listing().earlierLikes = 4;
    app.openFromTalk();
    // With the first answer held back, the second tap falls while the first is under way. The last
    // wish has to win on the screen and at the service.
    app.service.holdBack("POST /publications/4002/reaction");
    app.tap("Aimer. 4 j’aime");
    EXPECT_TRUE(app.shows("Ne plus aimer. 5 j’aime")) << "before the service has answered";
    app.tap("Ne plus aimer. 5 j’aime");
    app.service.letGo();
    EXPECT_TRUE(app.shows("Aimer. 4 j’aime"));
    EXPECT_TRUE(app.waitUntil([&] { return app.listing().likes.empty(); }));

    // A refusal takes the mark back, from 5 to 4, and says why.
    app.service.failWith(403, "POST /publications/4002/reaction", 1);
    app.tap("Aimer. 4 j’aime");
    EXPECT_TRUE(app.shows("Cette demande est refusée."));
    EXPECT_TRUE(app.shows("Aimer. 4 j’aime"));

    // Here the mark arrived although the answer was cut, so taking it back would show something
    // other than what the service has.
    app.service.cutAnswer("POST /publications/4002/reaction", 1);
    app.tap("Aimer. 4 j’aime");
    EXPECT_TRUE(app.waitUntil([&] { return app.listing().likes.contains(1); }));
    EXPECT_TRUE(app.shows("Ne plus aimer. 5 j’aime"));
}

TEST(Listings, AMarkStaysAsItWasSetInTheShopThatWasLeftMeanwhile) {
    ListingsApp app;
    app.openFromTalk();
    app.service.holdBack("POST /publications/4002/reaction");
    app.tap("Aimer…");
    // The request has to be out before the session changes. Otherwise the test wouldn't cover an
    // answer that comes in after the shop was left.
    app.sent("POST /publications/4002/reaction");
    bumpSessionRevision(app.providers());
    app.service.letGo();
    EXPECT_TRUE(app.waitForAnswers());
    EXPECT_TRUE(app.listing().likes.contains(1));
}

TEST(Listings, OnesOwnAreNeitherFollowedNorOrdered) {
    ListingsApp app;
    // Puts one of the user's own listings into the talk with Ousmane Diémé. The button for
    // ordering must then be missing from the talk as well as from the listing's page.
    app.service.world().conversations[1].listing = 3002;
    app.open("/messagerie");
    app.tap("…Ousmane Diémé…");
    EXPECT_TRUE(app.hides("Commander"));
    app.tap("Voir l’annonce …");
    EXPECT_TRUE(app.shows("Le vendeur"));
    for (const char* way : {"Commander", "Message", "Suivre"}) EXPECT_TRUE(app.hides(way)) << way;
}

TEST(Listings, ArePassedOnAsAPictureWithoutTheirPrice) {
    Json shared;
    // Takes the place of the system's sharing and keeps what it was given. The handler holds a
    // reference to `shared`, so it is removed at the end of the test.
    answerChannel(sharingChannel, [&shared](const QString&, const Json& arguments, const Reply& reply) {
        shared = arguments;
        reply.success(true);
    });
    ListingsApp app;
    app.openFromTalk();
    app.tap("Plus d’options");
    app.tap("Publier sur mes réseaux…");
    EXPECT_TRUE(app.valueOf("Légende").contains("Prix sur demande"));
    app.type("Prix affiché (facultatif)", "210000");
    // The check ends at 210, before the sign that sets the thousands apart.
    EXPECT_TRUE(app.valueOf("Légende").contains("Prix : 210"));
    // Until now the caption followed the price. Once the user has written it, emptying the price
    // must not bring "Prix sur demande" back.
    app.type("Légende", "À saisir");
    app.type("Prix affiché (facultatif)", "");
    EXPECT_EQ(app.valueOf("Légende"), "À saisir") << "the user's own words stay";
    app.tap("Partager l’image");
    EXPECT_TRUE(app.shows("Légende copiée : collez-la dans la publication."));
    EXPECT_EQ(shared["files"][0]["name"], "tolvi_annonce_4002.png");
    const QImage picture = QImage::fromData(shared["files"][0]["content"].get<QByteArray>());
    EXPECT_EQ(picture.size(), QSize(1080, 1350));
    // The point lies in the middle, 50 pixels above the lower edge of 1350. A photo that ended
    // higher up would leave the white ground there.
    EXPECT_NE(picture.pixelColor(540, 1300), brandWhite) << "its photo covers all of it";
    answerChannel(sharingChannel, {});
}

TEST(Listings, AreNotPassedOnAsAnEmptyPicture) {
    const QTemporaryDir folder;
    // The co_return is never reached, but it makes the lambda a coroutine. The error then belongs
    // to the task instead of being thrown at the call.
    const PictureSource::Fetch refuse = [](QUrl) -> Task<QByteArray> {
        throw std::runtime_error{"none"};
        co_return {};
    };
    ListingsApp app;
    // The source is replaced before the listing is opened, and its folder is new, so no picture
    // fetched earlier can fill the gap.
    app.providers().set(pictureSourceProvider, std::make_shared<PictureSource>(refuse, folder.path()));
    app.openFromTalk();
    app.tap("Plus d’options");
    app.tap("Publier sur mes réseaux…");
    app.tap("Partager l’image");
    EXPECT_TRUE(app.shows("L’image n’a pas pu être préparée."));
}

TEST(Listings, AreReportedForAReason) {
    ListingsApp app;
    app.openFromTalk();
    app.tap("Plus d’options");
    app.tap("Signaler");
    // Sent without a reason at first, which has to be refused on the spot.
    app.tap("Envoyer le signalement");
    EXPECT_TRUE(app.shows("Choisissez un motif."));
    app.tap("Prix ou état mensonger");
    // A note of blanks counts as none: the body below has just the listing and the reason.
    app.type("Précisions (facultatif)", " ");
    app.tap("Envoyer le signalement");
    EXPECT_TRUE(app.shows("Signalement transmis. Merci."));
    EXPECT_EQ(app.service.lastRequest("POST /communaute/signalements").body,
              (Json{{"publication_id", 4002}, {"motif", "prix_trompeur"}}));
}

TEST(Listings, SayWhatTheyCost) {
    // The final price goes before the price it was reduced from. A listing of type "recherche"
    // names a budget instead, and without an amount both kinds say that it is open.
    const struct {
        PublicationModel listing;
        QString text;
    } cases[]{{{.type = "vente", .prix = 200'000, .prixFinal = 180'000}, "180 000 F"},
              {{.type = "vente", .prix = 200'000}, "200 000 F"},
              {{.type = "vente"}, "Prix à discuter"},
              {{.type = "recherche", .prix = 60'000}, "Budget 60 000 F"},
              {{.type = "recherche"}, "Budget à discuter"}};
    // The thousands are set apart by a narrow no-break space, which is turned into a plain one to
    // keep the table readable.
    for (const auto& [listing, text] : cases) EXPECT_EQ(priceText(listing).replace(QChar{0x202F}, ' '), text);
}

TEST(Listings, AreAlikeByTheirModelOrTheFirstWordsOfTheirTitle) {
    // The model goes first, with its outer blanks removed. If it is blank, the first words of the
    // title serve, parted at signs such as "-" and "/": "Oriva-12/128, bleu nuit" gives "Oriva 12
    // 128". A title without words gives an empty search.
    const auto searched = [](const QString& title, const std::optional<QString>& model = {}) {
        return searchForAlike({.titre = title, .produit = ProduitAnnonceModel{.modele = model}}).text;
    };
    EXPECT_EQ(searched("Oriva 12 neuf", " OR-1202 "), "OR-1202");
    EXPECT_EQ(searched("Oriva-12/128, bleu nuit", "  "), "Oriva 12 128");
    EXPECT_EQ(searched(" - "), "");
}
