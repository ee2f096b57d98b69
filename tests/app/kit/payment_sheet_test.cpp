/*
 * Drives the debt settlement and payment collection dialogs as a user would, by taps, typed text
 * and keys, and checks both what they show and the SettlementRequest they hand over. Each test
 * gives the dialog the save function of a local Cashbox, so what is saved can be read back at
 * once, and a refusal set there plays a service that says no.
 */
#include "app/kit/payment_sheet.h"

#include "app/core/api_client.h"
#include "tests/app/kit/kit_app.h"

namespace {

// Keeps what it is asked to save, and refuses with `refusal` when there is one.
struct Cashbox {
    std::vector<SettlementRequest> saved;
    std::optional<ApiException> refusal;

    // The function holds a bare pointer to this Cashbox, so the Cashbox has to stay in place and
    // outlive each dialog that was given it.
    std::function<Task<void>(SettlementRequest)> save() {
        return [this](SettlementRequest request) { return keep(request); };
    }
    // The refusal is thrown before anything is kept, so `saved` holds only the requests that went
    // through.
    Task<void> keep(SettlementRequest request) {
        if (refusal) throw *refusal;
        saved.push_back(request);
        co_return;
    }
};

}  // namespace

TEST(PaymentSheet, SettlesADebtNotedByHand) {
    ManualClock clock{DateTime::local(2026, 3, 2, 9, 30)};
    Cashbox cashbox;
    const DetteModel debt{.type = "creance", .resteAPayer = 45'000};
    TestApp app{inWindow(DebtSettlementDialog{debt, cashbox.save()})};
    app.tap("Enregistrer le règlement");
    EXPECT_TRUE(app.shows("Indiquez le montant réglé."));
    EXPECT_TRUE(app.shows("Répondez à cette question."));
    // One franc more than the 45 000 owed.
    app.type("Montant", "45001");
    app.press("Return");
    EXPECT_TRUE(app.shows("Le reste à payer est de 45 000 F."));
    app.tap("Tout le reste");
    EXPECT_TRUE(app.isSelected("Tout le reste"));
    EXPECT_EQ(app.valueOf("Montant"), "45.000");
    app.tap("Non, l’ajouter");
    app.tap("Orange Money");

    // The error under `mode` has a place in the dialog, so its own text is shown there and the
    // general message is left out.
    cashbox.refusal = ApiException{"Données invalides", 422};
    cashbox.refusal->errors = {{"mode", {"Ce mode est fermé."}}};
    app.tap("Enregistrer le règlement");
    EXPECT_TRUE(app.shows("Ce mode est fermé."));
    EXPECT_TRUE(app.hides("Données invalides"));

    cashbox.refusal.reset();
    // Amount, answer and method must have outlived the refusal, as nothing is entered again.
    // Return sends the form from the date line too.
    app.tabTo("Date du versement : Aujourd’hui");
    app.press("Return");
    ASSERT_EQ(cashbox.saved.size(), 1);
    const SettlementRequest& request = cashbox.saved.front();
    EXPECT_EQ(request.amount, 45'000);
    EXPECT_EQ(request.method, ModePaiement::orangeMoney);
    EXPECT_FALSE(request.date.isValid()) << "today, whichever day the service finds that to be";
    EXPECT_EQ(request.isInBudget, true);
}

TEST(PaymentSheet, AllTheRestIsWhatIsOwedNow) {
    Cashbox cashbox;
    TestApp app{inWindow(CollectPaymentDialog{45'000, 60'000, cashbox.save()})};
    app.tap("Tout le reste");
    // The rest falls from 45 000 to 30 000 under an open dialog. The choice made above has to
    // follow it, not stay at the number it first gave.
    app.show(inWindow(CollectPaymentDialog{30'000, 60'000, cashbox.save()}));
    EXPECT_EQ(app.valueOf("Montant"), "30.000");

    // Once a payment may have arrived, the rest that is told may be without it.
    cashbox.refusal = ApiException::inDoubt("La connexion a coupé.");
    app.tap("Enregistrer le paiement");
    // The rest is now 0, but the second try must repeat the 30 000 of the first, whose outcome is
    // unknown.
    app.show(inWindow(CollectPaymentDialog{0, 60'000, cashbox.save()}));
    cashbox.refusal.reset();
    app.tap("Enregistrer le paiement");
    ASSERT_EQ(cashbox.saved.size(), 1);
    EXPECT_EQ(cashbox.saved.front().amount, 30'000);
}

TEST(PaymentSheet, LeadsTheFocusToWhatIsStillToBeAnswered) {
    Cashbox cashbox;
    TestApp app{inWindow(DebtSettlementDialog{{.type = "creance", .resteAPayer = 45'000}, cashbox.save()})};
    app.tap("Wave");
    app.type("Montant", "5000");
    app.press("Return");
    EXPECT_TRUE(app.shows("Répondez à cette question."));
    // This works only if the Return above has moved the focus to the open question: Space then
    // picks the answer that stands for false, and Return saves.
    app.press("Space, Return");
    ASSERT_EQ(cashbox.saved.size(), 1);
    EXPECT_EQ(cashbox.saved.front().isInBudget, false);
    EXPECT_EQ(cashbox.saved.front().method, ModePaiement::wave);
}

TEST(PaymentSheet, IsAnsweredByNoScannedLetters) {
    Cashbox cashbox;
    TestApp app{inWindow(DebtSettlementDialog{{.type = "creance", .resteAPayer = 45'000}, cashbox.save()})};
    app.type("Montant", "5000");
    app.press("N");
    // The code holds letters and digits. The letters mustn't change the answer that N gave, nor
    // the digits the amount.
    app.scan("F9FTO1ABCD12");
    EXPECT_TRUE(app.shows("Terminez ou fermez avant de scanner."));
    EXPECT_EQ(app.valueOf("Montant"), "5.000");
    EXPECT_TRUE(app.isSelected("Non, l’ajouter"));
}

TEST(PaymentSheet, AsksNothingMoreForASale) {
    Cashbox cashbox;
    DetteModel debt{.type = "creance", .resteAPayer = 45'000};
    // With a sale behind it the debt raises no budget question, while the same debt without one
    // does in the tests above.
    debt.venteId = 7;
    TestApp app{inWindow(DebtSettlementDialog{debt, cashbox.save()})};
    EXPECT_TRUE(app.hides("Non, l’ajouter"));
    app.show(inWindow(CollectPaymentDialog{15'000, 60'000, cashbox.save()}));
    EXPECT_TRUE(app.shows("Reste 15 000 F sur 60 000 F"));
    EXPECT_TRUE(app.hides("Date du versement : …"));
    app.type("Montant", "5 000");
    app.tap("Enregistrer le paiement");
    ASSERT_EQ(cashbox.saved.size(), 1);
    EXPECT_EQ(cashbox.saved.front().amount, 5000);
    // A question that wasn't asked stays nullopt, which is neither the true nor the false of an
    // answer.
    EXPECT_EQ(cashbox.saved.front().isInBudget, std::nullopt);
}
