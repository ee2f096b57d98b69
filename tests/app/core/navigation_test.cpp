/*
 * Drives the page stack of a running program by taps on the menu and by direct calls, then
 * compares the open locations and the values that pages closed with. Pages lie in places, one for
 * each menu entry visited, and the last place is the one in view. Whoever pushes a page holds a
 * task that ends when the page closes, with a value or without one. The helpers below turn both
 * into plain strings that a test can compare.
 */
#include "app/core/navigation.h"

#include "app/core/session.h"
#include "app/kit/adaptive_sheet.h"
#include "engine/views/box.h"
#include "engine/views/tap.h"
#include "tests/support/shop_app.h"

using namespace testing;

namespace {

// A page that can be opened from anywhere, and closes with a number.
struct NumberPage {
    int number;
    View build(Context& context) const {
        return Tap{.onTap = [context, number = number] { popPage(context, number); },
                   .spokenLabel = "Donner " + QString::number(number),
                   .child = Box{.width = 100, .height = 40}};
    }
};

// Flattens the places in their stored order, so the last location is the one the user sees.
QStringList openLocations(const ShopApp& app) {
    QStringList locations;
    for (const auto& place : app.providers().read(openPagesProvider).places)
        for (const OpenPage& page : place) locations << page.location;
    return locations;
}

// The value that a page closed with: "7", "nothing", or "open" while it hasn't.
std::shared_ptr<QString> answerOf(Task<std::optional<int>> page) {
    const auto answer = std::make_shared<QString>("open");
    // The task and the string are parameters, not captures: a coroutine keeps its parameters in
    // its own frame, whereas the lambda with its captures is gone at the end of this statement.
    start([](Task<std::optional<int>> page, std::shared_ptr<QString> answer) -> Task<void> {
        const auto value = co_await page;
        *answer = value ? QString::number(*value) : "nothing";
    }(std::move(page), answer));
    return answer;
}

}  // namespace

TEST(Navigation, TheMenuLeavesNoPileOfPages) {
    ShopApp app;
    // Five taps leave three new places: the second tap on Ventes moves its place to the end, the
    // third changes nothing.
    for (const char* entry : {"Ventes", "Clients", "Ventes", "Ventes", "Factures"}) app.tap(entry);
    EXPECT_EQ(openLocations(app), (QStringList{"/tableau-de-bord", "/clients", "/ventes", "/factures"}));
    app.tap("Tableau de bord");
    EXPECT_EQ(openLocations(app), (QStringList{"/clients", "/ventes", "/factures", "/tableau-de-bord"}));
}

TEST(Navigation, APageAnswersWhoeverOpenedIt) {
    ShopApp app;
    const Context from = app.stage().root().children().front()->context();
    const auto first = answerOf(pushPage<int>(from, NumberPage{7}));
    const auto second = answerOf(pushPage<int>(from, NumberPage{8}));
    // Only the upper page closes, and its value goes to its own opener; the page below goes on
    // waiting.
    app.tap("Donner 8");
    EXPECT_EQ(*second, "8");
    EXPECT_EQ(*first, "open");

    const auto above = answerOf(pushLocation<int>(from, "/factures/3"));
    EXPECT_EQ(app.location(), "/factures/3");
    // Going to a menu location closes the pages pushed before, and their openers get an answer
    // without a value instead of waiting for ever.
    navigateTo(from, "/clients");
    EXPECT_EQ(*first, "nothing");
    EXPECT_EQ(*above, "nothing");
    EXPECT_EQ(*answerOf(pushLocation<int>(from, "/fil")), "nothing") << "the way there is closed";
    EXPECT_EQ(app.location(), "/tableau-de-bord");
}

TEST(Navigation, TheMenuLeadsBackToAPageAsLongAsThatHoldsSomething) {
    ShopApp app;
    app.tap("Clients");
    const Context from = app.stage().root().children().front()->context();
    const auto basket = [](bool isFull) {
        return UnsavedInputGuard{.child = Text{isFull ? "Panier plein" : "Panier vide"}, .holds = isFull};
    };
    // A page that holds input survives the way to Ventes and back, and its opener still waits. One
    // that holds nothing is closed on the way.
    for (const bool isFull : {true, false}) {
        const auto answer = answerOf(pushPage<int>(from, basket(isFull)));
        EXPECT_TRUE(app.shows(isFull ? "Panier plein" : "Panier vide"));
        app.tap("Ventes");
        app.tap("Clients");
        EXPECT_EQ(*answer, isFull ? "open" : "nothing");
        if (!isFull) continue;
        EXPECT_TRUE(app.shows("Panier plein"));
        // A tap on the entry already in view would drop the full basket, so the user is asked
        // first, and the page closes only after the answer.
        app.tap("Clients");
        app.tap("Abandonner");
        EXPECT_EQ(*answer, "nothing");
    }
}

TEST(Navigation, WhatDoesNotExistOffersTheWayBack) {
    ShopApp app;
    app.open("/clients");
    goOrPush(app.providers(), "/factures/9999");
    EXPECT_TRUE(app.shows("Cet élément n’existe pas ou plus."));
    // Trying again can't help where the element doesn't exist, so only the way back is offered.
    EXPECT_TRUE(app.hides("Réessayer"));
    app.tap("Revenir");
    EXPECT_EQ(app.location(), "/clients");
    app.open("/ailleurs");
    app.tap("Retour à l’accueil");
    EXPECT_EQ(app.location(), "/tableau-de-bord");
}

TEST(Navigation, SigningOutClosesEverything) {
    ShopApp app;
    app.tap("Ventes");
    endSession(app.providers());
    EXPECT_TRUE(app.hides("Ventes"));
    EXPECT_EQ(openLocations(app), QStringList{"/connexion"});
}
