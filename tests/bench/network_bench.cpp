#include <QAbstractButton>
#include <QApplication>
#include <QWheelEvent>

#include "tests/bench/measure.h"
#include "tests/service/world.h"
#include "tests/support/shop_app.h"

// A listing, and a shop that offers 500 of them.

namespace {

void publishMany(server::World& world) {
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
    QWidget& there = *window.childAt(middle);
    const QPoint at = there.mapFrom(&window, middle);
    QWheelEvent turn{at, window.mapToGlobal(middle), {0, -180}, {}, {}, {}, Qt::NoScrollPhase, false};
    QApplication::sendEvent(&there, &turn);
}

}  // namespace

void measureNetwork() {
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
    const auto press = [](int) { qobject_cast<QAbstractButton*>(QApplication::focusWidget())->click(); };
    report("a listing opens", timeToShow(app.stage(), press, openTalk), 50);

    app.tap("Boutique");
    app.waitForAnswers();
    report("a shop's 500 listings are scrolled", timeToShow(app.stage(), [&](int) { scrollOn(app.stage()); }), 16);
}
