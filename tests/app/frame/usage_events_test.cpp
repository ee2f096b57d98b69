/*
 * Opens screens in the shop app under a hand-moved clock and reads what the usage request carries.
 * The events gather until a minute has passed or many are waiting, and those of a failed request
 * go out again with the next.
 */
#include <gmock/gmock.h>

#include "app/core/session.h"
#include "tests/support/shop_app.h"

using namespace testing;

TEST(UsageEvents, AreSentEveryMinuteUntilTheyArrive) {
    ManualClock clock{DateTime::utc(2026, 3, 2, 9, 30)};
    ShopApp app;
    const auto sent = [&](int times) {
        app.sent("POST /usage", times);
        EXPECT_TRUE(app.waitForAnswers());
        QStringList screens;
        for (const Json& event : app.service.lastRequest("POST /usage").body["evenements"])
            screens << jsonText(event["ecran"]);
        return screens;
    };
    for (const char* screen : {"/stock", "/stock?onglet=prets", "/ventes", "/stock"}) app.open(screen);
    // The first request fails once. Its four events must come back in the second, ahead of the new
    // one, or they would be lost.
    app.service.failWith(500, "POST /usage", 1);
    clock.advance(1min);
    // The start screen counts though the test didn't open it. The query is dropped, so
    // "/stock?onglet=prets" right after "/stock" adds nothing, while a return to "/stock" from
    // "/ventes" does.
    const QStringList first{"/tableau-de-bord", "/stock", "/ventes", "/stock"};
    EXPECT_EQ(sent(1), first);
    // The time is that of the visit, 9:30, and not that of the sending a minute later.
    EXPECT_EQ(app.service.lastRequest("POST /usage").body["evenements"][0]["a"], "2026-03-02T09:30:00.000Z");
    app.open("/factures/7");
    clock.advance(1min);
    // The number of the invoice is replaced by ":id", so no record can be told from the event.
    EXPECT_EQ(sent(2), first + QStringList{"/factures/:id"});
    clock.advance(1min);
    // Ten rounds of two screens make 20 events, and the clock isn't moved after them: their number
    // alone must set off the sending.
    for (int i = 0; i < 10; ++i)
        for (const char* screen : {"/ventes", "/stock"}) app.open(screen);
    EXPECT_EQ(sent(3).size(), 20) << "many don't wait";
}
