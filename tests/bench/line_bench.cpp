/*
 * Counts requests, bytes and seconds of a shop's day over a slow line, with a clock moved by hand
 * so that ten minutes pass in moments. Each measure fills the shop, opens a page, lets time pass
 * until it is calm, forgets the requests made so far and then counts what the work itself causes.
 * A separate measure compares the cost of a page of payments at the top with one far down the
 * list.
 */
#include <QTest>

#include "app/account/services/team.h"
#include "app/network/services/orders.h"
#include "app/shop/services/payments.h"
#include "app/shop/services/sales.h"
#include "app/shop/services/stock.h"
#include "app/shop/services/stock_entry_queue.h"
#include "engine/tasks.h"
#include "tests/bench/measure.h"
#include "tests/result_of.h"
#include "tests/service/goods.h"
#include "tests/service/line.h"
#include "tests/service/world.h"
#include "tests/support/shop_app.h"

// The requests of a shop of five years over a poor line, which no faster computer mends.

namespace {

// A base of its own, named before ShopApp, so that the clock is held before the program starts and
// until it has ended.
struct HeldTime {
    ManualClock clock{now()};
};

class LineBench : HeldTime, ShopApp {
public:
    LineBench() {
        // The start is let through at full speed; the poor line begins after it.
        waitForAnswers();
        serviceLine = {.delay = 300ms, .bytesPerSecond = 64'000};
    }

    void lookAtDashboard() {
        pass(30s);
        service.forgetRequests();
        // Thirty rounds of 20 seconds are the ten minutes.
        for (int i = 0; i < 30; ++i) {
            hover(i % 2 ? "Ventes" : "Clients");
            pass(20s);
        }
        report("requests in ten minutes on the dashboard", double(service.requests().size()), 110, "");
    }

    void searchPayments() {
        for (int i = 0; i < 10'000; ++i)
            shop().payments.push_back({.id = shop().newId(), .amount = 1'000 + i, .method = "wave", .date = now()});
        open("/paiements");
        pass(5s);
        service.forgetRequests();
        type("Référence ou origine…", "Awa");
        pass(30s);
        // With a limit of 0, the search must be answered from payments already at hand.
        report("requests for a search in 10,000 payments", service.countRequests("GET /paiements"), 0, "");
    }

    void openStock() {
        stock(2'000);
        open("/stock");
        double seconds = 0;
        // Goes by the held clock in quarters of a second, so the figure is a multiple of 0.25:
        // rows found after eight turns give 2 s.
        for (; !providers().read(shownStockProvider).hasData(); seconds += 0.25) pass(250ms);
        report("a large stock shows its first rows after", seconds, 2, "s");
    }

    void sellOnABusyDay() {
        constexpr int references = 5'000, sales = 12;
        const qint64 first = stock(references);
        open("/comptoir");
        pass(2min);
        service.forgetRequests();
        for (int i = 0; i < sales; ++i) {
            // Products lie two numbers apart, as stock() explains, so sale 3 takes first + 6 and
            // no article is sold twice.
            start(sell(providers(), first + 2 * i));
            pass(25s);
        }
        // Shared out over the 12 sales, so 24 requests in all are within the limit.
        report("requests for the stock after a sale", double(service.countRequests("GET /stocks")) / sales, 2, "");
    }

    // What is done elsewhere in the shop, while the counter is open.
    void workBesideTheCounter() {
        const qint64 article = stock(5'000);
        open("/comptoir");
        const OrderFilters waiting{SensCommande::recues, StatutCommande::enAttente};
        // Asks for the waiting orders now, so that they are there when the first one is picked
        // after the pause.
        providers().read(ordersListProvider, waiting);
        pass(2min);
        const auto& depots = shop().depots;
        const NewMovement entry{.stockId = depots.front().id, .movement = {.produitId = article, .quantite = 1}};
        const qint64 order = (*providers().read(ordersListProvider, waiting)->all).front().id;
        const auto lookAt = [this](qint64 depot) { providers().set(selectedStockIdProvider, depot); };
        // Each step has the most requests it may cause. They run in this order, and the last needs
        // the one before it: there is a way back only after the look at the other depot.
        const struct {
            const char* what;
            int requests;
            std::function<void()> step;
        } steps[]{
            {"an entry", 2, [&] { start(enter(providers(), entry)); }},
            {"a member’s new name", 0, [&] { start(renameMember(providers())); }},
            {"an accepted order", 0, [&] { start(accept(providers(), order)); }},
            {"a look at the other depot", 3, [&] { lookAt(depots.back().id); }},
            {"the way back from it", 1, [&] { lookAt(depots.front().id); }},
        };
        for (const auto& [what, requests, step] : steps) {
            service.forgetRequests();
            step();
            int asked = 0;
            double seconds = 0;
            for (double passed = 0.25; passed <= 59; passed += 0.25) {
                pass(250ms);
                const int now = service.countRequests("GET /stocks/");
                // Keeps the new count and notes the time if it differs from the last. Counts of 0,
                // 1, 1, 2 in the first four quarters leave 2 requests and 1.0 s.
                if (std::exchange(asked, now) != now) seconds = passed;
            }
            pass(1s);  // with the look that is taken every minute
            report(("requests for the stock after " + std::string{what}).c_str(), asked, requests, "");
            report("  the last of them is made after", seconds, 2, "s");
        }
    }

    void keepStockOpen() {
        stock(2'000);
        open("/stock");
        pass(1min);
        // Forgets the bytes of the opening; what counts is the upkeep of a page already shown.
        serviceLine.carried = 0;
        for (int i = 0; i < 30; ++i) {
            hover(i % 2 ? "Ventes" : "Clients");
            // Ten of the thirty rounds take a piece away directly at the service, as a sale on
            // another device would, so the page has real changes to fetch.
            if (i % 3 == 0)
                server::changePieces(shop(), shop().depots.front().id, lastProduct(), -1,
                                     server::becauseOf("sortie", "Vente"));
            pass(20s);
        }
        report("an open stock page carries in ten minutes", double(serviceLine.carried) / 1e6, 1, "MB");
    }

private:
    qint64 lastProduct() { return shop().products.back().id; }

    server::Shop& shop() { return service.world().shops.front(); }

    // Gives the number of the first product added. Each reference uses two numbers, one for the
    // product and one for its stock row: if newId() gives 100 here, products get 101, 103, 105.
    // This holds as long as the numbers go up by one.
    qint64 stock(int references) {
        const server::Id depot = shop().depots.front().id, first = shop().newId() + 1;
        for (int i = 0; i < references; ++i) {
            const server::Id product = shop().newId();
            shop().products.push_back(
                {.id = product, .name = QString{"Article numéro %1"}.arg(i), .cost = 1'000, .price = 2'000});
            shop().stock.push_back({.id = shop().newId(), .depot = depot, .product = product, .pieces = 100});
        }
        return first;
    }

    // These tasks are static and take their arguments by value, so each keeps its own copies while
    // it waits for the service.
    static Task<void> sell(Providers providers, qint64 product) {
        const SaleRequestLine line{.produitId = product, .quantite = 1, .prixVenteUnitaire = 2'000};
        co_await recordSale(providers,
                            {.request = {.lignes = {line}, .montantPaye = 2'000, .modePaiement = "especes"}});
    }

    static Task<void> enter(Providers providers, NewMovement entry) { co_await enterOrKeep(providers, entry, "Étui"); }
    static Task<void> renameMember(Providers providers) {
        const auto team = co_await loadTeamNow(providers);
        // Needs at least one member in the team. Phone, role and access are handed back unchanged,
        // so the name is all that differs.
        const TeamMember member = team->members.back();
        co_await updateTeamMember(
            providers, team->shop, member,
            {.name = "Fatou Sarr", .phone = member.telephone, .role = member.role, .access = member.acces});
    }
    static Task<void> accept(Providers providers, qint64 order) {
        co_await takeStep(providers, order, SuiteCommande::accepter, {});
    }

    // In steps, each of which begins once nothing more comes of the last.
    void pass(Millis time) {
        constexpr Millis step = 250ms;
        // One sum for bytes and requests: it changes when either grows, which is enough to tell
        // that something is still going on.
        const auto sofar = [this] { return serviceLine.carried + qint64(service.requests().size()); };
        // Thirty seconds are 120 steps. Advancing in one leap would let timers that follow from
        // one another miss their moments; a time that is no multiple of the step is rounded up.
        for (; time > 0s; time -= step) {
            clock.advance(step);
            // Three quiet looks in a row end the step. Traffic, or work on another thread, sets
            // the count back, and after the increment two more quiet looks are needed.
            for (int calm = 0; calm < 3; ++calm) {
                const qint64 before = sofar();
                QTest::qWait(1);
                if (before != sofar() || isWorkOffLoop()) calm = 0;
            }
        }
    }
};

void scrollThroughPayments(const char* name, const QString& search) {
    ShopApp app;
    server::Shop& shop = app.service.world().shops.front();
    for (int i = 0; i < 10'000; ++i)
        shop.payments.push_back({.id = shop.newId(), .amount = 1'000, .method = "wave", .date = now()});
    // Set before the page opens, so that the first page timed is already a searched one.
    app.providers().set(journalSearchProvider, search);
    app.open("/paiements");
    app.waitForAnswers();
    const auto readOn = [&app](int) { resultOf(loadMore(app.providers(), paymentsListProvider, QString{})); };
    const double first = timeToShow(app.stage(), readOn);
    for (int page = 0; page < 400; ++page) readOn(page);
    // Compares like with like: the same call at the top and after 400 more pages. A cost that does
    // not depend on the length gives about 1, and one that grows with the rows above goes over
    // 2.5.
    report(name, timeToShow(app.stage(), readOn) / first, 2.5, "x");
}

}  // namespace

// Each LineBench lasts for one statement, so the next measure starts with a new clock and a new
// shop, without the goods or payments added by the last.
void measureLine() {
    scrollThroughPayments("a page below 8,000 payments takes longer by", "");
    scrollThroughPayments("a page searched below 8,000 payments takes longer by", "Awa");
    LineBench{}.lookAtDashboard();
    LineBench{}.searchPayments();
    LineBench{}.openStock();
    LineBench{}.keepStockOpen();
    LineBench{}.workBesideTheCounter();
    LineBench{}.sellOnABusyDay();
}
