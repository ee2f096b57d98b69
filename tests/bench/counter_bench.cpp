/*
 * Fills the shop of the played service with goods and times the counter on them: its opening, a
 * keystroke in the search, the scans, then a keystroke in the basket. The order matters, because
 * the scans put the 60 phones into the basket that the last figures are taken from. The goods go
 * in before the counter is opened, and timing waits until they have arrived.
 */
#include <QApplication>
#include <QElapsedTimer>

#include "app/core/navigation.h"
#include "app/shop/services/stock.h"
#include "tests/bench/measure.h"
#include "tests/service/world.h"
#include "tests/support/shop_app.h"

// The counter of a large shop: 2,000 references, and a basket of 60 phones.

namespace {

constexpr int referenceCount = 2'000, lineCount = 60;

// A number whose last digit is right.
QString imei(int index) {
    // Fourteen digits and a check digit by the Luhn rule: each second digit is doubled, and 9 is
    // taken off when that gives more than 9. For index 0, 35693803000000 sums to 35, so the last
    // digit is 5.
    const QString digits = QString{"35693803%1"}.arg(index, 6, 10, QChar{'0'});
    int sum = 0;
    for (int i = 0; i < digits.size(); ++i) {
        const int digit = digits[i].digitValue() * (i % 2 ? 2 : 1);
        sum += digit > 9 ? digit - 9 : digit;
    }
    // The outer remainder turns a 10 into 0 when the sum is already a multiple of ten.
    return digits + QString::number((10 - sum % 10) % 10);
}

// The first 60 products are phones, entered as single devices with a number each and no loose
// pieces; the others have 5 pieces. Phone i carries imei(i), which the scans count on.
void stock(server::Shop& shop) {
    const server::Id depot = shop.depots.front().id;
    for (int i = 0; i < referenceCount; ++i) {
        const server::Id product = shop.newId();
        const bool isPhone = i < lineCount;
        shop.products.push_back({.id = product,
                                 .name = QString{"Article numéro %1"}.arg(i),
                                 .hasImei = isPhone,
                                 .brand = shop.brands.front().id,
                                 .category = shop.categories.front().id,
                                 .cost = 1'000,
                                 .price = 1'500 + i});
        shop.stock.push_back({.id = shop.newId(), .depot = depot, .product = product, .pieces = isPhone ? 0 : 5});
        if (isPhone)
            shop.devices.push_back({.id = shop.newId(),
                                    .product = product,
                                    .depot = depot,
                                    .imei = imei(i),
                                    .cost = 1'000,
                                    .price = 1'500 + i,
                                    .entered = now()});
    }
}

class CounterBench : ShopApp {
public:
    void run() {
        stock(service.world().shops.front());
        open("/comptoir");
        const auto hasAll = [this] {
            // At least as many, not exactly, since the shop may hold articles of its own besides
            // these.
            const auto& stock = providers().read(stockToSellProvider);
            return stock.hasData() && stock->articles.size() >= referenceCount;
        };
        waitUntil(hasAll);
        measureOpening();
        QWidget& search = focusedBy("Rechercher un produit …");
        report("a keystroke in its search", timeToShow(stage(), [&](int i) { typeInto(search, i); }), 16);
        measureScans();
        QWidget& price = focusedBy("Déplier …");
        report("a keystroke in a basket of 60 lines", timeToShow(stage(), [&](int i) { typeInto(price, i); }), 8);
        const int before = stage().builds();
        typeInto(price, 0);
        stage().frame();
        report("parts marked to be built for it", stage().builds() - before, 60, "");
    }

private:
    void measureOpening() {
        std::vector<double> times;
        for (int i = 0; i < 9; ++i) {
            open("/clients");
            // Answers still on their way from the page before would otherwise fall into the
            // measured time.
            waitUntil(&ShopApp::isAllAnswered);
            QElapsedTimer timer;
            timer.start();
            navigateTo(providers(), "/comptoir");
            // Building and painting both belong to what the user waits for, so the timer runs on
            // until the repaint is done.
            stage().frame();
            stage().repaint();
            times.push_back(double(timer.nsecsElapsed()) / 1e6);
        }
        report("a counter with 2,000 references opens", median(times), 60);
    }

    // With the service's answer, which takes the smaller part here.
    void measureScans() {
        std::vector<double> times;
        for (int i = 0; i < lineCount; ++i) {
            QElapsedTimer timer;
            timer.start();
            scan(imei(i));
            // The message names the article, so the one left from the last scan cannot end this
            // wait too early.
            waitUntil([&] { return shows(QString{"Article numéro %1 ajouté à la vente."}.arg(i)); });
            times.push_back(double(timer.nsecsElapsed()) / 1e6);
        }
        report("a scanned phone is in the basket", median(times), 50);
    }

    // The tap must leave some widget with the focus, as the result is taken from there.
    QWidget& focusedBy(const QString& field) {
        tap(field);
        return *QApplication::focusWidget();
    }
};

}  // namespace

void measureCounter() { CounterBench{}.run(); }
