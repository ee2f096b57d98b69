/*
 * Takes the pages for administrators through failed and empty answers, periods, and links that
 * lead to accounts, documents and printing. The pages run in a whole application signed in as
 * administrator, while the refusal to a shop owner and the wording of times and routes are tried
 * without one. Where requests or texts depend on today's date, the clock is fixed first.
 */
#include "app/admin/console_parts.h"
#include "app/admin/services/platform_figures.h"
#include "app/core/api_client.h"
#include "app/core/session_store.h"
#include "engine/channels/channel_names.h"
#include "engine/channels/channels.h"
#include "tests/result_of.h"
#include "tests/service/world.h"
#include "tests/support/shop_app.h"

// The pages that administrators of the service read.

namespace {

struct ConsoleApp : ShopApp {
    ConsoleApp() : ShopApp{logins::administrator} {}
};

}  // namespace

TEST(Console, FiguresLoadAgainAfterAFailureAndMayBeMissing) {
    const struct {
        const char *location, *link, *line, *whenEmpty;
    } cases[]{
        {"/tableau-de-bord", "", "GET /admin/analyse", "+0 nouveau"},
        {"/tableau-de-bord", "Vendeurs…", "GET /admin/vendeurs", "Aucun vendeur"},
        {"/tableau-de-bord", "Modèles de facture…", "GET /admin/modeles-facture", "Aucun carnet refait"},
        {"/admin/usage", "", "GET /admin/usage", "Rien de noté"},
        {"/admin/comptes", "", "GET /admin/professionnels", "Aucun compte"},
        {"/admin/astuces", "", "GET /admin/astuces", "Aucune fiche"},
    };
    for (const auto& [location, link, line, whenEmpty] : cases) {
        SCOPED_TRACE(line);
        ShopApp app{ShopApp::nobody};
        // Set before signing in, because the dashboard asks for its figures as soon as it opens.
        app.service.failWith(500, line);
        app.signIn(logins::administrator);
        app.open(location);
        if (*link) app.tap(link);
        EXPECT_TRUE(app.shows("Tolvi a une panne."));
        app.service.behave();
        // An answer without a single field has to read as empty, not as a failure: the first row
        // then shows “+0 nouveau”.
        app.service.answerInstead("{}", line);
        app.tap("Réessayer");
        EXPECT_TRUE(app.shows(whenEmpty));
    }
}

TEST(Console, IsClosedToShops) {
    Surroundings around;
    resultOf(openSession(around.providers, around.newSession(logins::owner)));
    try {
        // The test passes only through the exception: a load that succeeds reaches the next line
        // and fails.
        resultOf(around.providers.load(platformFiguresProvider));
        ADD_FAILURE() << "the service has answered";
    } catch (const ApiException& refusal) {
        EXPECT_EQ(refusal.statusCode, 403);
    }
}

TEST(Console, APeriodEndsTodayAndLeadsToWhoeverWasThere) {
    ManualClock clock{DateTime::local(2026, 3, 10, 9, 30)};
    ConsoleApp app;
    app.open("/admin/usage");
    app.tap("7 jours");
    EXPECT_TRUE(app.shows("sur 7 jours"));
    // Both ends count: the 4th to the 10th of March are seven days.
    EXPECT_EQ(app.service.lastRequest("GET /admin/usage").query, Json({{"du", "2026-03-04"}, {"au", "2026-03-10"}}));
    EXPECT_TRUE(app.shows("Fiche d’un appareil"));
    app.tabTo("Comptes actifs par jour");
    EXPECT_TRUE(app.shows("10 mars 2026 · Comptes actifs 1…"));
    app.tap("Coumba Diallo…");
    EXPECT_TRUE(app.shows("Gestes du support"));
}

TEST(Console, SellersLeadToTheirAccountAndTheirDocuments) {
    ConsoleApp app;
    app.tabTo("Vendeurs");
    app.press("Space");
    app.tap("1 an");
    app.tap("Thiès Connect");
    EXPECT_TRUE(app.shows("Boutique : Thiès Connect…"));

    QByteArray drawn;
    QString asked;
    answerChannel(printingChannel, [&](const QString& method, const Json& arguments, const Reply& reply) {
        asked = method;
        drawn = arguments["document"].get<QByteArray>();
        // The same picture of one pixel answers every method, be it for the preview or for
        // printing.
        reply.success({{"pixels", QByteArray(4, '\xff')}, {"width", 1}, {"height", 1}, {"pages", 1}});
    });
    app.open("/tableau-de-bord");
    app.tap("Modèles de facture…");
    EXPECT_TRUE(app.shows("1 modèle(s) de boutique · 1 boutique(s) avec la facture de Tolvi"));
    app.tap("Jamm Mobile…");
    EXPECT_TRUE(app.shows("Facture de Jamm Mobile"));
    EXPECT_TRUE(app.waitUntil([&] { return drawn.contains("Jamm Mobile"); }));
    app.tap("Imprimer");
    EXPECT_TRUE(app.waitUntil([&] { return asked == u"print"; }));
    // The handler refers to drawn and asked, which end before the app does, so it has to be taken
    // away here.
    answerChannel(printingChannel, {});
}

TEST(Console, TellsWhenSomebodyWasSeenAndWhatTheyOpened) {
    const ManualClock clock{DateTime::local(2026, 3, 2, 9, 30)};
    EXPECT_EQ(formatSeenTime(std::nullopt), "—");
    EXPECT_EQ(formatSeenTime(DateTime::local(2026, 3, 2, 8, 5)), "aujourd’hui 08:05");
    // The calendar day decides, not the hours: this is less than ten hours ago and still
    // yesterday.
    EXPECT_EQ(formatSeenTime(DateTime::local(2026, 3, 1, 23, 59)), "hier 23:59");
    EXPECT_EQ(formatSeenTime(DateTime::local(2026, 3, 3, 7, 0)), "3 mars 07:00");
    EXPECT_EQ(screenName("/paiements"), "Paiements");
    EXPECT_EQ(screenName("/stock/:produitId"), "Fiche d’un appareil");
    // A route without a name of its own comes back as it is.
    EXPECT_EQ(screenName("/ailleurs"), "/ailleurs");

    Usage usage;
    // Without days there is nothing to divide by, and the result is 0.
    EXPECT_EQ(usage.accountsPerDay(), 0);
    // Three accounts on two days make 1.5.
    usage.parJour = {{{}, 1}, {{}, 2}};
    EXPECT_EQ(usage.accountsPerDay(), 2) << "halves go up";
}
