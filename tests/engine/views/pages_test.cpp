/*
 * Covers and uncovers pages in a PageStack and checks that text, scroll offset and focus are still
 * there when a page returns. A test shows a whole new list of pages each time; the key tells which
 * page is which, and the last in the list is on top. A page that stays in the list keeps its state
 * while covered, one that is left out loses it. Pages without a transition change at once, the
 * others need the clock moved on.
 */
#include "engine/views/pages.h"

#include "engine/views/field.h"
#include "engine/views/layout.h"
#include "engine/views/overlay.h"
#include "engine/views/scroll.h"
#include "engine/views/tap.h"
#include "tests/support/test_app.h"

namespace {

// Counts the builds of Clients; the test sets it back to 0 before the part it watches.
int built = 0;

// A page with something to type in and to scroll.
struct Clients {
    // Copies share one state, so the test can scroll and read the offset from outside.
    ScrollControl scroll;
    View build(Context&) const {
        ++built;
        return Column{
            .children = {Field{.hint = "Nom"}, Expanded{Scroll{.control = scroll, .child = Box{.height = 5000}}}}};
    }
};

Page page(quint64 key, View content, Transition transition = Transition::page) {
    return {key, std::move(content), transition};
}

}  // namespace

TEST(PageStack, APageComesBackAsItWasLeft) {
    ManualClock clock;
    const ScrollControl scroll;
    TestApp app{nullptr};
    const auto show = [&](std::vector<Page> pages) { app.show(PageStack{std::move(pages)}); };
    const Page clients = page(1, Clients{scroll});
    show({clients});
    app.type("Nom", "Awa");
    scroll.jumpTo(700);

    built = 0;
    show({clients, page(2, Text{"Détail"})});
    EXPECT_TRUE(app.shows("Nom"));  // still seen below the one that comes
    clock.advance(1s);
    EXPECT_EQ(app.texts(), QStringList{"Détail"});
    // A newly made page with the same key, so there would be reason to build it. Covered, it must
    // not be, and built stays 0.
    show({page(1, Clients{scroll}), page(2, Text{"Détail"})});
    EXPECT_EQ(built, 0);  // it sleeps

    show({clients});
    // The page that leaves is seen until its transition is over.
    EXPECT_TRUE(app.shows("Détail"));
    clock.advance(1s);
    EXPECT_TRUE(app.hides("Détail"));
    EXPECT_EQ(scroll.offset(), 700);
    app.type(" Diop");  // the focus is where it was
    EXPECT_EQ(app.valueOf("Nom"), "Awa Diop");
}

TEST(PageStack, TheFocusGoesOnInAPageThatAMenuOpened) {
    TestApp app{nullptr};
    const auto show = [&](std::vector<Page> pages) {
        app.show(Row{.children = {Column{.children = {Field{.hint = "Menu"}, Field{.hint = "Reste du menu"}}},
                                  Expanded{PageStack{std::move(pages)}}}});
    };
    const Page home = page(1, Text{"Accueil"}, Transition::none);
    show({home});
    app.type("Menu", "clients");
    // Pushes the field down by 200. On the next page that height is nearer to "Prix" than to
    // "Article", so a focus that went by place would enter the wrong field.
    const Box room{.height = 200};
    show({home, page(2, Column{.children = {room, Field{.hint = "Nom"}}}, Transition::none)});
    app.press("Tab");
    app.type("Awa");
    EXPECT_EQ(app.valueOf("Nom"), "Awa");

    const Column other{.children = {Field{.hint = "Article"}, room, Field{.hint = "Prix"}}};
    show({home, page(3, other, Transition::none)});
    app.press("Tab");
    app.type("Oriva");
    EXPECT_EQ(app.valueOf("Article"), "Oriva") << "at its beginning, not where the field of the other page was";

    app.type("Reste du menu", "accueil");
    // Leaves the other page out of the list, so that it starts afresh below, with an empty field.
    show({home});
    const Page articles = page(3, other, Transition::none);
    show({home, articles});
    app.press("Tab");
    app.type("Kalyo");
    app.type("Menu", "clients");
    // The page goes below and comes back on top while the focus is in the menu. Its field must
    // take the focus again without a Tab.
    show({articles, home});
    show({home, articles});
    app.type(" K15");
    EXPECT_EQ(app.valueOf("Article"), "Kalyo K15") << "where it was before it went to the menu";
}

TEST(PageStack, AListLeadsOnWhereItWasLeftThoughItsRowsAreOthersNow) {
    TestApp app{nullptr};
    const auto sales = [](const QStringList& numbers) {
        Column rows;
        for (const QString& number : numbers)
            rows.children.push_back(keyed(number, Tap{.onTap = [] {}, .child = Text{number}}));
        return page(1, rows, Transition::none);
    };
    const Page before = sales({"V-1", "V-2", "V-3"}), after = sales({"V-4", "V-5", "V-6"});
    app.show(PageStack{{before}});
    app.tabTo("V-2");
    app.show(PageStack{{before, page(2, Text{"Détail"}, Transition::none)}});
    // The page comes back with the same key, but its rows all have new ones, so the focused row is
    // gone. What counts is its place, the second.
    app.show(PageStack{{after}});
    app.press("Tab");
    EXPECT_TRUE(app.focusIsOn("V-5"));
}

TEST(PageStack, StacksWithinAStackLiveOn) {
    ManualClock clock;
    TestApp app{nullptr};
    const auto branch = [](quint64 key, std::vector<Page> pages) {
        return page(key, PageStack{std::move(pages)}, Transition::none);
    };
    // Keys need to differ only within their own stack: both branches have a page 1, and so does
    // the outer stack.
    const Page home = branch(1, {page(1, Text{"Accueil"}), page(2, Field{.hint = "Recherche"})});
    const Page shops = branch(2, {page(1, Text{"Boutiques"})});
    app.show(PageStack{{shops, home}});
    app.type("Recherche", "kalyo");
    app.show(PageStack{{home, shops}});
    EXPECT_EQ(app.texts(), QStringList{"Boutiques"});
    // The inner stack was covered as a whole, and must return with its own top page and the text
    // typed there.
    app.show(PageStack{{shops, home}});
    EXPECT_EQ(app.valueOf("Recherche"), "kalyo");
    EXPECT_TRUE(app.hides("Accueil"));
}
