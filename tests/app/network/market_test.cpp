/*
 * Drives the feed, the search and the directory of shops in wide and narrow windows, and checks
 * the functions behind their labels, recent searches and counts. The tests change the service's
 * world directly, so the app learns of it with a later request: they wait for pending answers, add
 * or remove listings, then filter or refresh. Text and filters live in one choice, kept in a
 * provider, from which both the feed and the search work. Tests set or read it there when the
 * screen isn't enough.
 */
#include "app/network/services/market.h"
#include "app/network/market/market_parts.h"
#include "app/network/services/feed.h"
#include "app/network/services/recent_searches.h"
#include "tests/service/sample.h"
#include "tests/service/world.h"
#include "tests/support/shop_app.h"

// The market between shops. Nobody is led there yet: its pages are opened directly.

namespace {

struct MarketApp : ShopApp {
    // The pages can't be reached with a plain open, as the first test shows, so openClosed is
    // used. The tall window is the default for the wide layout.
    explicit MarketApp(const QString& location, QSize size = {1280, 1400}) : ShopApp{logins::owner, size} {
        openClosed(location);
    }
    const FeedChoice& choice() { return providers().read(feedChoiceProvider); }

    // As many more phones as one likes, the cheapest first.
    void publish(int count) {
        // Copies listing 4002 without its discount, so that the price set here is the one that
        // counts: Lot 1 costs 10 000 F, Lot 2 costs 10 001 F and so on. Ids from 40 000 up let a
        // test find these listings again and remove them. A second call would repeat the ids.
        server::World& world = service.world();
        server::Listing listing = *server::find(world.listings, 4002);
        listing.discount = 0;
        for (int i = 0; i < count; ++i) {
            listing.id = 40'000 + i;
            listing.title = QString{"Lot %1"}.arg(i + 1);
            listing.price = 10'000 + i;
            world.listings.push_back(listing);
        }
    }
};

// At this width the filters are behind a button and the feed grows by scrolling instead of having
// pages.
constexpr QSize narrow{420, 800};

QStringList labelsOf(const FeedChoice& choice) {
    QStringList labels;
    for (const FeedRestriction& each : restrictionsOf(choice)) labels += each.label;
    return labels;
}

}  // namespace

TEST(Market, StaysClosed) {
    // A plain ShopApp with open, unlike the tests below. Each path has to end at the dashboard,
    // without a way to publish on it.
    ShopApp app;
    for (const char* path : {"/fil", "/recherche", "/boutiques", "/mes-annonces", "/publier"}) {
        app.open(path);
        EXPECT_EQ(app.location(), "/tableau-de-bord") << path;
        EXPECT_TRUE(app.hides("Publier")) << path;
    }
}

TEST(Market, EachRestrictionIsNamedAndTakenAwayByItself) {
    // Sets every restriction that is tested here. They make 13 labels: flash sales, two kinds, two
    // ends of the price, and one each for town, state, SIM, iCloud, battery, storage, brand and
    // order. The brand's id and name count as one, and the searched text isn't among them.
    const FeedChoice all{.text = "oriva",
                         .kinds = {TypeAnnonce::vente, TypeAnnonce::arrivage},
                         .isFlashOnly = true,
                         .filter = {.prixMin = 80'000,
                                    .prixMax = 350'000,
                                    .ville = "Thies",
                                    .etat = "comme_neuf",
                                    .typeSim = "esim",
                                    .icloud = "ailleurs",
                                    .batterieMin = 85,
                                    .stockage = 1024,
                                    .marqueId = 3,
                                    .marqueNom = "Oriva",
                                    .tri = TriFil::prixCroissant}};
    const QStringList labels = labelsOf(all);
    EXPECT_EQ(labels.size(), 13);
    // The values are turned into words for people: "Thies" gets its accent, and 1024 is shown as 1
    // To.
    for (const char* label : {"Ventes flash", "À vendre", "Arrivages", "Oriva", "Thiès", "Comme neuf", "eSIM",
                              "ailleurs", "Batterie ≥ 85 %", "1 To", "Prix croissant"})
        EXPECT_TRUE(labels.contains(label)) << label;
    // What is left has to be the same labels in the same order, less the one taken away. The text
    // of the search must survive as well.
    for (const FeedRestriction& each : restrictionsOf(all)) {
        QStringList others = labels;
        others.removeOne(each.label);
        EXPECT_EQ(labelsOf(each.without), others);
        EXPECT_EQ(each.without.text, "oriva");
    }
}

TEST(Market, ASearchReplacesThoseThatItGoesOnWith) {
    // The new search comes first, with its outer blanks removed. It pushes out those it continues
    // and those that continue it, whatever their case: "Oriva 13" replaces both "oriva" and "Oriva
    // 13 Pro". A single letter isn't kept, and with eight known already the oldest, "8a", drops
    // out.
    const struct {
        QStringList known;
        QString text;
        QStringList after;
    } cases[]{
        {{"oriva", "Oriva 13 Pro", "Kalyo K05"}, "Oriva 13", {"Oriva 13", "Kalyo K05"}},
        {{"Kalyo K05", "Velto"}, "KALYO k05", {"KALYO k05", "Velto"}},
        {{"Velto"}, " b ", {"Velto"}},
        {{"1a", "2a", "3a", "4a", "5a", "6a", "7a", "8a"}, "  ab ", {"ab", "1a", "2a", "3a", "4a", "5a", "6a", "7a"}}};
    for (const auto& each : cases) EXPECT_EQ(withSearch(each.known, each.text), each.after);
}

TEST(Market, LargeCountsAreShort) {
    // Below ten units one decimal is shown, unless it is 0, and from ten on none. The unit is
    // chosen before rounding, so 999 999 becomes 1000 k and not 1 M.
    const std::pair<qint64, const char*> cases[]{{999, "999"},        {1000, "1 k"},    {1500, "1,5 k"},
                                                 {9949, "9,9 k"},     {12'345, "12 k"}, {999'999, "1000 k"},
                                                 {2'500'000, "2,5 M"}};
    for (const auto& [count, text] : cases) EXPECT_EQ(shortCount(count), QString{text}.replace(' ', QChar{0x202F}));
}

TEST(Market, FiltersNarrowTheFeedAndBeginAtItsFirstPage) {
    MarketApp app{"/fil"};
    app.waitForAnswers();
    // Published after the first answers, so these listings appear with the next filter that asks
    // the service.
    app.publish(30);
    app.tapNth(3, "Arrivages");  // after the tab and the tile
    EXPECT_TRUE(app.shows("1 annonce"));
    EXPECT_TRUE(app.shows("Arrivage de la semaine"));
    app.tap("À vendre");
    EXPECT_TRUE(app.shows("Page 1 sur …"));
    app.tap("Suivant");
    EXPECT_TRUE(app.shows("Page 2 sur …"));
    setFeedChoice(app.providers(), app.providers().read(feedChoiceProvider));
    EXPECT_TRUE(app.shows("Page 1 sur …")) << "the same was chosen once more";
    // Lots 1 to 10 cost 10 000 to 10 009 F, both ends included, which makes ten. A minimum of 10
    // 005 then leaves Lots 6 to 10.
    app.type("Max", "10009");
    EXPECT_TRUE(app.shows("10 annonces"));
    app.type("Min", "10005");
    EXPECT_TRUE(app.shows("5 annonces"));
    EXPECT_EQ(app.service.lastRequest("GET /marketplace/recherche").query["page"], "1");
    app.tap("Réinitialiser les filtres");
    EXPECT_TRUE(app.shows("Page 1 sur …"));
    // Reset straight after typing, when the number may not have become a filter yet. It must
    // neither stay in the field nor come back later.
    app.type("Max", "10009");
    app.tap("Réinitialiser les filtres");
    EXPECT_EQ(app.valueOf("Max"), "") << "typed just before";
}

TEST(Market, ShowsWhatWasChosenLastHoweverLateOtherAnswersCome) {
    MarketApp app{"/fil"};
    app.waitForAnswers();
    // Holds back one request, the one for 64 Go, so its answer comes after that for 256 Go. If the
    // later answer won, Oriva 11 would replace Oriva 13 Plus.
    app.service.holdBack("GET /marketplace/recherche", 1);
    app.tap("64 Go");
    app.tap("256 Go");
    EXPECT_TRUE(app.shows("À vendre. Oriva 13 Plus. …"));
    app.service.letGo();
    app.waitForAnswers();
    EXPECT_TRUE(app.shows("À vendre. Oriva 13 Plus. …"));
    EXPECT_TRUE(app.hides("À vendre. Oriva 11. …"));

    // Clears the count, and holds the answer back so that the second tap falls into the wait for
    // the first.
    app.service.forgetRequests();
    app.service.holdBack("GET /marketplace/recherche");
    app.tap("Demandes");
    app.tap("Demandes");
    app.service.letGo();
    app.waitForAnswers();
    EXPECT_EQ(app.service.countRequests("GET /marketplace/recherche"), 1) << "an impatient user doesn't ask twice";
}

TEST(Market, ASearchGoesOnInTheFeedUntilItIsTakenAway) {
    MarketApp app{"/fil"};
    // The text becomes a restriction of the feed with a label of its own. Taking it away brings
    // back all ten listings of the sample.
    searchFor(app.providers(), "Oriva 12");
    EXPECT_TRUE(app.shows("1 annonce"));
    app.tap("Retirer « Oriva 12 »");
    EXPECT_TRUE(app.shows("10 annonces"));
}

TEST(Market, APageThatIsOpenCanBeRefreshed) {
    MarketApp app{"/fil"};
    app.waitForAnswers();
    // With the ten of the sample these make 25, which fill three pages.
    app.publish(15);
    app.tap("Actualiser");
    EXPECT_TRUE(app.shows("25 annonces"));
    app.tap("Suivant");
    EXPECT_TRUE(app.shows("Page 2 sur 3"));
    // Goes by keyboard because the focus is what matters here. After the page has changed it must
    // be at the top of the listings, not at the button below them.
    for (const char* control : {"Min", "Réinitialiser", "Suivant"}) app.tabTo(control);
    app.press("Return");
    EXPECT_TRUE(app.focusIsOn("Plus récentes")) << "above the new listings, where the page begins";
    EXPECT_TRUE(app.shows("Page 3 sur 3"));
    app.waitForAnswers();
    // Takes away so many listings that the third page, which is open, no longer exists. The
    // refresh has to end at a page that does.
    std::erase_if(app.service.world().listings, [](const auto& listing) { return listing.id >= 40'000; });
    app.tap("Actualiser");
    EXPECT_TRUE(app.shows("10 annonces"));
}

TEST(Market, PricesInTheWrongOrderAreTurnedRound) {
    MarketApp app{"/fil", narrow};
    app.waitForAnswers();
    app.publish(25);
    app.tap("Filtrer le fil");
    // The minimum is above the maximum, and the two have to change places. The range is then 10
    // 000 to 10 020 F, and Lot 1 lies just on its lower end.
    app.type("Minimum", "10020");
    app.type("Maximum", "10000");
    app.tap("Filtrer");
    EXPECT_TRUE(app.shows("2 filtres"));
    EXPECT_TRUE(app.shows("À vendre. Lot 1. 10 000 F"));
    EXPECT_EQ(app.choice().filter.prixMax, 10'020);
}

TEST(Market, ANarrowFeedGrowsAsItIsScrolledAndStaysThereWhenItIsRefreshed) {
    MarketApp app{"/fil", narrow};
    app.waitForAnswers();
    app.publish(35);
    app.tap("Filtrer le fil");
    app.tap("À vendre");
    app.tap("Filtrer");
    // Scrolling makes the feed ask for more. The refresh must then bring back as much as was
    // loaded, or the listing in sight would be lost.
    app.scrollTo("À vendre. Lot 35…");
    app.tap("Actualiser");
    app.waitForAnswers();
    EXPECT_TRUE(app.shows("À vendre. Lot 35…"));
    app.scrollTo("Vous avez tout vu.");
}

TEST(Market, ASearchFindsListingsOrWhoHasTheModel) {
    MarketApp app{"/recherche"};
    EXPECT_TRUE(app.shows("Les plus recherchés"));
    EXPECT_TRUE(app.hides("Recherches récentes"));
    app.type("Chercher un modèle…", "Oriva 12");
    EXPECT_TRUE(app.shows("À vendre. Oriva 12. …"));
    EXPECT_TRUE(app.shows("1 boutique l’a aussi en stock"));
    // Without these listings the search finds nothing, though the model is still among the most
    // searched, where it is tapped below.
    std::erase_if(app.service.world().listings, [](const auto& listing) { return listing.title.contains("Oriva 13"); });
    app.type("Chercher un modèle…", "Oriva 13");
    EXPECT_TRUE(app.shows("Aucune annonce pour « Oriva 13 »"));
    app.tap("Effacer la recherche");
    app.tap("Oriva 13");
    EXPECT_EQ(app.valueOf("Chercher un modèle…"), "Oriva 13");
    app.publish(30);
    app.type("Chercher un modèle…", "Lot");
    EXPECT_TRUE(app.shows("Voir les 30 annonces"));
    app.tap("Effacer la recherche");
    // Recent searches show while the field has the focus. Moving it to another control hides them,
    // and tapping the field brings them back.
    app.tabTo("Chercher des Nimba");
    EXPECT_TRUE(app.hides("Recherches récentes"));
    app.tap("Chercher un modèle…");
    app.tap("Oublier la recherche Oriva 13");
    // Three searches were made: Oriva 12, Oriva 13 and Lot. With the second forgotten, the newest
    // comes first. The store may be written a little later than the screen, hence the wait.
    EXPECT_TRUE(
        app.waitUntil([&] { return app.keyStore.texts["tolvi_recherches_recentes_1"] == R"(["Lot","Oriva 12"])"; }));
}

TEST(Market, ASearchThatTheFiltersLeaveEmptySaysSo) {
    for (const QSize size : {QSize{1280, 800}, narrow}) {
        MarketApp app{"/recherche", size};
        // The page starts with a text that has matches and a limit of 1 000 F that shuts them out.
        // Widening must drop the limit and keep the text, so that Oriva 13 Plus appears.
        app.providers().set(feedChoiceProvider, {.text = "Oriva 13", .filter = {.prixMax = 1'000}});
        EXPECT_TRUE(app.shows("Ce filtre ne laisse passer aucune annonce du moment."));
        EXPECT_TRUE(app.hides("Personne ne l’a publié…"));
        app.tap("Élargir");
        EXPECT_TRUE(app.shows("À vendre. Oriva 13 Plus. …"));
    }
}

TEST(Market, AnEmptyFeedAsksNobodyToWidenIt) {
    // Begins in the directory, so the listings are gone before the feed asks for them.
    MarketApp app{"/boutiques"};
    app.service.world().listings.clear();
    app.openClosed("/fil");
    EXPECT_TRUE(app.shows("Le réseau n’a rien publié pour le moment. …"));
}

TEST(Market, FollowsShopsForGoodWhereTheyAreOffered) {
    MarketApp app{"/fil", narrow};
    app.scrollTo("Boutiques à suivre");
    app.tap("Suivre");
    EXPECT_TRUE(app.shows("Suivie"));
    EXPECT_TRUE(app.waitUntil([&] { return app.service.world().follows.contains({1, server::secondShop}); }));
    // A follow given here can't be taken back here: the button is off afterwards.
    EXPECT_FALSE(app.isEnabled("Suivie"));
}

TEST(Market, AShopThatWasFollowedEarlierIsKnownOnceItsPageWasOpen) {
    MarketApp app{"/boutiques", narrow};
    // The follow goes into the world without the app. The app learns of it from the shop's own
    // page and has to remember it in the directory.
    app.service.world().follows.insert({1, server::secondShop});
    app.scrollTo("Ouvrir Thiès Connect, …");
    app.tap("Ouvrir Thiès Connect, …");
    EXPECT_TRUE(app.shows("Ses annonces"));
    app.tap("Retour");
    EXPECT_TRUE(app.shows("Abonné"));
}

TEST(Market, TheDirectoryFindsShopsByNameAndTown) {
    MarketApp app{"/boutiques"};
    EXPECT_TRUE(app.shows("Ouvrir Thiès Connect, …"));
    app.type("Ville", "dakar");
    EXPECT_TRUE(app.hides("Ouvrir Thiès Connect, …"));
    app.type("Nom de la boutique", "connect");
    EXPECT_TRUE(app.shows("Aucune boutique trouvée"));
    // At this width the town is shown as a restriction that can be taken away. The name "connect"
    // stays, and finds the shop alone.
    app.resize({600, 800});
    app.tap("Retirer dakar");
    app.tap("Ouvrir Thiès Connect, …");
    EXPECT_TRUE(app.shows("Ses annonces"));
}
