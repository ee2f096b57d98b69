/*
 * Times the dashboard while it opens and while the window changes its width. Each page is left to
 * receive its answers first, so that the figures tell of building and layout and not of waiting.
 */
#include "app/core/navigation.h"
#include "tests/bench/measure.h"
#include "tests/support/shop_app.h"

// The first page of the day, with the answers at hand.

void measureDashboard() {
    ShopApp app;
    const auto open = [&](const char* location) {
        app.open(location);
        app.waitForAnswers();
    };
    open("/tableau-de-bord");
    const auto leave = [&] { open("/clients"); };
    const auto comeBack = [&](int) { navigateTo(app.providers(), "/tableau-de-bord"); };
    report("the dashboard opens", timeToShow(app.stage(), comeBack, leave), 30);

    const auto widen = [&](int round) { app.stage().resize(1100 + 10 * round, 800); };
    report("the dashboard takes another width", timeToShow(app.stage(), widen), 16);
    // Rounds alternate between 880 and 920, so that each one crosses the width where the layout
    // changes.
    const auto fold = [&](int round) { app.stage().resize(round % 2 ? 920 : 880, 800); };
    report("the dashboard changes to its other layout", timeToShow(app.stage(), fold), 16);
}
