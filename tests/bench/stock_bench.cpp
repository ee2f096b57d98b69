/*
 * Measures the stock page with 5,000 references, then an intake form with 30 phones. StockBench
 * fills the first shop before the page is opened, waits until the list has stopped growing, and
 * then times opening, narrowing and typing in that order. EntryBench builds its entry by scanning
 * and types into two of its fields. Both find the field to type into by the focus that a tap
 * leaves behind.
 */
#include <QApplication>
#include <QElapsedTimer>

#include "app/core/navigation.h"
#include "app/kit/stock_kinds.h"
#include "app/shop/services/stock.h"
#include "app/shop/stock/intake_form.h"
#include "tests/app/shop/sheets_app.h"
#include "tests/bench/measure.h"

// The stock of a wholesaler: 5,000 references and 20,000 phones. The first 1,000 references are shown.

namespace {

constexpr int referenceCount = 5'000, phoneModels = 200, phonesEach = 100;

void stock(server::Shop& shop) {
    const server::Id depot = shop.depots.front().id;
    for (int i = 0; i < referenceCount; ++i) {
        const server::Id product = shop.newId();
        // The first 200 references are phones and hold no pieces; their stock is 100 devices each,
        // 20,000 in all.
        const bool isPhone = i < phoneModels;
        shop.products.push_back({.id = product,
                                 .name = QString{"Référence numéro %1"}.arg(i),
                                 .hasImei = isPhone,
                                 .brand = shop.brands[i % shop.brands.size()].id,
                                 .category = shop.categories[i % shop.categories.size()].id,
                                 .cost = 1'000,
                                 .price = 1'500 + i});
        shop.stock.push_back({.id = shop.newId(), .depot = depot, .product = product, .pieces = isPhone ? 0 : 5});
        // The number is a base plus the count of devices so far, so it differs for each phone
        // added here.
        for (int phone = 0; isPhone && phone < phonesEach; ++phone)
            shop.devices.push_back({.id = shop.newId(),
                                    .product = product,
                                    .depot = depot,
                                    .imei = QString::number(356'938'030'000'000 + shop.devices.size()),
                                    .entered = now()});
    }
}

class StockBench : ShopApp {
public:
    void run() {
        stock(service.world().shops.front());
        open("/stock");
        // The list may still grow after its first data, and a figure taken before it is complete
        // would be that of a shorter one.
        waitUntil([this] {
            const auto& stock = providers().read(shownStockProvider);
            return stock.hasData() && !stock->isGrowing() && isAllAnswered();
        });
        report("a stock of 5,000 references opens", opening(), 60);
        // Even rounds choose phones and odd ones lift the choice, so the kind changes from round
        // to round.
        const auto narrow = [this](int round) {
            providers().set(shownStockKindProvider, round % 2 ? std::nullopt : std::optional{Rayon::telephone});
        };
        report("its references are narrowed to a kind", timeToShow(stage(), narrow), 60);
        tap("Rechercher un modèle…");
        QWidget& search = *QApplication::focusWidget();
        report("a keystroke in its search", timeToShow(stage(), [&](int i) { typeInto(search, i); }), 16);
    }

private:
    double opening() {
        std::vector<double> times;
        // Leaving for another page first makes each of the nine rounds a real opening; the wait
        // keeps that page's requests off the clock.
        for (int i = 0; i < 9; ++i) {
            open("/clients");
            waitUntil([] { return isAllAnswered(); });
            QElapsedTimer timer;
            timer.start();
            navigateTo(providers(), "/stock");
            stage().frame();
            stage().repaint();
            times.push_back(double(timer.nsecsElapsed()) / 1e6);
        }
        return median(times);
    }
};

// A box of phones, scanned by turns, so that all of them are in sight.
class EntryBench : SheetsApp {
public:
    void run() {
        start(keep(openStockIntakeForm(page, {.stockId = shop().depots.front().id}), &isRecorded_));
        waitUntil([this] { return bool(shows("Motif")); });
        // The models are taken in turn: 6 rounds of 5 models give 30 phones, 6 of each.
        for (int i = 0; i < 6; ++i)
            for (const char* model : {"Kalyo K15", "Oriva 13", "Velto V50", "Nimba N10", "Kalyo K35"}) {
                scan(newNumber(model, i));
                waitUntil([] { return isAllAnswered(); });
            }
        tap("Appareil 6 sur 6");
        QWidget& number = *QApplication::focusWidget();
        report("a keystroke in an entry of 30 phones", timeToShow(stage(), [&](int i) { typeInto(number, i); }), 8);
        tap("Prix de l’appareil 1");
        QWidget& price = *QApplication::focusWidget();
        report("a price for all phones of a model", timeToShow(stage(), [&](int i) { typeInto(price, i); }), 8);
    }

private:
    std::optional<bool> isRecorded_;
};

}  // namespace

void measureStock() {
    StockBench{}.run();
    EntryBench{}.run();
}
