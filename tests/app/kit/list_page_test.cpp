/*
 * Puts a list of sales in a window and checks how it is paged, when it asks for more rows and what
 * it says when there are none. The fixture holds the description of the page and counts the calls
 * of its callbacks. A test plays the service: it changes the counts or the state of the source,
 * then shows a newly built view, without which the window knows nothing of the change. A narrow
 * window turns pages of twenty rows, a wide one scrolls. The last test runs the whole shop app and
 * counts its requests instead.
 */
#include "app/kit/list_page.h"

#include "tests/app/kit/kit_app.h"
#include "tests/support/shop_app.h"

namespace {

// A list on the service of which `loaded` rows are here.
struct Fixture {
    int loaded = 45, total = 45;
    int asked = 0, cleared = 0, retried = 0;
    ListPage page{.title = "Ventes", .empty = {.title = "Aucune vente", .message = "Elles viendront."}};

    // Writes `loaded` and `total` into the page each time, so a test changes those two and not the
    // paging fields, which would be overwritten. The callbacks keep `this`: the fixture has to
    // stay where it is and outlive the window.
    View view(bool isWide = false) {
        page.rows.count = loaded;
        page.rows.row = [](int i) -> View { return Text{QString{"Vente %1"}.arg(i + 1)}; };
        page.rows.source.paging.total = total;
        page.rows.source.paging.loaded = loaded;
        page.rows.source.paging.onMore = [this] { ++asked; };
        page.rows.source.onRetry = [this] { ++retried; };
        return inWindow(page, isWide);
    }
};
constexpr QSize phone{400, 800};

}  // namespace

TEST(ListPage, ShowsTwentyRowsAPageInANarrowWindow) {
    Fixture list;
    // Totals are of the page in sight, not of all 45 records: the third page has 45 - 2 × 20 = 5.
    list.page.summary = PageTotals<int, size_t>{
        {.records = std::make_shared<std::vector<int>>(45)},
        [](const std::vector<int>& rows) { return rows.size(); },
        [](const std::optional<size_t>& count) -> View { return Text{QString{"%1 vente(s)"}.arg(*count)}; }};
    TestApp app{list.view(), {}, phone};
    EXPECT_TRUE(app.shows("Page 1 sur 3"));
    EXPECT_FALSE(app.isEnabled("Précédent"));
    app.tap("Suivant");
    app.tap("Suivant");
    EXPECT_TRUE(app.shows("Vente 45"));
    EXPECT_TRUE(app.hides("Vente 40"));
    EXPECT_TRUE(app.shows("5 vente(s)"));
    EXPECT_FALSE(app.isEnabled("Suivant"));
    EXPECT_EQ(list.asked, 0);
    // Seven rows fill no second page, so the window, which was on the third, has to return to the
    // first and lose its pager.
    list.loaded = list.total = 7;  // another search
    app.show(list.view());
    EXPECT_TRUE(app.shows("Vente 1"));
    EXPECT_TRUE(app.hides("Page …"));
}

TEST(ListPage, AsksOnceForRowsThatAreNotThere) {
    Fixture list;
    // The first page is full with 20 rows and asks for nothing; the second has none of its own
    // yet.
    list.loaded = 20, list.total = 95;
    TestApp app{list.view(), {}, phone};
    EXPECT_EQ(list.asked, 0);
    app.tap("Suivant");
    EXPECT_TRUE(app.shows("Chargement"));
    // Building the same view again while the rows are awaited must not ask a second time.
    app.show(list.view());
    EXPECT_EQ(list.asked, 1);
    list.loaded = 40;
    app.show(list.view());
    EXPECT_TRUE(app.shows("Vente 21"));
    EXPECT_EQ(list.asked, 1);

    app.tap("Suivant");
    // Page 3 needs rows 41 to 60 and has already asked for them. After an error it waits for a
    // tap, which goes to onMore, whereas "Actualiser" goes to onRetry and returns to the first of
    // 95 / 20, rounded up, 5 pages.
    list.page.rows.source.paging.error = "La suite n’a pas pu être chargée.";
    app.show(list.view());
    EXPECT_EQ(list.asked, 2);
    app.tap("Réessayer");
    EXPECT_EQ(list.asked, 3);
    app.tap("Actualiser");
    EXPECT_TRUE(app.shows("Page 1 sur 5"));
    EXPECT_EQ(list.retried, 1);
}

TEST(ListPage, AsksAgainAfterTheListHasBegunAgain) {
    Fixture list;
    list.loaded = 20, list.total = 95;
    TestApp app{list.view(), {}, phone};
    app.tap("Suivant");
    EXPECT_EQ(list.asked, 1);
    list.loaded = 40;
    app.show(list.view());
    // The second page loses the rows it had, so the request made for them earlier no longer counts
    // and another is due.
    list.loaded = 20;  // something was sold meanwhile
    app.show(list.view());
    EXPECT_TRUE(app.waitUntil([&] { return list.asked == 2; }));

    // A load that begins and ends without bringing a row leaves the page as empty as before, so it
    // asks once more.
    list.page.rows.source.paging.isLoading = true;
    app.show(list.view());
    list.page.rows.source.paging.isLoading = false;
    app.show(list.view());
    EXPECT_TRUE(app.waitUntil([&] { return list.asked == 3; }));
}

TEST(ListPage, BeginsWithTheFirstPageOfWhatIsSearchedOrChosen) {
    Fixture list;
    TestApp app{list.view(), {}, phone};
    // Goes to the second page first, as a return to the first could not be seen otherwise.
    const auto narrow = [&](const QString& search, int choice) {
        app.tap("Suivant");
        EXPECT_TRUE(app.shows("Page 2 sur 3"));
        list.page.search.text.value = search;
        list.page.filters = {{.isOn = true, .chosen = anyChoice(choice)}};
        app.show(list.view());
        EXPECT_TRUE(app.shows("Page 1 sur 3"));
    };
    // From one call to the next only one thing differs, first the search and then the choice, so
    // that each is shown to be enough by itself.
    narrow("", 1);
    narrow("Awa", 1);
    narrow("Awa", 2);
}

TEST(ListPage, SaysWhyThereIsNothing) {
    for (const bool isWide : {true, false}) {
        Fixture list;
        list.loaded = list.total = 0;
        TestApp app{list.view(isWide)};
        EXPECT_TRUE(app.shows("Aucune vente"));
        list.page.filters = {{.isOn = true, .clear = [&list] { ++list.cleared; }}};
        // With a pause of an hour the typed text is still waiting when "Tout afficher" is tapped;
        // the field must be emptied all the same.
        list.page.search = {"Numéro…", {{}, [](const QString&) {}}, 1h};
        app.show(list.view(isWide));
        app.type("Numéro…", "V-2");
        app.tap("Tout afficher");
        EXPECT_EQ(list.cleared, 1);
        EXPECT_EQ(app.valueOf("Numéro…"), "") << "though it wasn't searched for yet";
        // An error goes before the message of an empty list, since nothing is known of the rows
        // then.
        list.page.rows.source.state.error = "Pas de réseau.";
        app.show(list.view(isWide));
        EXPECT_TRUE(app.shows("Pas de réseau."));
        app.tap("Réessayer");
        EXPECT_EQ(list.retried, 1);
        // Replaces the whole state, the error included; while loading, neither message may be
        // shown.
        list.page.rows.source.state = {.isLoading = true};
        app.show(list.view(isWide));
        EXPECT_TRUE(app.hides("Pas de réseau."));
        EXPECT_TRUE(app.hides("Aucune vente"));
    }
}

TEST(ListPage, KeepsItsRowsForAMomentWhileOthersAreSearchedFor) {
    ManualClock clock;
    Fixture list;
    TestApp app{list.view(true)};
    EXPECT_TRUE(app.shows("Vente 1"));
    // No rows stands for a search still under way, any other count for its answer.
    const auto load = [&](const QString& search, int loaded) {
        list.page.search.text.value = search;
        list.loaded = loaded;
        list.page.rows.source.state = {.isLoading = loaded == 0};
        app.show(list.view(true));
    };
    load("Awa", 0);
    EXPECT_TRUE(app.shows("Vente 1"));
    // The old rows stay at first, so that a quick answer doesn't make the list flicker, and are
    // gone after 300 ms.
    clock.advance(300ms);
    EXPECT_TRUE(app.hides("Vente 1"));
    load("Awa", 45);
    EXPECT_TRUE(app.shows("Vente 1"));
    // The search is the same as before, so the rows can't be those of a former search and go
    // without delay.
    load("Awa", 0);
    EXPECT_TRUE(app.hides("Vente 1")) << "it is another list, of another depot say";
}

// A search that the service doesn't answer itself would else read a book of thousands of pages.
TEST(ListPage, SearchesWhatIsLoadedAndGoesOnWhenAsked) {
    for (const bool isWide : {true, false}) {
        Fixture list;
        list.loaded = list.total = 0;
        // `list.view` is called only to fill the page in, and its result is dropped. Then `loaded`
        // is set apart from the row count: it tells how many lines were read, of which none may
        // match.
        const auto view = [&](int loaded) {
            list.view(isWide);
            list.page.rows.source.paging.loaded = loaded;
            list.page.rows.source.paging.unsearched = 10'000 - loaded;
            return inWindow(list.page, isWide);
        };
        TestApp app{view(20)};
        EXPECT_TRUE(app.shows("Rien trouvé pour l’instant"));
        EXPECT_TRUE(app.shows("Recherché dans 20 lignes sur 10 000."));
        EXPECT_EQ(list.asked, 0);
        app.tap("Chercher plus loin");
        // Fourteen views follow, from 40 to 300 lines, yet the tap is good for ten requests in
        // all.
        for (int loaded = 40; loaded <= 300; loaded += 20) {
            app.show(view(loaded));
            app.waitUntil([] { return true; });
        }
        EXPECT_EQ(list.asked, 10) << "not all of them at once";

        app.tap("Chercher plus loin");
        // A match ends the search begun by this tap after its first request, the eleventh; another
        // tap is needed for the twelfth.
        list.loaded = list.total = 1;
        app.show(view(320));
        EXPECT_TRUE(app.shows("Vente 1"));
        EXPECT_EQ(list.asked, 11) << "it is found";
        app.tap("Chercher plus loin");
        EXPECT_EQ(list.asked, 12);
    }
}

TEST(ListPage, GrowsWhileAWideWindowIsScrolled) {
    Fixture list;
    list.loaded = 100, list.total = 200;
    TestApp app{list.view(true)};
    EXPECT_EQ(list.asked, 0);
    app.scrollTo("Vente 100");
    // How many requests the scrolling causes depends on the layout, so only the first is insisted
    // on.
    EXPECT_GE(list.asked, 1);
}

TEST(ListPage, IsLoadedAgainForWhoComesBackLater) {
    ManualClock clock;
    ShopApp app;
    app.tap("Clients");
    // The answers for the other page are awaited before the requests are forgotten, so that only
    // those made on coming back are counted. The time passes while the list is out of sight.
    const auto comeBackAfter = [&](Millis time) {
        app.tap("Ventes");
        app.waitForAnswers();
        app.service.forgetRequests();
        clock.advance(time);
        app.tap("Clients");
        app.waitForAnswers();
        return app.service.countRequests("GET /clients");
    };
    EXPECT_EQ(comeBackAfter(1s), 0);
    EXPECT_EQ(comeBackAfter(10s), 1);
    app.tap("Actualiser");
    app.waitForAnswers();
    // One request is still counted from coming back after 10 s, as only `comeBackAfter` forgets
    // them; the other is the refresh.
    EXPECT_EQ(app.service.countRequests("GET /clients"), 2);
}
