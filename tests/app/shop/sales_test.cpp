/*
 * Works the pages of the sales and of a client's file against the test's server, then shows the
 * row of a sale and its result sheet with sales made up on the spot. A typical test picks a sale
 * from the server's records, reaches it by its number, acts through the buttons and checks both
 * the shown text and the records. Where a sale is held by reference, a change to it plays a
 * colleague who acts behind the app's back; a copy keeps the state from before. Faults are set
 * before the tap that is to meet them.
 */
#include "app/kit/buttons.h"
#include "app/kit/text_format.h"
#include "app/shop/counter/sale_sheets.h"
#include "app/shop/parts/sale_row.h"
#include "tests/app/kit/kit_app.h"
#include "tests/service/world.h"
#include "tests/support/shop_app.h"

// Looking after what was sold: finding a sale, collecting its rest, its papers, correcting and cancelling it.

namespace {

struct SalesApp : ShopApp {
    using ShopApp::ShopApp;

    server::Shop& shop() { return service.world().shops.front(); }

    // The newest one that fits.
    server::Sale& saleWhere(const std::function<bool(const server::Sale& sale)>& fits) {
        // Sales are appended, so searching from the back gives the newest. At least one must fit.
        return *std::find_if(shop().sales.rbegin(), shop().sales.rend(), fits);
    }
    // The newest one paid at the counter, and that payment.
    std::pair<server::Sale&, server::Payment&> paidSale() {
        const auto paymentOf = [this](const server::Sale& sale) {
            // A payment that belongs to a debt was collected later and doesn't count as paid at
            // the counter.
            return std::ranges::find_if(shop().payments, [&sale](const server::Payment& payment) {
                return payment.sale == sale.id && !payment.debt;
            });
        };
        server::Sale& sale = saleWhere(
            [&](const server::Sale& each) { return !each.isCancelled && paymentOf(each) != shop().payments.end(); });
        // Both are references into the shop's lists, so a test can change the records themselves,
        // but must not rely on them after something is added to those lists.
        return {sale, *paymentOf(sale)};
    }
    server::Sale& unpaidSale() {
        return saleWhere([this](const server::Sale& sale) { return shop().rest(sale) > 0; });
    }
    QString clientOf(const server::Sale& sale) { return server::find(shop().clients, sale.client)->name; }

    void find(const server::Sale& sale) {
        open("/ventes");
        type("Numéro de vente ou client…", sale.number);
        // Waits until the number has narrowed the list to one row; tapping earlier could meet the
        // rows of the old list.
        EXPECT_TRUE(shows("1 vente"));
    }
    void openFile(const server::Sale& sale) {
        find(sale);
        tap(sale.number);
    }
    // For a sale in the list, whose actions are in a menu; its file has a button for each.
    void choose(const QString& entry) {
        tap("Actions");
        tap(entry);
    }
};

}  // namespace

TEST(Sales, AreFoundByPeriodAndNumberWithTheirTotals) {
    SalesApp app;
    app.open("/ventes");
    EXPECT_TRUE(app.shows("300 ventes au total"));

    app.tap("Aujourd’hui");
    // Waits for the request limited to today, so that the total below isn't read from the full
    // list.
    EXPECT_TRUE(app.waitUntil(
        [&] { return jsonAt(app.service.lastRequest("GET /ventes").query, "du") == Json(isoDate(now().date())); }));
    server::Francs sold = 0;
    for (const server::Sale& sale : app.shop().sales)
        if (sale.date.date() == now().date() && !sale.isCancelled) sold += sale.total();
    EXPECT_TRUE(app.shows(formatMoney(sold)));

    server::Sale& sale = app.saleWhere([](const auto& each) { return each.isCancelled; });
    app.type("Numéro de vente ou client…", sale.number);
    // The cancelled sale need not be of today, so the period has to go before it can be found by
    // its number.
    app.tap("Effacer les filtres");
    app.find(sale);
    EXPECT_TRUE(app.shows("Annulée"));
    EXPECT_TRUE(app.shows("0 vente(s)")) << "a cancelled sale counts for nothing";
    app.tap("Actions");
    EXPECT_TRUE(app.hides("Modifier"));
}

TEST(Sales, TheKeyboardAloneCollectsWhatIsOwedOnceThoughTheAnswerIsLost) {
    SalesApp app;
    // A copy, but rest(sale) is worked out from the shop's current payments, so it follows each
    // payment made below.
    const server::Sale sale = app.unpaidSale();
    app.find(sale);
    app.tabTo(sale.number);
    app.press("Return");
    app.tabTo("Encaisser");
    app.press("Return");
    app.type("1000");
    // The payment is stored and just its answer is lost. A single POST afterwards shows that the
    // app looked for the payment instead of sending it again.
    app.service.cutAnswer("POST /paiements", 1);
    app.press("Return");
    EXPECT_TRUE(app.shows("Paiement enregistré."));
    EXPECT_TRUE(app.shows(formatMoney(app.shop().rest(sale)))) << "the file knows at once";
    EXPECT_EQ(app.service.countRequests("POST /paiements"), 1);

    app.tap("Encaisser…");
    app.tap("Tout le reste");
    app.service.holdBack("POST");
    app.tap("Enregistrer le paiement");
    // The second in all, counting the 1 000 above. The GETs are cut off only after it is out,
    // because collecting first reads the sale.
    app.sent("POST /paiements", 2);
    app.service.neverAnswer("GET");  // the payment goes through, but nothing is loaded again
    app.service.letGo();
    // No GET is answered by now, so this can't come from reloading: the page must take it from the
    // payment alone.
    EXPECT_TRUE(app.shows("Payée"));
    EXPECT_TRUE(app.hides("Encaisser…"));

    app.service.behave();
    app.open("/clients");
    app.type("Chercher un nom ou un numéro…", app.clientOf(sale));
    app.tap(app.clientOf(sale));
    app.tap(sale.number);
    EXPECT_TRUE(app.shows("Appareils vendus")) << "a client's file leads back to the sale";
}

TEST(Sales, ACancelledSaleGivesItsDevicesBackAndIsOwedNoMore) {
    // The same cancelling is done once from the sale's file and once from the menu in the list.
    for (const bool isInFile : {true, false}) {
        SalesApp app;
        const server::Sale sale = app.unpaidSale();
        const qint64 openDebts = app.shop().openDebts(true).count;
        isInFile ? app.openFile(sale) : app.find(sale);
        isInFile ? app.tap("Annuler la vente") : app.choose("Annuler la vente");
        app.service.cutAnswer("POST", 1);
        // The first tap opened a question; this one confirms it on a button with the same words.
        app.tap("Annuler la vente");
        EXPECT_TRUE(app.shows("Vente annulée, stock restitué."));
        EXPECT_TRUE(app.shows("Annulée"));
        // The answer was cut, yet there is one POST: the app found the sale cancelled and didn't
        // try again.
        EXPECT_EQ(app.service.countRequests("POST /ventes"), 1);
        EXPECT_EQ(app.shop().openDebts(true).count, openDebts - 1);
        if (isInFile) {
            EXPECT_TRUE(app.hides("Encaisser…"));
            EXPECT_TRUE(app.hides("Modifier"));
            app.tap("Retour");
        }
        // The list is still narrowed to this one number, so with the sale cancelled nothing is
        // left to count.
        EXPECT_TRUE(app.shows("0 vente(s)")) << "the totals know too";
    }
}

TEST(Sales, ADocumentIsMadeOnceAndOpened) {
    SalesApp app;
    const server::Sale sale = app.saleWhere([](const server::Sale& each) { return !each.isCancelled; });
    const size_t before = app.shop().documents.size();
    app.find(sale);
    // Keeps the receipt in the making, so that the missing menu can be seen.
    app.service.holdBack("POST");
    app.choose("Générer un reçu");
    EXPECT_TRUE(app.hides("Actions")) << "nothing else can be done with the sale meanwhile";
    app.service.letGo();
    EXPECT_TRUE(app.shows("Partager"));
    app.tap("Retour");

    app.service.failWith(500, "POST");
    app.choose("Générer la facture");
    EXPECT_TRUE(app.shows("Document non généré."));
    EXPECT_TRUE(app.shows("Actions")) << "it can be tried again";

    app.service.behave();
    app.tap(sale.number);
    app.tap("Reçu ou facture");
    EXPECT_TRUE(app.shows("Proforma"));
    // Three steps down lead to the proforma, as the type of the last document confirms.
    app.press("Down, Down, Down, Return");
    EXPECT_TRUE(app.shows("Partager"));
    // The receipt and the proforma; the invoice that failed must leave no document behind.
    EXPECT_EQ(app.shop().documents.size(), before + 2);
    EXPECT_EQ(app.shop().documents.back().type, "proforma");
}

TEST(Sales, NothingIsShownAsDoneThatIsNot) {
    // Once the server can't be reached and once it answers with an error. In both cases the page
    // must go on showing the state from before.
    for (const bool isGone : {true, false}) {
        SalesApp app;
        const server::Sale sale = app.unpaidSale();
        const server::Francs owed = app.shop().rest(sale);
        app.openFile(sale);
        EXPECT_TRUE(app.shows("À encaisser"));
        isGone ? app.service.dropConnection() : app.service.failWith(500);
        app.tap("Annuler la vente");
        app.tap("Annuler la vente");
        EXPECT_TRUE(app.shows(isGone ? "Impossible de joindre Tolvi. …" : "Tolvi a une panne."));
        EXPECT_TRUE(app.shows("À encaisser"));

        app.tap("Encaisser…");
        app.type("Montant", "1000");
        app.tap("Enregistrer le paiement");
        // The same message may still be there from the failed cancelling, so the answer to the
        // payment is waited for first.
        app.waitForAnswers();
        EXPECT_TRUE(app.shows(isGone ? "Impossible de joindre Tolvi. …" : "Tolvi a une panne."));
        // What was typed stays in the field after the failure, so the next tap can send it as it
        // is.
        EXPECT_EQ(app.valueOf("Montant"), "1.000");
        app.service.behave();
        app.tap("Enregistrer le paiement");
        EXPECT_TRUE(app.shows("Paiement enregistré."));
        // Exactly 1 000 less: neither the failed cancelling nor the failed payment has left a
        // trace.
        EXPECT_EQ(app.shop().rest(sale), owed - 1'000);
    }
}

TEST(Sales, WhatSomebodyElseHasCollectedMeanwhileIsToldFirst) {
    SalesApp app;
    const server::Sale sale = app.unpaidSale();
    const server::Francs owed = app.shop().rest(sale);
    app.openFile(sale);
    app.tap("Encaisser…");
    app.type("Montant", "1000");
    // Added straight to the server's records after the sheet was opened, like a payment taken by a
    // colleague at another counter.
    app.shop().payments.push_back({.id = app.shop().newId(), .isIncoming = true, .amount = 500, .sale = sale.id});
    app.service.answerSlowly(500ms, "GET /ventes");
    app.tap("Enregistrer le paiement");
    EXPECT_TRUE(app.shows("Un règlement vient d’être enregistré : il reste " + formatMoney(owed - 500) + "."));
    // The first tap only told the news and kept the 1 000. The second one pays, which leaves owed
    // less 500 and less 1 000.
    app.tap("Enregistrer le paiement");
    EXPECT_TRUE(app.shows("Paiement enregistré."));
    EXPECT_TRUE(app.shows(formatMoney(owed - 1'500)));

    // Goes by the id because sale is a copy. The page hasn't heard of it and still offers
    // "Encaisser…".
    server::find(app.shop().sales, sale.id)->isCancelled = true;
    app.tap("Encaisser…");
    EXPECT_TRUE(app.shows("Reste : 0 F"));
    app.type("Montant", "1000");
    app.tap("Enregistrer le paiement");
    EXPECT_TRUE(app.shows("Cette vente vient d’être annulée ou remplacée : …"));
}

TEST(Sales, ACorrectedOneReplacesTheOldOneAndWhatIsLostIsTold) {
    for (const bool isInFile : {true, false}) {
        SalesApp app;
        auto [sale, first] = app.paidSale();
        // Copied because the correction adds a sale to the shop's list, after which the reference
        // may no longer hold.
        const QString old = sale.number;
        sale.notes = "Livrer avec la housse.";
        // Both payments get this method, so there is one answer to how the client paid, and the
        // correction can carry it without asking.
        first.method = "wave";
        server::Payment second = first;
        second.id = app.shop().newId();
        // Sets the second payment to 1 000 and takes as much off the first, so 50 000 would become
        // 49 000 and 1 000 with the same sum. It has to come before push_back, which can move
        // first.
        first.amount -= second.amount = 1'000;
        app.shop().payments.push_back(second);
        isInFile ? app.openFile(sale) : app.find(sale);
        isInFile ? app.tap("Modifier") : app.choose("Modifier");
        EXPECT_TRUE(app.shows("…Ce qui est payé sera noté en un seul versement : vérifiez son mode de paiement.…"));
        EXPECT_TRUE(app.shows("…Les notes ne sont pas reprises : « Livrer avec la housse. ».…"));
        app.tap("Continuer");
        app.service.cutAnswer("POST", 1);
        app.tap("Enregistrer");
        // "Enregistrer" only asks whether to modify the sale; this tap answers yes.
        app.tap("Modifier");
        EXPECT_TRUE(app.shows("Vente modifiée : …"));
        EXPECT_EQ(app.service.lastRequest("POST").body["mode_paiement"], "wave");
        EXPECT_TRUE(app.shows("Appareils vendus")) << "of the new one";
        EXPECT_TRUE(app.hides(old));
        EXPECT_TRUE(app.saleWhere([&](const server::Sale& each) { return each.number == old; }).isCancelled);
        // The new sale and the cancelling of the old one go out in one POST, and the cut answer
        // brings no second.
        EXPECT_EQ(app.service.countRequests("POST"), 1);
    }
}

TEST(Sales, ACorrectionKeepsWhatIsCollectedMeanwhileAndTheDueDate) {
    SalesApp app;
    const server::Sale sale = app.unpaidSale();
    const server::Francs paid = app.shop().paid(sale), owed = app.shop().rest(sale);
    const QDate due = now().date().addDays(12);
    // Changes the due date on the debt itself, so that a date made up anew for the corrected sale
    // would be noticed.
    std::ranges::find(app.shop().debts, server::MaybeId{sale.id}, &server::Debt::sale)->due = due;
    app.openFile(sale);
    app.tap("Modifier");
    app.tap("Continuer");
    EXPECT_TRUE(app.shows("Modifier la vente"));
    // Arrives while the correction is already open, so the sum paid that the editor started with
    // is out of date.
    app.shop().payments.push_back({.id = app.shop().newId(), .isIncoming = true, .amount = 500, .sale = sale.id});
    app.tap("Enregistrer");
    app.tap("Modifier");
    // The first attempt to save stops here to tell the new sum. The payment of 500 must go over to
    // the corrected sale, hence owed - 500 below.
    EXPECT_TRUE(app.shows("…le client a payé " + formatMoney(paid + 500) + " en tout.…"));
    app.tap("Orange Money");  // nothing was paid before, so nobody here knows how
    app.tap("Enregistrer");
    app.tap("Modifier");
    EXPECT_TRUE(app.shows("Vente modifiée : …"));
    // The client's newest sale that stands is the corrected one, as the old one is cancelled by
    // now.
    const server::Sale& corrected =
        app.saleWhere([&](const auto& each) { return !each.isCancelled && each.client == sale.client; });
    EXPECT_EQ(app.shop().rest(corrected), owed - 500);
    const auto debt = std::ranges::find(app.shop().debts, server::MaybeId{corrected.id}, &server::Debt::sale);
    // The date may reach the new debt a little after the message is shown, so it is waited for.
    EXPECT_TRUE(app.waitUntil([&] { return debt->due == due; }));
}

TEST(Sales, WhoLooksAfterClientsOnlyReadsThem) {
    SalesApp app{ShopApp::nobody};
    // Cut down before signing in, so the app never gets to see wider rights.
    app.service.world().accountCalled(logins::employee.phone)->memberships.front().access = {"clients"};
    app.signIn(logins::employee);
    const server::Sale sale = app.unpaidSale();
    app.open("/clients");
    app.type("Chercher un nom ou un numéro…", app.clientOf(sale));
    app.tap(app.clientOf(sale));
    app.tap(sale.number);
    // The sale has to be loaded before the missing buttons mean anything.
    EXPECT_TRUE(app.shows("Appareils vendus"));
    for (const char* action : {"Encaisser…", "Modifier", "Annuler la vente", "Reçu ou facture"})
        EXPECT_TRUE(app.hides(action));
}

TEST(Sales, OneThatSomebodyElseHasCancelledIsNotCorrected) {
    SalesApp app;
    // A reference, so that isCancelled below changes the server's record while the page still
    // shows "Modifier".
    server::Sale& sale = app.saleWhere([](const server::Sale& each) { return !each.isCancelled; });
    app.openFile(sale);
    EXPECT_TRUE(app.shows("Modifier"));
    sale.isCancelled = true;
    app.tap("Modifier");
    app.tap("Continuer");
    EXPECT_TRUE(app.shows("Cette vente a été annulée : elle ne se modifie plus."));
    EXPECT_TRUE(app.hides("Modifier"));
}

TEST(Sales, ACorrectionComesOnceForWhoeverWaitsAndNeverAboveANewSale) {
    for (const bool isGivenUp : {false, true}) {
        SalesApp app;
        app.find(app.paidSale().first);
        // The slash at the end holds back the details of a single sale, which the correction
        // needs, and lets the list through.
        app.service.holdBack("GET /ventes/");
        ManualClock clock{now()};
        app.choose("Modifier");
        app.tap("Continuer");
        clock.advance(2s);
        // Either the user has gone on to a new sale, and the late answer must not open the
        // correction above it, or the impatient second tap must not open anything twice.
        isGivenUp ? app.tap("Nouvelle vente") : app.tapAgain();
        app.service.letGo();
        // Only after the answers are in does a missing correction prove that it was given up.
        EXPECT_TRUE(app.waitForAnswers());
        EXPECT_TRUE(isGivenUp ? app.hides("Modifier la vente") : app.shows("Modifier la vente"));
    }
}

TEST(Sales, AreCorrectedByMembersWhoDontSeeThePayments) {
    SalesApp app{logins::employee};
    // Paid in full, so a means of payment is needed, but this user isn't told which one it was and
    // must choose it.
    app.openFile(
        app.saleWhere([&](const server::Sale& each) { return !each.isCancelled && app.shop().rest(each) == 0; }));
    app.tap("Modifier");
    app.tap("Continuer");
    app.tap("Enregistrer");
    EXPECT_TRUE(app.shows("Choisissez le mode de paiement du client."));
    app.tap("Wave");
    app.tap("Enregistrer");
    // Reaching the question shows that the choice was accepted; the correction itself isn't sent.
    EXPECT_TRUE(app.shows("Modifier la vente ?"));
}

TEST(Sales, AnOldOneIsCorrectedWithTheMeansItWasPaidBy) {
    SalesApp app;
    // The pair is const, but it holds references, so first can still be changed.
    const auto& [sale, first] = app.paidSale();
    first.method = "wave";
    server::Payment paid = first;
    // Buries the payment under newer ones, up to 20 000 in all. Each pass gives the copy a fresh
    // id, also as its sale, which belongs to no sale in the list, and then appends it. The copy is
    // needed because push_back can move first.
    for (paid.date = now(); app.shop().payments.size() < 20'000; app.shop().payments.push_back(paid))
        paid.sale = paid.id = app.shop().newId();
    app.openFile(sale);
    app.tap("Modifier");
    ManualClock clock{now()};
    app.service.holdBack("GET /paiements");
    app.tap("Continuer");
    // Saved while the means of payment is still being looked for, and 10 s go by before the
    // answer. The tap must be kept and end in "wave" instead of asking the user.
    app.tap("Enregistrer");
    clock.advance(10s);
    app.service.letGo();
    app.tap("Modifier");
    EXPECT_TRUE(app.shows("Vente modifiée : …"));
    EXPECT_EQ(app.service.lastRequest("POST").body["mode_paiement"], "wave");
    // Reading the journal from its top would take far more requests, so the search has to start
    // near the date of the sale.
    EXPECT_LE(app.service.countRequests("GET /paiements"), 15);
    EXPECT_EQ(std::ranges::count(app.service.requests(), QString{"/stocks/31/articles"}, &ReceivedRequest::path), 0)
        << "its lines know their prices";
}

TEST(SaleViews, TellWhatIsStillOwed) {
    const auto row = [](VenteModel sale) { return inWindow(SaleRow{.sale = std::move(sale), .showsMargin = true}); };
    const VenteModel paid{
        .numero = "V-1", .statut = "terminee", .totalVente = 50'000, .marge = -2'000, .montantPaye = 50'000};
    VenteModel partlyPaid = paid, cancelled = paid;
    // resteAPayer stays unset, so the row has to work it out itself: 50 000 less 20 000 leaves 30
    // 000.
    partlyPaid.montantPaye = 20'000;
    partlyPaid.acheteur = ClientVente{.id = 1, .nom = "Awa Diop"};
    VenteModel exchanged = partlyPaid;
    // A rest of 0 that is given counts for more than the 30 000 which total and payment would
    // yield.
    exchanged.resteAPayer = 0;
    cancelled.statut = "annulee";
    TestApp app{row(paid)};
    EXPECT_TRUE(app.shows("Client de passage"));
    EXPECT_TRUE(app.shows("Payée"));
    EXPECT_TRUE(app.shows("marge -2 000 F"));
    app.show(row(partlyPaid));
    EXPECT_TRUE(app.shows("Awa Diop"));
    EXPECT_TRUE(app.shows("Reste 30 000 F")) << "though the answer left the rest out";
    app.show(row(exchanged));
    EXPECT_TRUE(app.shows("Payée")) << "a phone has paid the rest";
    VenteModel unknown = paid;
    // The article carries no cost, so the margin must stay hidden although marge itself is set.
    unknown.articles = {{.prixVenteUnitaire = 50'000}};
    app.show(row(unknown));
    EXPECT_TRUE(app.hides("marge …")) << "nobody knows what it has cost";
    app.show(row(cancelled));
    EXPECT_TRUE(app.shows("Annulée"));
    EXPECT_TRUE(app.hides("marge …"));
}

namespace {

// Gives openSaleResult the context of a shown widget to open from. The choice is shared because
// the view is copied, while the test keeps looking at the same optional.
struct ResultOpener {
    VenteModel sale;
    std::shared_ptr<std::optional<SaleResultChoice>> choice;

    View build(Context& context) const {
        // Captures a copy of the view: the tap comes long after build has returned, when this one
        // may be gone.
        return AppButton{.label = "Vendre", .onTap = [context, *this] { start(open(context, *this)); }};
    }
    // Takes the opener by value, so sale and choice live in the coroutine's frame until the sheet
    // is closed.
    static Task<void> open(Context from, ResultOpener opener) {
        *opener.choice = co_await openSaleResult(from, opener.sale, [](const QString&) {});
    }
};

}  // namespace

TEST(SaleViews, TheResultTellsWhatIsLeftToPayAndEnterGoesOn) {
    VenteModel sale{.numero = "V-1", .totalVente = 75'000, .montantPaye = 50'000, .resteAPayer = 25'000};
    sale.articles = {{.total = 75'000, .imeis = {"356938035643809"}}};
    const auto choice = std::make_shared<std::optional<SaleResultChoice>>();
    TestApp app{inWindow(ResultOpener{sale, choice})};
    app.tap("Vendre");
    EXPECT_TRUE(app.shows("Vente avec solde restant"));
    EXPECT_TRUE(app.shows("Le solde de 25 000 F est en dette du client : …"));
    EXPECT_TRUE(app.shows("IMEI : 356938035643809"));
    app.press("Return");
    // An empty optional equals no choice, so this simply goes on waiting while the sheet is open.
    EXPECT_TRUE(app.waitUntil([&] { return *choice == SaleResultChoice::nouvelle; }));

    sale.resteAPayer = 0;
    app.show(inWindow(ResultOpener{sale, choice}));
    app.tap("Vendre");
    EXPECT_TRUE(app.shows("Vente enregistrée"));
    EXPECT_TRUE(app.hides("Solde restant dû"));
    app.tap("Facture et détail");
    // choice still holds nouvelle from the first sheet, so this is met by the second sheet alone.
    EXPECT_TRUE(app.waitUntil([&] { return *choice == SaleResultChoice::voir; }));
}

TEST(Sales, TellMarginsAndCostsToTheOwnerOnly) {
    for (const auto& [user, seesMargins] : {std::pair{logins::owner, true}, {logins::employee, false}}) {
        SalesApp app{user};
        app.openFile(app.unpaidSale());
        // Both users see the rest. Waiting for it makes sure that the file is there before a
        // missing margin is taken as proof.
        EXPECT_TRUE(app.shows("Reste"));
        EXPECT_TRUE(seesMargins ? app.shows("Marge") : app.hides("Marge"));
        app.open("/stock");
        // Again something that both see, so the costs aren't looked for on a page that is still
        // loading.
        EXPECT_TRUE(app.shows("Sous le seuil"));
        for (const char* cost : {"Coût moyen", "Valeur au coût"})
            EXPECT_TRUE(seesMargins ? app.shows(cost) : app.hides(cost));
    }
}
