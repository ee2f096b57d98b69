/*
 * Plays the budget page by taps, typing and keys, and checks what is shown against what the test
 * service then holds. BudgetApp opens the page, while CashServiceTest calls the same kinds of
 * write directly, without a window. The expected amounts are worked out from the sample data, so
 * they change with it. Where the connection is to fail, the fault is set before the gesture that
 * meets it, and behave() ends it before the test goes on.
 */
#include "app/kit/text_format.h"
#include "app/shop/dashboard/budget_tiles.h"
#include "app/shop/services/cash.h"
#include "tests/app/core/core_fixture.h"
#include "tests/app/kit/kit_app.h"
#include "tests/service/sample.h"
#include "tests/service/world.h"
#include "tests/support/shop_app.h"

// Where the shop's money is, and how it moves.

namespace {

// The page calls them "Coffre Wave" and "Loyer". In the list of boxes they stand at positions 2
// and 3.
constexpr qint64 safe = 3, rent = 4;  // boxes of the owner's own, with 215 000 F and 150 000 F

struct BudgetApp : ShopApp {
    BudgetApp() { open("/budget"); }
    server::Shop& shop() { return service.world().shops.front(); }
    // Gives the total as the page would write it. A test asks for it before the money moves and
    // passes the change it expects; asked afterwards, the change would be counted twice.
    QString total(qint64 change = 0) {
        return formatMoney(resultOf(providers().load(cashBoxesProvider)).coffre.value_or(0) + change);
    }
};

}  // namespace

TEST(Budget, MoneyIsPutAsideInABoxOfOnesOwn) {
    BudgetApp app;
    const QString total = app.total();
    app.tap("Nouvelle caisse");
    app.tap("Créer");
    EXPECT_TRUE(app.shows("Donnez-lui un nom."));
    // The spaces around the name are dropped, as the message below shows.
    app.type("Nom", " Épargne ");
    app.tap("Créer");
    EXPECT_TRUE(app.shows("Caisse « Épargne » créée."));

    app.tap("Transférer");
    // The first match chooses where the money comes from and the second where it goes, here the
    // same box twice, which is refused.
    app.tapNth(1, "Coffre Wave");
    app.tapNth(2, "Coffre Wave");
    app.type("Montant (FCFA)", "50000");
    app.tap("Transférer");
    EXPECT_TRUE(app.shows("Choisissez deux caisses différentes."));
    app.tapNth(2, "Épargne");
    app.tap("Transférer");
    EXPECT_TRUE(app.shows("Transfert fait."));
    // 215 000 less the 50 000 that went to the new box.
    EXPECT_TRUE(app.shows("165 000 F"));
    EXPECT_TRUE(app.shows("50 000 F"));
    EXPECT_TRUE(app.shows(total)) << "it is the same money";

    app.tap("Épargne");
    app.tap("Réglages");
    app.tap("Fermer la caisse");
    app.tapNth(2, "Fermer");  // the first one closes the question
    EXPECT_TRUE(app.shows("Il reste de l’argent dans cette caisse."));
    app.tap("Transfert…");
    // Taking back the transfer returns the 50 000 to Coffre Wave. Only then is the box empty and
    // can be closed further down.
    app.tap("Annuler le mouvement");
    EXPECT_TRUE(app.shows("Mouvement annulé."));
    EXPECT_TRUE(app.shows("Aucun mouvement pour l’instant."));
    app.tap("Réglages");
    app.tap("Renommer");
    app.type("Nom", "Voyage");
    app.press("Return");
    EXPECT_TRUE(app.shows("Caisse renommée."));
    app.tap("Réglages");
    app.tap("Fermer la caisse");
    app.tapNth(2, "Fermer");
    EXPECT_TRUE(app.shows("Caisse fermée."));
    EXPECT_TRUE(app.hides("Voyage"));
    EXPECT_TRUE(app.shows("215 000 F"));
}

TEST(Budget, AnExpenseIsNotedAndTakenBackByTheKeyboardAlone) {
    BudgetApp app;
    // Both totals are fixed before anything is noted, so the page is compared with figures that
    // the expense can't have touched.
    const QString before = app.total(), after = app.total(-12'000);
    app.tabTo("Nouvelle dépense");
    app.press("Return");
    app.type("12000");
    app.press("Return");
    // Enter with the reason missing saves nothing and leads to the field that lacks it.
    EXPECT_TRUE(app.focusIsOn("Pour quoi ?"));
    app.press("Return");
    EXPECT_TRUE(app.shows("Dites à quoi il a servi."));
    app.tabTo("Transport");
    // The arrow moves on from Transport to Repas, and Enter then chooses Repas instead of saving
    // the expense.
    app.press("Right, Return");
    EXPECT_EQ(app.valueOf("Pour quoi ?"), "Repas") << "what Enter would save isn't chosen yet";
    app.type("Pour quoi ?", "Taxi");
    app.press("Return");
    EXPECT_TRUE(app.shows("Dépense enregistrée."));
    EXPECT_TRUE(app.shows(after));
    EXPECT_EQ(app.service.lastRequest("POST").body,
              Json({{"montant", 12'000}, {"motif", "Taxi"}, {"mode", "especes"}}));

    app.tabTo("Taxi");
    app.press("Return");
    app.tabTo("Annuler la dépense");
    // Holds the answer back, so that the state between the key and the answer lasts long enough to
    // be looked at.
    app.service.holdBack("POST");
    app.press("Return");
    EXPECT_TRUE(app.shows("…annulation…"));
    EXPECT_TRUE(app.shows("Un instant…"));
    app.service.letGo();
    EXPECT_TRUE(app.shows("Dépense annulée."));
    EXPECT_TRUE(app.hides("Taxi"));
    EXPECT_TRUE(app.shows(before));
}

TEST(Budget, WhoDeclaresWhatThereIsSeesJustThat) {
    BudgetApp app;
    app.shop().budget.reset();
    // The budget was removed behind the app's back; without this call it would go on showing the
    // one it had loaded.
    noteShopDataChange(app.providers());
    EXPECT_TRUE(app.shows("Ajouter un budget ?"));
    app.tap("Plus tard");
    EXPECT_TRUE(app.hides("Ajouter un budget ?"));
    app.tap("Saisir");
    app.press("Return");
    EXPECT_TRUE(app.shows("Indiquez un montant."));
    app.type("40000000");
    app.press("Return");
    EXPECT_TRUE(app.shows("Budget enregistré."));
    EXPECT_TRUE(app.shows("40 000 000 F"));
    app.tap("Modifier le budget");
    EXPECT_EQ(app.valueOf("Montant (FCFA)"), "40.000.000");
    // The budget was saved by a PUT just before, which must not count below.
    app.service.forgetRequests();
    app.press("Return");
    EXPECT_TRUE(app.hides("Montant (FCFA)"));
    EXPECT_EQ(app.service.countRequests("PUT"), 0) << "what was earned and spent since still counts";

    app.tap("Masquer les montants");
    EXPECT_TRUE(app.hides("40 000 000 F"));
    EXPECT_TRUE(app.hides(formatMoney(app.shop().stockValue()))) << "also among the shop's figures";
    app.tap("Coffre Wave");
    EXPECT_TRUE(app.shows("•••••• F"));
    EXPECT_TRUE(app.shows("••••"));
    app.tap("Retour");
    app.tap("Afficher les montants");
    EXPECT_TRUE(app.shows("40 000 000 F"));
}

TEST(Budget, TheHistoryGrowsOnDemandAndLosesNothingWhenThatFails) {
    ShopApp app;
    auto& expenses = app.service.world().shops.front().expenses;
    const server::Expense ride{.amount = 2'000, .reason = "Transport", .date = now()};
    // With 25 identical expenses, a list that took equal entries for one would come out too short.
    expenses.insert(expenses.end(), 25, ride);  // equal ones are none the less several
    app.open("/budget");
    const auto known = [&app] { return app.providers().read(moneyHistoryProvider, Nothing{})->all->size(); };
    EXPECT_TRUE(app.shows("AUJOURD’HUI"));
    app.service.failWith(503, "GET /budget/historique", 1);
    app.tap("Voir plus");
    EXPECT_TRUE(app.shows("Tolvi a une panne."));
    // The failed page leaves the first 20 entries in place. The second try adds 20 more, which
    // makes three requests: the first page, the failure and the retry.
    EXPECT_EQ(known(), 20);
    app.tap("Voir plus");
    EXPECT_TRUE(app.waitUntil([&] { return known() == 40; }));
    EXPECT_EQ(app.service.countRequests("GET /budget/historique"), 3);
}

TEST(Budget, AMoveMadeOnAnotherDeviceIsNotTakenForOnesOwn) {
    ManualClock clock{now()};
    BudgetApp app;
    app.tap("Retirer");
    app.tap("Coffre Wave");
    app.type("Montant (FCFA)", "5000");
    // The withdrawal doesn't reach the service at all, so the count taken below is still without
    // it.
    app.service.dropConnection("POST", 1);
    app.tap("Valider");
    app.sent("POST");
    auto& moves = app.shop().cashMoves;
    const size_t before = moves.size();
    // Same box, same amount and same moment as the lost withdrawal. Only the person can tell that
    // it isn't theirs, so the page shows it and asks.
    moves.push_back({app.shop().newId(), safe, -5'000, now(), "Taxi"});
    app.pass(clock, 15s);
    EXPECT_TRUE(app.shows("Taxi · -5 000 F · …"));
    app.tap("Enregistrer ma saisie");
    EXPECT_TRUE(app.shows("Argent retiré."));
    // One move from the other device and one from here: 215 000 less twice 5 000 leaves 205 000.
    EXPECT_EQ(moves.size(), before + 2);
    EXPECT_TRUE(app.shows("205 000 F"));
}

TEST(Budget, ALineCutRightAfterAWriteBringsNoOlderAmountBack) {
    BudgetApp app;
    const QString before = app.total(), after = app.total(-12'000);
    // The write succeeds and the connection goes right after it, so the page can't read the new
    // amounts from the service. It has to show them all the same, and not the ones loaded before.
    const auto saveAndLoseTheLine = [&app](const char* button) { app.loseLineAfter("POST", [&] { app.tap(button); }); };
    EXPECT_TRUE(app.shows(before));
    app.tap("Nouvelle dépense");
    app.type("Montant (FCFA)", "12000");
    app.tap("Transport");
    saveAndLoseTheLine("Enregistrer");
    EXPECT_TRUE(app.shows("Dépense enregistrée."));
    EXPECT_TRUE(app.shows("Hors ligne — données …"));
    EXPECT_TRUE(app.shows("−12 000 F"));
    EXPECT_TRUE(app.shows(after));

    app.service.behave();
    app.tap("Transférer");
    app.tapNth(1, "Coffre Wave");
    app.tapNth(2, "Loyer");
    app.type("Montant (FCFA)", "15000");
    saveAndLoseTheLine("Transférer");
    EXPECT_TRUE(app.shows("Transfert fait."));
    // 215 000 - 15 000 in one box and 150 000 + 15 000 in the other; the total stays as the
    // expense left it.
    EXPECT_TRUE(app.shows("200 000 F"));
    EXPECT_TRUE(app.shows("165 000 F"));
    EXPECT_TRUE(app.shows(after));
}

TEST(Budget, ABoxThatArrivedUnderItsFirstNameIsToldByIt) {
    BudgetApp app;
    app.tap("Nouvelle caisse");
    app.type("Nom", "Épargne");
    // The box is created, but neither the answer nor a look at the list gets through, so the app
    // can't know it.
    app.service.loseAnswer("POST", 1);
    app.loseLineAfter("POST", [&] { app.tap("Créer"); });
    EXPECT_TRUE(app.shows("…on ne sait pas encore si c’est enregistré…"));
    app.service.behave();
    app.type("Nom", "Voyage");
    app.tap("Créer");
    // The box found under its first name is offered and taken for the one meant. Nothing is
    // created as "Voyage", and the message names what exists.
    app.tap("Épargne · 0 F");
    EXPECT_TRUE(app.shows("Caisse « Épargne » créée."));
}

TEST(Budget, AnEmployeeSeesTheBoxesWithoutTheOwnersFigures) {
    ShopApp app{logins::employee};
    app.service.world().accountCalled(logins::employee.phone)->memberships.front().access = {"caisse"};
    // The session was opened with the earlier rights; it has to be read again before the page is
    // built.
    resultOf(reloadSession(app.providers()));
    app.open("/budget");
    EXPECT_TRUE(app.shows("Mes caisses"));
    EXPECT_TRUE(app.hides("En chiffres"));
    // Hiding the figures isn't enough: they aren't even asked for.
    EXPECT_EQ(app.service.countRequests("GET /statistiques/tableau-de-bord"), 0);
}

// The dashboard's tile while not all is known.
TEST(Budget, TheTileTellsTheBestThatIsKnown) {
    // In each case boxes and budget are the data the two requests answer with, and a null budget
    // stands for a refusal with 403. With "{}" for the boxes the tile falls back on the budget,
    // hence -3 000 F. In the fourth case "defini" is 1 and not true, so the budget counts as not
    // entered.
    const struct {
        const char *boxes, *budget, *told, *note;
    } cases[]{
        {R"({"budget_defini":false,"coffre":0})", "{}", "À saisir", "Ajouter un budget ?"},
        {R"({"budget_defini":false,"coffre":250000})", "{}", "250 000 F", "Argent et stock réunis"},
        {"{}", R"({"defini":true,"disponible":-3000})", "-3 000 F", "Argent disponible"},
        {"{}", R"({"defini":1})", "À saisir", "Combien avez-vous ?"},
        {"{}", nullptr, "—", "Toucher pour réessayer"},
    };
    for (const auto& [boxes, budget, told, note] : cases) {
        ShopApp app;
        const auto answer = [&](const char* data, const char* line) {
            data ? app.service.answerInstead("{\"data\":" + QByteArray{data} + "}", line)
                 : app.service.failWith(403, line);
        };
        answer(boxes, "GET /caisses");
        answer(budget, "GET /budget");
        app.providers().changeOwner();  // the dashboard has loaded them before
        // The faked answers are in place by now, so loading again meets them and not the sample's.
        app.providers().invalidate(cashBoxesProvider);
        app.providers().invalidate(budgetProvider);
        app.show(inWindow(BudgetStockTiles{}));
        EXPECT_TRUE(app.shows(told));
        EXPECT_TRUE(app.shows(note));
    }
}

namespace {

struct CashServiceTest : CoreTest {
    CashServiceTest() { signIn(); }
    server::Shop& shop() { return service.world().shops.front(); }
};

}  // namespace

TEST_F(CashServiceTest, WhatIsLostOnItsWayBackIsDoneOnce) {
    const CashMove in{.box = safe, .amount = 5'000, .reason = "Apport"},
        across{.gesture = CashGesture::transferer, .box = safe, .target = rent, .amount = 5'000};
    // Awaits the move and drops its result, so that it fits the list below, where each write is a
    // Task<void>.
    const auto move = [this](const CashMove& move) -> Task<void> { co_await moveCash(providers, move); };
    // The functions stay in this array until their tasks are done. That is needed where a lambda
    // is itself a coroutine: it reads its captures from the lambda object, which must outlive it.
    const std::pair<const char*, std::function<Task<void>()>> writes[]{
        {"POST /budget/depenses", [&] { return recordExpense(providers, {.amount = 5'000, .reason = "Repas"}); }},
        {"POST /budget/depenses/1/annuler", [&] { return cancelExpense(providers, 1); }},
        {"PUT /budget", [&] { return setBudget(providers, {}, 30'000'000); }},
        {"POST /caisses", [&]() -> Task<void> { co_await createCashBox(providers, "Épargne", 5'000, {}); }},
        {"POST /caisses/3/mouvements", [&] { return move(in); }},
        {"POST /caisses/transfert", [&] { return move(across); }},
        {"POST /caisses/mouvements/4/annuler", [&] { return cancelCashMovement(providers, safe, 4); }},
        {"PUT /caisses/4", [&] { return renameCashBox(providers, {.id = rent}, "Loyer et charges"); }},
    };
    resultOf(providers.load(budgetProvider));
    for (const auto& [line, write] : writes) {
        service.forgetRequests();
        // The service carries out the write but its answer is lost. The call must end without a
        // failure and without sending the write again, which the count of 1 proves.
        service.cutAnswer(line, 1);
        EXPECT_EQ(failureOf(write()), "") << line;
        EXPECT_EQ(service.countRequests(line), 1);
    }
    const CashBoxesModel boxes = resultOf(providers.load(cashBoxesProvider));
    // The 5 000 put in went on to the other box, so only the cancelled move of 35 000 changes this
    // one.
    EXPECT_EQ(boxes.caisses[2].solde, 215'000 - 35'000) << "put in and moved on; an older move was cancelled";
    EXPECT_EQ(boxes.caisses[3].solde, 155'000);
    EXPECT_EQ(boxes.caisses[3].nom, "Loyer et charges");
    EXPECT_EQ(boxes.caisses.size(), 5);
}

TEST(Budget, ProfitsAreTheOwnersToKnow) {
    const auto membership = [](ShopApp& app) -> server::Membership& {
        return app.service.world().accountCalled(logins::employee.phone)->memberships.front();
    };
    // Once as an employee with access to the boxes alone, once as the shop's manager: neither may
    // see the profits.
    for (const bool isManager : {false, true}) {
        ShopApp app{logins::employee};
        if (isManager) membership(app) = {server::mainShop, "gerant"};
        if (!isManager) membership(app).access = QStringList{"caisse"};
        // Signs in again, since the rights were changed after the app had started.
        app.signIn(logins::employee);
        app.open("/budget");
        EXPECT_TRUE(app.shows("Coffre Wave"));
        EXPECT_TRUE(app.hides("Bénéfices"));
        EXPECT_TRUE(app.hides("Bénéfice"));
        EXPECT_TRUE(app.hides("Statistiques"));
        EXPECT_TRUE(app.hides("Valeur du stock"));
        const CashBoxesModel boxes = resultOf(app.providers().load(cashBoxesProvider));
        qint64 inBoxes = 0;
        for (const CashBoxModel& box : boxes.caisses) inBoxes += box.solde;
        EXPECT_EQ(boxes.coffre, inBoxes) << "the profits would be the rest";
        EXPECT_TRUE(app.shows(formatMoney(inBoxes)));
        app.tap("Téléphones");
        EXPECT_TRUE(app.shows("L’argent de vos téléphones"));
        EXPECT_TRUE(app.hides("Prix d’achat de la vente…"));
        EXPECT_TRUE(app.shows("Les mouvements que Tolvi fait lui-même sont réservés à votre patron."));
    }
}
