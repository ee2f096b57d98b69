/*
 * Runs the shop's services against a simulated service whose world the tests can read and change
 * directly. A fixture test signs in, calls service functions with the app's providers, then
 * compares the loaded lists, the last request sent or the records in that world. Many tests first
 * make the service fail, lose an answer or hold one back, to show what a retry, a reload or a late
 * answer does to the result. The reminder tests put their own handler on the notifications channel
 * and take it off again at the end, because it writes to local variables.
 */
#include <gmock/gmock.h>

#include "app/kit/text_format.h"
#include "app/shop/services/cash.h"
#include "app/shop/services/clients.h"
#include "app/shop/services/debt_reminders.h"
#include "app/shop/services/debts.h"
#include "app/shop/services/sales.h"
#include "app/shop/services/suppliers.h"
#include "engine/channels/channel_names.h"
#include "tests/app/core/core_fixture.h"
#include "tests/service/world.h"

using namespace testing;

namespace {

struct ShopServicesTest : CoreTest {
    ShopServicesTest() { signIn(); }

    // Goes through the provider rather than straight to the service, so a call made after loadMore
    // sees the list as it has grown, along with its loadMoreError.
    auto debts(const DebtFilters& filters = {}) { return resultOf(providers.load(debtsListProvider, filters)); }
    Json lastQuery(const char* line) { return service.lastRequest(line).query; }
    qint64 paidOn(qint64 debt) {
        return resultOf(client().getJson(QString{"/dettes/%1"}.arg(debt)))["data"]["montant_paye"];
    }
};

// Lets resultOf wait for a task that was started earlier and kept in a variable. It holds only a
// reference, so that variable must live until the wait is over.
Task<void> whole(const Task<void>& task) { co_await task; }

}  // namespace

TEST_F(ShopServicesTest, DebtsAreAskedForByTheirFilters) {
    // The whole query is compared, so a superfluous parameter fails as much as a missing one. An
    // empty type and the state "tout" add nothing, while "dette" with "ouvertes" gives both
    // type=dette and ouvertes=true.
    const std::pair<DebtFilters, Json> cases[]{
        {{}, {{"page", "1"}}},
        {{"creance", EtatDette::tout}, {{"page", "1"}, {"type", "creance"}}},
        {{"", EtatDette::reglees}, {{"page", "1"}, {"statut", "soldee"}}},
        {{"", EtatDette::enRetard}, {{"page", "1"}, {"echues", "true"}}},
        {{"dette", EtatDette::ouvertes}, {{"page", "1"}, {"type", "dette"}, {"ouvertes", "true"}}},
    };
    for (const auto& [filters, query] : cases) {
        debts(filters);
        EXPECT_EQ(lastQuery("GET /dettes"), query);
    }
}

TEST_F(ShopServicesTest, DebtsNeedNoBalances) {
    service.answerInstead(R"({"data":{"dettes":{"data":[]},"soldes":[]}})");  // an empty object, as PHP writes it
    // The balances arrive as an array where an object is expected. That has to read as default
    // balances instead of failing the whole list.
    EXPECT_EQ(debts().page.balances, SoldesDettes{});
}

TEST_F(ShopServicesTest, ARecordThatANewerOneMovesToTheNextPageIsListedOnce) {
    const auto sales = [this] { return resultOf(providers.load(salesListProvider, SalesFilters{})).all->size(); };
    ASSERT_EQ(sales(), 20);
    server::Shop& shop = service.world().shops.front();
    server::Sale byColleague = shop.sales.back();
    // Only the identifier differs from the copied sale, so nothing but the identifier can tell the
    // two apart.
    byColleague.id = shop.newId();
    shop.sales.push_back(byColleague);
    resultOf(loadMore(providers, salesListProvider, {}));
    // The new sale pushes the last of the 20 listed ones onto the second page, so that page
    // repeats it: 20 + 20 - 1 = 39.
    EXPECT_EQ(sales(), 39);

    const auto moves = [this] { return resultOf(providers.load(moneyHistoryProvider, Nothing{})).all->size(); };
    const size_t inPage = moves();
    shop.payments.push_back({.id = shop.newId(), .isIncoming = true, .amount = 500, .method = "wave", .date = now()});
    resultOf(loadMore(providers, moneyHistoryProvider, {}));
    // The same shift as with the sales, but here a repeated entry has to be recognised by its
    // contents. With n entries to a page, 2n - 1 remain.
    EXPECT_EQ(moves(), 2 * inPage - 1) << "though they have no identifier";
}

TEST_F(ShopServicesTest, AListGrowsPageByPageAndIsLoadedAgainAsFarAsItWasRead) {
    const auto grow = [this] { return loadMore(providers, debtsListProvider, {}); };
    ASSERT_EQ(debts().all->size(), 20);
    service.failWith(422, "GET /dettes", 1);
    // The refused page doesn't make the task fail: resultOf returns, the 20 debts stay, and the
    // message is kept in loadMoreError.
    resultOf(grow());
    EXPECT_EQ(debts().all->size(), 20);
    EXPECT_EQ(debts().loadMoreError, "Cette demande est refusée.");

    // Clears the count, so that the single request expected below covers just the two overlapping
    // calls.
    service.forgetRequests();
    const Task<void> first = grow();
    resultOf(grow());  // while the first is on its way
    resultOf(whole(first));
    // The second call joins the first or does nothing: one request is sent and the list goes from
    // 20 to 40, not to 60. The successful page also clears the earlier error.
    EXPECT_EQ(service.countRequests("GET /dettes"), 1);
    EXPECT_EQ(debts().all->size(), 40);
    EXPECT_EQ(debts().page.total, 80);
    EXPECT_EQ(debts().loadMoreError, "");

    const qint64 owed = debts().page.balances.creances;
    // Holds back the third page while a debt is cancelled. The cancellation reloads the list,
    // which the smaller balance shows before the held answer is let go.
    service.holdBack("GET /dettes", 1);
    const Task<void> overtaken = grow();
    resultOf(cancelDebt(providers, {.id = 1}));
    EXPECT_LT(debts().page.balances.creances, owed);
    service.letGo();
    resultOf(whole(overtaken));
    EXPECT_EQ(debts().all->size(), 40) << "the late page belongs to the list before the write";

    // This time the reload itself is held back. A request for more that arrives meanwhile must not
    // be lost: the 40 debts are loaded again and the next 20 follow, which makes 60.
    service.holdBack("GET /dettes", 1);
    noteShopDataChange(providers);
    const Task<void> asked = grow();  // by somebody who has come to the end while it is loaded again
    service.letGo();
    resultOf(whole(asked));
    EXPECT_EQ(debts().all->size(), 60);

    // Leaving the list forgets how far it was read, so the next load brings one page of 20 and
    // growing starts again from there.
    leaveList(providers, debtsListProvider, {});
    EXPECT_EQ(debts().all->size(), 20);
    resultOf(grow());
    EXPECT_EQ(debts().all->size(), 40);
}

TEST_F(ShopServicesTest, APaymentIsRecordedOnceAndOnTheDebtAsItIsNow) {
    const auto debt = [this] { return readRecord<DetteModel>(resultOf(client().getJson("/dettes/1"))["data"]); };
    const DetteModel shown = debt();
    const SettlementRequest payment{25'000, ModePaiement::wave, now().date(), false};
    // The payment reaches the service but its answer is lost. settleDebt must still succeed, and
    // the paid sum of 25,000 shows that it was recorded once, not twice.
    service.cutAnswer("POST", 1);
    resultOf(settleDebt(providers, shown, payment));
    EXPECT_EQ(debt().montantPaye, 25'000);

    // "shown" dates from before the first payment, so the same request is refused instead of being
    // paid again. The message gives what is left now: 75,000 - 25,000 = 50,000.
    EXPECT_EQ(failureOf(settleDebt(providers, shown, payment)),
              "Un règlement vient d’être enregistré : il reste " + formatMoney(50'000) + ".");
    // With the debt read afresh, an identical payment is a genuine second one and is accepted.
    resultOf(settleDebt(providers, debt(), payment));
    EXPECT_EQ(debt().montantPaye, 50'000);

    // Dated three days back, this payment sorts before the two of today. Finding it again after
    // the lost answer can't rest on the latest date; the sum must go from 50,000 to 60,000.
    const SettlementRequest earlier{10'000, ModePaiement::especes, now().addDays(-3).date(), false};
    service.cutAnswer("POST", 1);
    resultOf(settleDebt(providers, debt(), earlier));
    EXPECT_EQ(debt().montantPaye, 60'000) << "the payment that was noted last isn't the latest by its date";
}

TEST_F(ShopServicesTest, DebtsAndClientsAreRecordedOnceThoughTheAnswerIsLost) {
    const NewDebt debt{.isReceivable = false,
                       .amount = 5'000,
                       .party = " Grossiste ",
                       .date = now().date(),
                       .dueDate = now().addDays(9).date(),
                       .notes = "Chargeurs"};
    const qint64 debtsBefore = debts().page.total;
    // The second round records an identical debt on purpose. Its answer is lost too, and the total
    // must still rise by one each time, so the twin from the first round may not be taken for the
    // new record.
    for (int i = 0; i < 2; ++i) {
        service.cutAnswer("POST", 1);
        EXPECT_EQ(resultOf(createDebt(providers, debt)).tiers, "Grossiste");
        EXPECT_EQ(debts().page.total, debtsBefore + i + 1) << "one like it was there before, and is no answer";
    }

    const ClientEntry entry{.name = "Fatou Kébé", .town = "Thiès"};
    for (int i = 0; i < 2; ++i) {
        service.cutAnswer("POST", 1);
        EXPECT_EQ(resultOf(saveClient(providers, entry)).ville, "Thiès");
        // Two clients may share a name: the search finds one after the first round and two after
        // the second.
        EXPECT_EQ(resultOf(providers.load(clientsListProvider, entry.name)).page.total, i + 1);
    }
}

TEST_F(ShopServicesTest, ClientsAreFoundFromTwoLettersOnAndEmptiedFieldsAreEmptied) {
    // The blanks around a search are dropped before its length is judged, so " a " counts as one
    // letter and means no search.
    EXPECT_EQ(effectiveClientSearch(" a "), "");
    EXPECT_EQ(effectiveClientSearch(" Awa "), "Awa");
    // Joins both messages, so an empty result proves that neither the name nor the phone was
    // refused.
    const auto refusal = [](const ClientEntry& entry) { return refusalsOf(entry).name + refusalsOf(entry).phone; };
    EXPECT_EQ(refusal({.name = "  "}), "Donnez au moins un nom à ce client.");
    EXPECT_EQ(refusal({.name = "Awa", .phone = "77 12 34"}), "Ce numéro de téléphone est trop court.");
    EXPECT_EQ(refusal({.name = "Awa", .phone = "+221 77 123 45 60"}), "");

    const QString kept = service.world().shops.front().clients.front().phone;  // with blanks, as it was typed
    resultOf(saveClient(providers, {.name = "Fatou", .phone = "+221 76 000 00 14"}));
    // A number must be found whether it is typed with blanks, without them or with the +221
    // prefix, and also when the prefix was stored but isn't typed. Exactly one match each time
    // shows that the search doesn't widen to other clients.
    for (const QString& number : {kept, QString{kept}.remove(' '), "+221 " + kept, QString{"76 000 00 14"}})
        EXPECT_EQ(resultOf(providers.load(clientsListProvider, number)).all->size(), 1) << number.toStdString();

    const ClientModel client = resultOf(saveClient(providers, {.name = " Coumba ", .email = " "}));
    // A new client's body holds just the filled fields: the blank e-mail is left out, not sent as
    // null.
    EXPECT_EQ(service.lastRequest("POST /clients").body, Json({{"nom", "Coumba"}}));
    ClientModel shown = client;
    shown.email = "coumba@exemple.sn";
    server::find(service.world().shops.front().clients, client.id)->address = "Yoff";  // noted by a colleague since
    service.cutAnswer("PUT", 1);
    resultOf(changeClient(providers, shown, {.name = "Coumba", .phone = "77 999 88 77"}));
    // The body is worked out from three states: the client as shown, the entry and the record as
    // it is now. The e-mail was shown and then emptied, so it goes out as null. The address is
    // equally empty in both the shown client and the entry, so the colleague's "Yoff" is kept. The
    // phone loses its blanks.
    EXPECT_EQ(service.lastRequest("PUT /clients").body, Json({{"nom", "Coumba"},
                                                              {"telephone", "779998877"},
                                                              {"email", nullptr},
                                                              {"ville", nullptr},
                                                              {"adresse", "Yoff"}}));
    const auto found = *resultOf(providers.load(clientsListProvider, QString{"Coumba"})).all;
    EXPECT_TRUE(std::any_of(found.begin(), found.end(), [&](const ClientModel& each) { return each.id == client.id; }));
}

TEST_F(ShopServicesTest, ASupplierKeepsWhatAColleagueHasChangedMeanwhile) {
    const Supplier shown = resultOf(providers.load(suppliersProvider, QString{})).front();
    // The entry starts out equal to the supplier shown, so the phone is the one field that the
    // user has changed. The name, changed on the service afterwards, must come from there and not
    // from the entry.
    SupplierEntry entry = entryOf(shown);
    entry.phone = "77 000 11 22";
    server::find(service.world().shops.front().suppliers, shown.id)->name = "Touba Gros";
    resultOf(changeSupplier(providers, shown, entry));
    EXPECT_EQ(service.lastRequest("PUT /fournisseurs").body,
              Json({{"nom", "Touba Gros"}, {"telephone", "77 000 11 22"}}));
}

TEST(DebtReminders, NameWhoOwesHowMuchAndWhen) {
    // "aujourd’hui" depends on the current day, so the clock is fixed to the first due date used
    // below.
    const ManualClock clock{DateTime::local(2026, 3, 2, 9, 30)};
    const auto message = [](const char* party, const char* due, const char* sender) {
        const DetteModel debt{.type = "creance", .resteAPayer = 500, .dateEcheance = due, .tiers = party};
        // Amounts may hold the narrow no-break space U+202F; it becomes a plain blank so that the
        // expected texts can be typed normally.
        return buildReminderMessage(debt, sender).replace(QChar{0x202F}, ' ').toStdString();
    };
    EXPECT_EQ(
        message(" Awa ", "2026-03-02", "Jamm Mobile"),
        "Bonjour Awa, c’est Jamm Mobile. Petit rappel : il reste 500 F à régler, prévu pour aujourd’hui. Merci !");
    EXPECT_EQ(message("Awa", "2026-03-09", ""),
              "Bonjour Awa. Petit rappel : il reste 500 F à régler, prévu pour le 9 mars 2026. Merci !");
    // A blank name, a missing due date and a blank sender each drop their part of the sentence,
    // with no stray blank or comma left.
    EXPECT_EQ(message(" ", "", " "), "Bonjour. Petit rappel : il reste 500 F à régler. Merci !");
}

TEST(DebtReminders, RingOnTheMorningOfTheDueDate) {
    const ManualClock clock{DateTime::from(QDateTime{QDate{2026, 3, 2}, QTime{9, 0}, Qt::UTC}).toLocal()};
    std::vector<std::string> told;
    answerChannel(notificationsChannel, [&](const QString& method, const Json& arguments, const Reply& reply) {
        const Json& title = jsonAt(arguments, "title");
        // A cancellation has no title, and trimming removes the blank that would otherwise end its
        // line.
        told.push_back((method + ' ' + jsonText(arguments["id"]) + ' ' + jsonText(title)).trimmed().toStdString());
        reply.success();
    });
    const auto debt = [](qint64 id, const char* type, const char* state, const char* due, const char* party) {
        return DetteModel{.id = id, .type = type, .statut = state, .dateEcheance = due, .tiers = party};
    };
    // On 2 March, debts due that day and the next are scheduled. One due the day before, a settled
    // one and one with an unreadable date are cancelled, which also clears a reminder set earlier.
    // The second title says "aujourd’hui" although it is due on the 3rd, since it is read on the
    // day it rings.
    resultOf(syncDueDateReminders({debt(1, "creance", "impayee", "2026-03-02", " "),
                                   debt(2, "dette", "partielle", "2026-03-03T18:00:00", "Grossiste"),
                                   debt(3, "creance", "impayee", "2026-03-01", "Awa"),
                                   debt(4, "creance", "soldee", "2026-03-09", "Awa"),
                                   debt(5, "creance", "impayee", "bientôt", "Awa")}));
    EXPECT_THAT(told, ElementsAre("schedule 1 Un client doit payer aujourd’hui",
                                  "schedule 2 À régler aujourd’hui à Grossiste", "cancel 3", "cancel 4", "cancel 5"));
    // Without a handler the channel has nobody to answer it, and syncing must get over that
    // quietly.
    answerChannel(notificationsChannel, {});
    EXPECT_NO_THROW(resultOf(syncDueDateReminders({debt(1, "creance", "impayee", "2026-03-09", "Awa")})))
        << "not every platform has notifications";
}

TEST_F(ShopServicesTest, ADebtIsRemindedOfWhileItsSaleStandsAndItsUserIsThere) {
    QStringList told;
    answerChannel(notificationsChannel, [&](const QString& method, const Json& arguments, const Reply& reply) {
        told += method + ' ' + jsonText(jsonAt(arguments, "about"));
        reply.success();
    });
    const QDate later = now().date().addDays(9);
    const auto& products = service.world().shops.front().products;
    // A product without IMEI can be sold by its identifier alone, with no particular device to
    // name.
    const SaleRequestLine cable{.produitId = std::ranges::find(products, false, &server::Product::hasImei)->id,
                                .prixVenteUnitaire = 2'000};
    const VenteModel sold =
        resultOf(recordSale(providers, {.request = {.clientId = 1, .lignes = {cable}, .modePaiement = "especes"}}));
    const QString sale = QString{"/ventes/%1"}.arg(sold.id);
    const auto debt = resultOf(findReceivableOf(providers, sold));
    resultOf(setDebtDueDate(providers, *debt, later));
    // The reminder is filed under the path of the sale, not of the debt. That lets cancelSale
    // withdraw it by the same path.
    EXPECT_EQ(told.takeLast(), "schedule " + sale);
    resultOf(cancelSale(providers, sold));
    EXPECT_EQ(told.takeLast(), "cancelAbout " + sale);

    told.clear();
    service.holdBack("POST /dettes");
    const Task<void> answeredLate = setDebtDueDate(providers, {.id = 1}, later);
    // The request must be on its way before the session ends; otherwise the late answer that this
    // part is about would never come.
    ASSERT_TRUE(QTest::qWaitFor([this] { return service.countRequests("POST /dettes/1/echeance") > 0; }));
    endSession(providers);
    service.letGo();
    resultOf(whole(answeredLate));
    // The due date is answered after the user has gone, so no reminder may be scheduled for them.
    EXPECT_EQ(told, QStringList{});
    answerChannel(notificationsChannel, {});
}
