/*
 * Measures a market of 5,000 listings and a shop with 500 added ones against limits in
 * milliseconds. A page is opened and its answers awaited before the clock starts, so the first
 * load stays out of the figures. Keystrokes and presses go to the widget that has the focus, so
 * the tap, tab or typing just before decides what is measured.
 */
#include <QAbstractButton>
#include <QApplication>
#include <QWheelEvent>

#include "app/network/services/feed.h"
#include "tests/bench/measure.h"
#include "tests/result_of.h"
#include "tests/service/world.h"
#include "tests/support/shop_app.h"

// A listing, a shop that offers 500 of them, and a market of 5,000.

namespace {

void publishMany(server::World& world) {
    // A copy, because push_back below may move the listings and leave a reference dangling.
    const server::Listing phone = *server::find(world.listings, 4002);
    for (int i = 0; i < 500; ++i) {
        server::Listing another = phone;
        another.id = 100'000 + i;
        another.title = QString{"Oriva 12, lot %1"}.arg(i);
        world.listings.push_back(another);
    }
}

void scrollOn(QWidget& window) {
    const QPoint middle = window.rect().center();
    // The event goes to the child under the middle, so the point must be given in that child's own
    // coordinates.
    QWidget& there = *window.childAt(middle);
    const QPoint at = there.mapFrom(&window, middle);
    QWheelEvent turn{at, window.mapToGlobal(middle), {0, -180}, {}, {}, {}, Qt::NoScrollPhase, false};
    QApplication::sendEvent(&there, &turn);
}

struct MarketApp : ShopApp {
    MarketApp(const QString& location, QSize size) : ShopApp{logins::owner, size} {
        server::fillMarket(service.world(), 5'000);
        openClosed(location);
        waitForAnswers();
    }
    double scrolling() {
        return timeToShow(stage(), [this](int) { scrollOn(stage()); });
    }
};

void measureMarket() {
    report("the market's feed is scrolled", MarketApp{"/fil", {1280, 800}}.scrolling(), 16);

    MarketApp narrow{"/fil", {420, 800}};
    const PageSource<PublicationModel> source = [client = ApiClient{narrow.providers()}](qint64 page) {
        return client.get<ListingsPage>("/marketplace/fil", {{"page", page}, {"par_page", 100}});
    };
    // 50 pages of 100 make the 5,000, put in place of the feed's own data so that the whole list
    // is there to scroll.
    narrow.providers().setData(feedProvider, FeedChoice{}, PagedListState{resultOf(allPages(source, 50))});
    narrow.scrollTo("Filtrer le fil");
    report("5,000 listings are scrolled", narrow.scrolling(), 16);

    MarketApp search{"/recherche", {1280, 800}};
    search.type("Chercher un modèle…", "Oriva");
    search.waitForAnswers();
    QWidget& field = *QApplication::focusWidget();
    report("a keystroke in the market's search", timeToShow(search.stage(), [&](int i) { typeInto(field, i); }), 8);
}

}  // namespace

void measureNetwork() {
    measureMarket();
    ShopApp app;
    publishMany(app.service.world());
    const auto openTalk = [&] {
        app.open("/messagerie");
        app.tap("…Ousmane Diémé…");
        app.tabTo("Voir l’annonce");
        app.waitForAnswers();
    };
    openTalk();
    app.press("Return");
    app.waitForAnswers();  // they are at hand from here on
    // openTalk has left the focus on the listing's button, so it must run again before each press.
    const auto press = [](int) { qobject_cast<QAbstractButton*>(QApplication::focusWidget())->click(); };
    report("a listing opens", timeToShow(app.stage(), press, openTalk), 50);

    app.tap("Boutique");
    app.waitForAnswers();
    report("a shop's 500 listings are scrolled", timeToShow(app.stage(), [&](int) { scrollOn(app.stage()); }), 16);
}
