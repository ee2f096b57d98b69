/*
 * Checks the team's activity log: first the functions that sum up an entry and group entries by
 * day, then the page with its filters, its loading in parts and its links. JournalApp empties the
 * journal of the service's first shop and lets a test fill it with add(), which has to happen
 * before the page asks for it. lastQuery() shows which filters reached the service, so a test can
 * check both what is shown and what was asked.
 */
#include "app/account/services/activity_log.h"
#include "tests/service/world.h"
#include "tests/support/shop_app.h"

namespace {

// The journal is a reference into the service's world, so what add() appends is what the service
// answers with. The base class is built first, which makes the reference valid. Clearing it lets
// counts such as "2 actions" depend on the test's own entries.
struct JournalApp : ShopApp {
    JournalApp() : journal{service.world().shops.front().journal} { journal.clear(); }

    void add(const QString& label, const QString& action, const QString& subject = {}, server::MaybeId id = {},
             const Json& details = Json::object(), int daysAgo = 0) {
        // Ids count up from 1, and the members alternate: the first entry belongs to member 1, the
        // second to member 2, the third to member 1 again.
        journal.push_back({server::Id(journal.size()) + 1, action, label, 1 + server::Id(journal.size() % 2),
                           "App\\Models\\" + subject, id, details, now().addDays(-daysAgo)});
    }
    Json lastQuery() { return service.lastRequest("GET /equipe/activite").query; }

    std::vector<server::Activity>& journal;
};

}  // namespace

TEST(Activity, TellsWhatAnEntryIsAbout) {
    struct Case {
        Json details;
        const char* summary;
        std::optional<double> amount = {};
    };
    // A name goes before a number, and blank texts count as missing. The quantity follows a
    // designation as "× 2" or stands alone as "3 pièces"; one that can't be read counts as 0.
    // Amounts may be numbers or numeric text, so "150000" gives 150000 while "beaucoup" gives
    // none. "n°" isn't put before a number that has it already.
    const Case cases[]{
        {{{"designation", " Kalyo K15 "}, {"quantite", 2}, {"montant", "150000"}}, "Kalyo K15 × 2", 150'000},
        {{{"titre", "Oriva 12"}, {"numero", "V-1"}, {"total", 12.5}}, "Oriva 12", 12.5},
        {{{"numero", "V-00012"}}, "n° V-00012"},
        {{{"numero", "n° 12"}, {"montant", "beaucoup"}}, "n° 12"},
        {{{"acheteur", " "}, {"client", "Awa Diop"}}, "Awa Diop"},
        {{{"quantite", "trois"}}, "0 pièce"},
        {{{"quantite", 3}}, "3 pièces"},
        {nullptr, ""},
    };
    for (const auto& [details, summary, amount] : cases) {
        EXPECT_EQ(activitySummary(details), summary) << details;
        EXPECT_EQ(activityAmount(details), amount) << details;
    }
}

// Days are formed from neighbours and not sorted, so one label can appear twice.
TEST(Activity, KeepsTheOrderOfTheService) {
    ManualClock clock;
    std::vector<ActiviteModel> entries(6);
    // Ages in days, with -1 for an entry without a date. The undated one stands between two of
    // yesterday, which therefore become two groups.
    const int ages[]{0, 0, 1, -1, 1, 9};
    for (int i = 0; i < 6; ++i)
        if (ages[i] >= 0) entries[i].date = now().addDays(-ages[i]).toUtc().iso();
    QStringList days;
    for (const ActivityDay& day : activityDays(entries))
        days += QString{"%1 (%2)"}.arg(day.label).arg(day.entries.size());
    EXPECT_EQ(days.mid(0, 4), (QStringList{"Aujourd’hui (2)", "Hier (1)", "Sans date (1)", "Hier (1)"}));
    // Nine days before the clock's date, which is thus 2 March 2026. A day that far back gets its
    // full date.
    EXPECT_EQ(days.last(), "samedi 21 février 2026 (1)");
}

TEST(Activity, IsNarrowedToAMemberAndAFamily) {
    JournalApp app;
    app.add("Vente enregistrée", "vente.creation");
    app.add("Entrée en stock", "stock.entree");
    app.open("/equipe");
    app.tap("Activité de l’équipe…");
    EXPECT_TRUE(app.shows("2 actions"));
    EXPECT_EQ(app.lastQuery(), Json({{"page", "1"}, {"par_page", "30"}}));

    app.tap("Aïda");
    EXPECT_TRUE(app.shows("1 action"));
    EXPECT_TRUE(app.hides("Vente enregistrée"));
    app.tapNth(2, "Ventes");  // not the menu
    EXPECT_TRUE(app.shows("Rien pour ce filtre"));
    // The filters add up. Aïda is member 2, whose one entry is about stock, so nothing is left;
    // the family "Ventes" is sent as two prefixes.
    EXPECT_EQ(app.lastQuery(),
              Json({{"page", "1"}, {"par_page", "30"}, {"membre_id", "2"}, {"action", "vente,paiement"}}));
    // The family filter stays on, so what comes back is the sale of member 1.
    app.tap("Aïda");  // again: all of them
    EXPECT_TRUE(app.shows("Vente enregistrée"));
    app.tap("Annonces");
    app.tap("Tout afficher");
    EXPECT_TRUE(app.shows("2 actions"));
}

TEST(Activity, GrowsToItsEnd) {
    JournalApp app;
    // At 30 a page, 65 entries make three pages of 30, 30 and 5. "Vente 65" is added first and is
    // the oldest, at six days, so seeing it means that the end was reached.
    for (int i = 65; i > 0; --i) app.add(QString{"Vente %1"}.arg(i), "vente.creation", {}, {}, {}, i / 10);
    app.service.failWith(500, "GET /equipe/activite", 1);
    app.open("/equipe/activite");
    app.tap("Réessayer");
    EXPECT_TRUE(app.shows("AUJOURD’HUI"));
    // Failing on a later page puts the message at the end of the list, with its own way to go on,
    // while the first failure left a page with nothing but "Réessayer".
    app.service.dropConnection("GET /equipe/activite");
    app.scrollTo("Impossible de joindre Tolvi. Vérifiez votre connexion.");
    app.service.behave();
    app.tap("Charger la suite");
    app.scrollTo("Vous avez tout vu.");
    EXPECT_TRUE(app.shows("Vente 65"));
}

TEST(Activity, LeadsToWhatAnEntryIsAbout) {
    struct Case {
        const char* subject;
        server::MaybeId id;
        Json details;
        const char* path;
    };
    // Clients lead to their list even with an id, an order to its own page. A stock article goes
    // by produit_id and not by its own id 5, and only if that is a number: the text "9" leads to
    // the list.
    const Case cases[]{{"Vente", {}, {}, "/ventes"},
                       {"Client", 4, {}, "/clients"},
                       {"Commande", 7, {}, "/commandes/7"},
                       {"ArticleStock", 5, {{"produit_id", 9}}, "/stock/9"},
                       {"ArticleStock", 5, {{"produit_id", "9"}}, "/stock"}};
    JournalApp app;
    app.add("Vente", "vente.creation", "Vente", 41);
    // The expected path doubles as the entry's label, so the tap below can find it.
    for (const Case& each : cases) app.add(each.path, "x", each.subject, each.id, each.details);
    for (const Case& each : cases) {
        app.open("/equipe/activite");
        app.tap(QString{each.path} + "…");
        EXPECT_TRUE(app.waitUntil([&] { return app.location() == each.path; })) << each.path;
    }
    app.open("/equipe/activite");
    app.tap("Vente, …");
    // Sale 41 is at index 40, as ids start at 1.
    EXPECT_TRUE(app.shows(app.service.world().shops.front().sales[40].number + "…"));
}
