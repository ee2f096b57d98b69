/*
 * Drives the statistics and model report pages of a running app and compares them with the sales
 * held by the simulated service. The expected sums are computed from those sales directly, so the
 * screen, the daily figures and the printed statement are checked against one source. Printing is
 * caught on its channel, and the text is read back out of the PDF. Other tests replace the
 * service's answers or make them fail, to check paging, retries and cautious messages.
 */
#include "app/shop/services/statistics.h"

#include <gmock/gmock.h>

#include "app/kit/text_format.h"
#include "app/shop/dashboard/statement.h"
#include "app/shop/services/sales.h"
#include "engine/channels/channel_names.h"
#include "tests/result_of.h"
#include "tests/service/world.h"
#include "tests/support/pdf_text.h"
#include "tests/support/shop_app.h"

// A period's sales and profits: on the screen, on paper and by model.

namespace {

struct StatisticsApp : ShopApp {
    StatisticsApp() {
        answerChannel(printingChannel, [this](const QString&, const Json& arguments, const Reply& reply) {
            printed = arguments;
            reply.success(true);
        });
        open("/statistiques");
    }
    // The handler writes to this object, so it has to be off the channel before the object is
    // gone.
    ~StatisticsApp() { answerChannel(printingChannel, {}); }

    server::Shop& shop() { return service.world().shops.front(); }
    // Takes both end days in and leaves cancelled sales out. The pointers lead into the shop's own
    // list and hold only while no sale is added or removed.
    std::vector<const server::Sale*> salesOf(const StatsDateRange& days) {
        std::vector<const server::Sale*> found;
        for (const server::Sale& sale : shop().sales)
            if (!sale.isCancelled && sale.date.date() >= days.from && sale.date.date() <= days.to)
                found.push_back(&sale);
        return found;
    }
    qint64 soldIn(const StatsDateRange& days) {
        qint64 sum = 0;
        for (const server::Sale* sale : salesOf(days)) sum += sale->total();
        return sum;
    }
    QString printStatement() {
        // Back to null first, so that the wait below ends with this print and not with the one
        // before.
        printed = {};
        tap("Relevé");
        EXPECT_TRUE(waitUntil([this] { return !printed.is_null(); }));
        return textInPdf(printed["document"].get<QByteArray>());
    }
    void choose(const char* field, const QDate& date) {
        tap(QString{field} + " …");
        type(field, date.toString("dd/MM/yyyy"));
        press("Return");
    }

    Json printed;
};

}  // namespace

TEST(Statistics, AgreeWithTheSalesOfThePeriodAlsoOnceOneIsCancelled) {
    StatisticsApp app;
    app.tap("3 derniers mois");
    const StatsDateRange days = rangeOf(Periode::troisMois);
    // Called before and after the cancellation with the same days. Everything is worked out anew
    // each time, so a figure left over from before the cancellation would show.
    const auto agree = [&] {
        EXPECT_TRUE(app.shows(formatMoney(app.soldIn(days))));
        EXPECT_TRUE(app.shows(QString{"%1 ventes"}.arg(app.salesOf(days).size())));
        qint64 ofAllDays = 0;
        for (const DailyStatsPoint& day : resultOf(app.providers().load(salesByDayProvider, days)))
            ofAllDays += day.chiffreAffaires;
        EXPECT_EQ(ofAllDays, app.soldIn(days));
        EXPECT_TRUE(app.printStatement().contains(QString{"Total %1 ventes"}.arg(app.salesOf(days).size())));
    };
    agree();
    // A copy, so the identifier stays at hand whatever the cancellation does to the record.
    const server::Sale sale = *app.salesOf(days).back();
    resultOf(cancelSale(app.providers(), resultOf(app.providers().load(saleDetailProvider, sale.id))));
    EXPECT_TRUE(server::find(app.shop().sales, sale.id)->isCancelled);
    agree();
}

TEST(Statistics, OwnDaysHoldOnceAppliedAtEveryWidth) {
    StatisticsApp app;
    const StatsDateRange month = rangeOf(Periode::moisDernier), days{month.from.addDays(3), month.from.addDays(12)};
    app.choose("Du", days.to);  // the wrong way round
    app.choose("Au", days.from);
    // The dates are typed but not applied yet, so the report must cover this month, which is still
    // the period on the page.
    app.tap("Figer en rapport");
    EXPECT_TRUE(app.shows("Rapport enregistré : la période est figée telle quelle."));
    EXPECT_EQ(app.service.lastRequest("POST /statistiques/rapports").body["du"],
              isoDate(rangeOf(Periode::ceMois).from).toStdString())
        << "of the days shown";

    app.tap("Appliquer");
    // Although "Du" was given the later date, the sum is that of the days in their right order,
    // and the heading below names the earlier one first.
    EXPECT_TRUE(app.shows(formatMoney(app.soldIn(days))));
    EXPECT_FALSE(app.isSelected("Ce mois"));
    // Changing the width may switch the layout but must not reset the period. It is tried in both
    // directions: own days from wide to narrow, then a ready-made period from narrow to wide.
    app.resize({420, 900});
    EXPECT_TRUE(app.shows("Du " + formatDateDayMonthYear(days.from) + " au " + formatDateDayMonthYear(days.to)));
    EXPECT_TRUE(app.shows("Jour par jour"));
    app.tap("7 derniers jours");
    app.resize({1280, 800});
    EXPECT_TRUE(app.isSelected("7 derniers jours"));
    EXPECT_TRUE(app.shows("Du " + formatDateDayMonthYear(rangeOf(Periode::septJours).from)));
}

TEST(Statistics, AReportWhoseAnswerWasLostIsNotCalledUnsaved) {
    StatisticsApp app;
    app.service.dropConnection("POST /statistiques/rapports", 1);
    app.tap("Figer en rapport");
    EXPECT_TRUE(app.shows("La connexion a coupé : le rapport est peut-être déjà enregistré."));
    // The request isn't repeated on its own, since the first may have been recorded and a second
    // would then make another report.
    EXPECT_EQ(app.service.countRequests("POST /statistiques/rapports"), 1);
}

TEST(Statistics, AStatementHasEachSaleOnceByDate) {
    StatisticsApp app;
    // As many were recorded between the two pages as one page holds.
    app.service.answerInstead(R"({"data": [{"numero": "V-3", "date_vente": "2026-03-05T10:00:00"},
        {"numero": "V-2", "date_vente": "2026-03-04T10:00:00"}, {"numero": "V-1"}], "last_page": 2})",
                              "GET /ventes", 2);
    QStringList numbers;
    for (const StatementSale& sale : resultOf(fetchStatementSales(app.providers(), {{2026, 3, 1}, {2026, 3, 31}})))
        numbers << sale.numero;
    // The service lists the newest first while the statement runs from the oldest on. V-1 has no
    // date and comes before the dated ones.
    EXPECT_EQ(numbers, (QStringList{"V-1", "V-2", "V-3"}));
    const Json asked = app.service.lastRequest("GET /ventes").query;
    // The last day is asked for up to its final second, so that sales made during it are included.
    EXPECT_EQ(asked["au"], "2026-03-31 23:59:59");
    EXPECT_EQ(asked["page"], "2");
}

TEST(Statistics, OneRetryAsksForAllThatFailed) {
    StatisticsApp app;
    // Without a count the failure lasts until behave(), so each statistics request of the page is
    // refused.
    app.service.failWith(500, "GET /statistiques");
    app.tap("3 derniers mois");
    EXPECT_TRUE(app.shows("Réessayer"));
    app.service.behave();
    app.tap("Réessayer");
    // A single tap must have repeated all the failed requests; one left out would still show its
    // own button.
    EXPECT_TRUE(app.hides("Réessayer"));
    EXPECT_TRUE(app.shows("Courbe du chiffre d’affaires et du bénéfice"));
}

TEST(Statistics, AStatementThatCantBeReadWholeIsNotPrinted) {
    StatisticsApp app;
    app.tap("3 derniers mois");
    // Just one request fails, so the second attempt further down can succeed without behave().
    app.service.failWith(500, "GET /ventes", 1);
    app.tap("Relevé");
    EXPECT_TRUE(app.shows("Tolvi a une panne."));
    // The printing handler was never called: a statement with missing sales would give wrong
    // totals.
    EXPECT_TRUE(app.printed.is_null());
    EXPECT_TRUE(app.printStatement().contains("RELEVÉ D’OPÉRATIONS"));
}

TEST(Statistics, AStatementTellsEverySaleOnItsPages) {
    Statement statement{.owner = "Moussa Ndoye", .days = {{2025, 12, 1}, {2025, 12, 31}}};
    EXPECT_TRUE(textInPdf(buildStatement(statement)).contains("Aucune vente terminée sur cette période."));
    // Twenty sales a day: i / 20 runs from 0 to 19, so the dates go from 1 to 20 December and stay
    // within the period.
    for (int i = 0; i < 400; ++i)
        statement.sales.push_back({.numero = QString{"V-%1"}.arg(i),
                                   .dateVente = DateTime::local(2025, 12, 1 + i / 20, 10),
                                   .totalAchat = 1'000'000,
                                   .totalVente = 1'250'000,
                                   .marge = 250'000});
    statement.sales[7].client = "Établissements Mamadou Lamine Diop et Frères, Marché Sandaga, Dakar";
    statement.sales[8].dateVente.reset();
    // A purchase price of 0 counts as unknown. The sale's cost and profit are then printed as "-",
    // even though its totals hold numbers.
    statement.sales[9].articles = {{.prixAchatUnitaire = 0}};
    const QString text = textInPdf(buildStatement(statement));
    for (int i = 0; i < 400; ++i)
        if (i != 7) EXPECT_TRUE(text.contains(QString{"Comptoir (V-%1)"}.arg(i))) << i;
    // V-9 adds to the turnover but not to cost or profit: 400 × 1,250,000 = 500,000,000, while 399
    // × 1,000,000 = 399,000,000 and 399 × 250,000 = 99,750,000.
    for (const char* part : {"Moussa Ndoye RELEVÉ D’OPÉRATIONS", "Du 1er décembre 2025 au 31 décembre 2025",
                             "- Comptoir (V-8) 1 000 000 F 1 250 000 F 250 000 F", "Comptoir (V-9) - 1 250 000 F -",
                             "Total 400 ventes 399 000 000 F 500 000 000 F 99 750 000 F"})
        EXPECT_TRUE(text.contains(part)) << part << " in\n" << qPrintable(text);
    // Reads the page count from the footer: what follows "Page 1 / " up to the next blank.
    const int pages = text.section("Page 1 / ", 1).section(' ', 0, 0).toInt();
    EXPECT_GT(pages, 5);
    EXPECT_EQ(text.count("Bénéfice net"), pages) << "at the head of each page";
}

TEST(ModelReport, TellsByKeyboardWhatEachModelBroughtInSinceADay) {
    ShopApp app;
    app.open("/bilan-modeles");
    EXPECT_TRUE(app.isSelected("Depuis le début"));
    app.waitForAnswers();
    // "Depuis le début" has no start, so no "du" is sent at all.
    EXPECT_EQ(app.service.lastRequest("GET /statistiques/bilan-modeles").query, Json::object());

    // The second model lacks its identifier, storage and most counts, which must read as zero or
    // be left out of its line. For the first, 45,000 - 57,500 gives the net of -12,500.
    const char* answer = R"({"data": {"totaux": {"vendus": 2, "gagne": 45000, "perdu": 57500}, "meilleur": null,
        "modeles": [{"produit": {"id": 1, "nom": "Kalyo K15", "stockage": 128}, "vendus": 2, "en_stock": 3,
                     "appareils_perdus": 2, "gagne": 45000, "perdu": 57500, "net": -12500},
                    {"produit": {"nom": "Ancien modèle"}, "en_stock": 1}]}})";
    app.service.answerInstead(answer, "GET /statistiques/bilan-modeles", 1);
    app.tabTo("Depuis le début");
    // Home moves to the first choice of the group and Space picks it.
    app.press("Home, Space");
    EXPECT_TRUE(app.shows("Kalyo K15 128 Go, 2 vendu(s) · 3 en stock · 2 perdu(s), −12 500 F, +45 000 F / −57 500 F"));
    EXPECT_TRUE(app.shows("Ancien modèle, 0 vendu(s) · 1 en stock, +0 F"));
    EXPECT_TRUE(app.hides("Votre meilleur modèle"));
    // The period counts today, so thirty days begin 29 days ago.
    EXPECT_EQ(app.service.lastRequest("GET /statistiques/bilan-modeles").query["du"],
              isoDate(now().date().addDays(-29)).toStdString());

    // Even the totals are missing here; an empty list of models must lead to the notice and not to
    // an error.
    app.service.answerInstead(R"({"data": {"modeles": []}})", "GET /statistiques/bilan-modeles", 1);
    app.tap("3 mois");
    EXPECT_TRUE(app.shows("Rien à montrer"));
}
