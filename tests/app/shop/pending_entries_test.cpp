/*
 * Checks that stock entries typed without a connection are kept in a file, reach the service once
 * and stay visible to the user until then. Goods builds the entries and counts what the simulated
 * service has recorded; the queue tests keep entries, send them and compare the service's
 * movements with the requests it received. Where time matters, a manual clock stands in for real
 * waiting. Further tests cover damaged files and writers that get killed, and the last group works
 * the same queue through the screen.
 */
#include <gmock/gmock.h>

#include <QCoreApplication>
#include <QFile>
#include <QProcess>

#include "app/core/app_settings.h"
#include "app/core/session.h"
#include "app/records/value.h"
#include "app/shop/services/stock_entry_file.h"
#include "app/shop/services/stock_entry_queue.h"
#include "app/shop/stock/pending_entries.h"
#include "engine/save_file.h"
#include "engine/views/layout.h"
#include "tests/app/core/core_fixture.h"
#include "tests/app/kit/kit_app.h"
#include "tests/service/world.h"
#include "tests/support/shop_app.h"

using namespace testing;

namespace {

// Entries for the first depot of a sample shop.
struct Goods {
    // Refers to the service's own data: what the service records is seen here at once, and what a
    // test changes here is what the service answers with.
    server::Shop& shop;

    // Takes the first product that fits and doesn't check that there is one, so the sample shop
    // needs a product with numbers and one without.
    server::Id product(bool hasImei) const {
        return std::ranges::find(shop.products, hasImei, &server::Product::hasImei)->id;
    }
    EntreeNonEnvoyee phones(QStringList numbers) const {
        // The quantity is derived from the numbers, so two numbers make an entry of 2 and the
        // service has no reason to refuse it for a mismatch.
        StockMovement entry{.produitId = product(true), .quantite = numbers.size(), .prixUnitaire = 90'000};
        for (const QString& number : numbers) entry.imeis.push_back({.numero = number});
        return {depot(), bodyOf(entry)};
    }
    EntreeNonEnvoyee articles(int quantity) const {
        return {depot(), bodyOf(StockMovement{.produitId = product(false), .quantite = quantity, .motif = "Arrivage"})};
    }
    qint64 depot() const { return shop.depots.front().id; }
    // Looks at the service and not at the queue, so the difference before and after a test tells
    // how often an entry was really recorded.
    qint64 entered() const { return std::ranges::count(shop.movements, QString{"entree"}, &server::Movement::type); }
};

struct StockEntryQueueTest : CoreTest {
    StockEntryQueueTest() { signIn(); }

    Goods goods{service.world().shops.front()};
    // Tests write to this path themselves, or block it, so it must be the file that the queue
    // uses.
    const QString path = supportFolder() + "/entrees_stock_en_attente.json";

    void keep(const EntreeNonEnvoyee& entry, const QString& label = "Entrée en stock") {
        resultOf(keepEntry(providers, entry, label));
    }
    std::vector<PendingStockEntry> waiting() { return resultOf(providers.load(pendingEntriesProvider)); }
    // Counts only what arrived in this sending; what still waits or was refused has to be looked
    // up with waiting().
    int send() { return resultOf(sendPendingEntries(providers)).arrived; }
    QString enterLine() const { return QString{"POST /stocks/%1/entrer"}.arg(goods.depot()); }
};

}  // namespace

TEST_F(StockEntryQueueTest, WhatWasTypedWithoutAConnectionGoesOutOnceInItsOrder) {
    // The clock stands still, so the date can't tell the two entries apart and their keys have to.
    const ManualClock clock{now()};
    const qint64 before = goods.entered();
    service.dropConnection();
    keep(goods.phones({"356938035643809"}), "Oriva 12 · 1 appareil");
    keep(goods.articles(3));
    EXPECT_EQ(send(), 0);
    ASSERT_EQ(waiting().size(), 2u);
    EXPECT_NE(waiting()[0].localKey, waiting()[1].localKey) << "though both were typed at the same moment";
    EXPECT_EQ(waiting()[0].label, "Oriva 12 · 1 appareil");

    service.behave();
    // Both are begun without waiting for their results, so the third call comes while they run.
    // The three must share one sending: two entries, two requests, and not two for each caller.
    const auto first = sendPendingEntries(providers), second = sendPendingEntries(providers);
    EXPECT_EQ(send(), 2) << "whoever asks meanwhile hears the same";
    EXPECT_THAT(waiting(), IsEmpty());
    EXPECT_EQ(goods.entered(), before + 2);
    EXPECT_EQ(service.countRequests(enterLine()), 2);
}

TEST_F(StockEntryQueueTest, AnEntryWhoseAnswerWasLostIsNeverRecordedTwice) {
    ManualClock clock{now()};
    // One entry has a number by which it can be recognized, the other only a product, a quantity
    // and a reason. Both have to be found again.
    const EntreeNonEnvoyee entries[]{goods.phones({"356938035643809"}), goods.articles(3)};
    for (const EntreeNonEnvoyee& entry : entries) {
        const qint64 before = goods.entered();
        // The count of requests starts anew for each entry, otherwise the second round would wait
        // for a 1 that was already there.
        service.forgetRequests();
        keep(entry);
        // The request reaches the service, but its answer stays away until the app has run out of
        // patience.
        service.holdBack(enterLine());
        Task<SentEntries> sending = sendPendingEntries(providers);
        EXPECT_TRUE(QTest::qWaitFor([&] { return service.countRequests(enterLine()) == 1; }, 20'000));
        clock.advance(usualPatience + 1s);
        EXPECT_EQ(resultOf(std::move(sending)).arrived, 0);
        EXPECT_EQ(waiting().size(), 1u) << "nobody knows yet";
        service.behave();
        clock.advance(60s);
        EXPECT_EQ(send(), 1);
        EXPECT_THAT(waiting(), IsEmpty());
        // The entry counts as arrived although no second request went out: the queue found it
        // among what the service had recorded.
        EXPECT_EQ(service.countRequests(enterLine()), 1);
        EXPECT_EQ(goods.entered(), before + 1);
    }
}

TEST_F(StockEntryQueueTest, AnEntryThatNeverArrivedIsSentAgainAndAnUnclearOneIsLeftToTheUser) {
    ManualClock clock{now()};
    keep(goods.articles(3));
    // Fails a single request and records nothing, so the next attempt finds no trace of the entry
    // and may send it again: two requests, one arrival.
    service.failWith(502, enterLine(), 1);
    EXPECT_EQ(send(), 0);
    clock.advance(60s);
    EXPECT_EQ(send(), 1);
    EXPECT_EQ(service.countRequests(enterLine()), 2);

    // Two ways to make the search inconclusive: a like entry of the same quantity and reason that
    // could be ours, or 200 later movements on top of the history.
    const std::pair<QString, QStringList> colleagues[]{{"entree", {"Arrivage", "Retrouvé"}},  // enter as many
                                                       {"sortie", QStringList(200, "Vente")}};
    for (const auto& [type, reasons] : colleagues) {
        keep(goods.articles(3));
        service.failWith(502, enterLine(), 1);
        EXPECT_EQ(send(), 0);
        for (const QString& reason : reasons) {
            // This has to be a copy: push_back may move the vector's elements, and a reference to
            // the last one would then dangle.
            server::Movement other = goods.shop.movements.back();
            other.id = goods.shop.newId(), other.type = type, other.reason = reason;
            goods.shop.movements.push_back(other);
        }
        clock.advance(60s);
        // Neither arrived nor sent again. As a second entry might double the stock, it is marked
        // with a refusal and the user decides.
        EXPECT_EQ(send(), 0);
        ASSERT_EQ(waiting().size(), 1u) << qPrintable(type);
        EXPECT_THAT(waiting()[0].refusal.value_or("").toStdString(), HasSubstr("peut-être déjà dans le stock"));
        // The next round expects exactly one waiting entry, so this one must go.
        resultOf(removePendingEntry(providers, waiting()[0].localKey));
    }
}

TEST_F(StockEntryQueueTest, WhatTheServiceRefusesWaitsForTheUserAndHoldsUpNothing) {
    // The number of a device that is already in stock, which the service is sure to refuse.
    const QString known = std::ranges::find(goods.shop.devices, QString{"en_stock"}, &server::Device::state)->imei;
    keep(goods.phones({known}));
    keep(goods.articles(3));
    // Only one request gets this answer, yet nothing arrives: the sending stops there and doesn't
    // try the second entry, which would have gone through.
    service.failWith(429, enterLine(), 1);
    EXPECT_EQ(send(), 0) << "too many requests are no refusal";
    EXPECT_TRUE(waiting()[0].isPending());
    ManualClock clock{now()};
    clock.advance(60s);
    // Now the first entry is refused for good and the second goes out all the same, so one arrives
    // and one stays.
    EXPECT_EQ(send(), 1);
    ASSERT_EQ(waiting().size(), 1u);
    EXPECT_EQ(waiting()[0].refusal, QString("L’appareil %1 est déjà dans votre stock.").arg(known));

    const PendingStockEntry refused = waiting()[0];
    const Json corrected = goods.phones({"356938035643809"}).body;
    EXPECT_EQ(resultOf(correctPendingEntry(providers, refused.localKey, corrected)).arrived, 1);
    EXPECT_THAT(waiting(), IsEmpty());
    // The corrected entry keeps the key of the refused one, so it is still the same entry to the
    // service.
    EXPECT_EQ(jsonText(service.lastRequest(enterLine()).body["cle_locale"]), refused.localKey);
}

TEST_F(StockEntryQueueTest, AnEntryThatTheServiceFailsOnHoldsUpNoOther) {
    // With the clock standing still, the failed entry doesn't come up for another attempt while
    // the second one is entered.
    const ManualClock clock{now()};
    const auto enter = [this](const EntreeNonEnvoyee& entry) {
        const NewMovement movement{.stockId = entry.stockId, .movement = readRecord<StockMovement>(entry.body)};
        return resultOf(enterOrKeep(providers, movement, "Entrée en stock"));
    };
    // Unlike the 429 above, a 500 holds back only the entry that met it; the next one is sent in
    // the same minute.
    service.failWith(500, enterLine(), 1);
    EXPECT_FALSE(enter(goods.articles(3)));
    EXPECT_TRUE(enter(goods.articles(4))) << "nobody is told that it waits for the network";
    ASSERT_EQ(waiting().size(), 1u);
    EXPECT_EQ(waiting()[0].body["quantite"], 3);
}

TEST_F(StockEntryQueueTest, EntriesGoOutOnlyForTheirShopAndInTheNameOfTheirUser) {
    // Kept in the name of the user signed in by the fixture, and still waiting at the end of the
    // test because that user doesn't come back.
    keep(goods.articles(3));
    signIn(logins::employee);
    EXPECT_EQ(waiting().size(), 1u) << "of the same shop";
    EXPECT_EQ(send(), 0);

    signIn(logins::memberOfTwoShops);
    const std::vector<EspaceCompte> shops = providers.read(sessionProvider).session->espaces;
    ASSERT_EQ(shops.size(), 2u);
    setActiveSpace(providers, goods.shop.id);
    keep(goods.articles(4));
    // The check for two spaces above guarantees that there is another one to find.
    const auto other = std::ranges::find_if(shops, [&](auto& shop) { return shop.boutiqueId != goods.shop.id; });
    setActiveSpace(providers, other->boutiqueId);
    EXPECT_THAT(waiting(), IsEmpty());
    EXPECT_EQ(send(), 0);
    EXPECT_EQ(service.countRequests(enterLine()), 0);
    setActiveSpace(providers, goods.shop.id);
    // Two entries wait for this shop, but only the one of 4 was typed by the present user. The one
    // of 3 stays.
    EXPECT_EQ(send(), 1);
    EXPECT_EQ(waiting().size(), 1u);
}

TEST_F(StockEntryQueueTest, AnotherShopSaysNothingOfAnEntryThatIsLookedFor) {
    ManualClock clock{now()};
    signIn(logins::memberOfTwoShops);
    setActiveSpace(providers, goods.shop.id);
    keep(goods.articles(3));
    // Leaves the entry in doubt, so the next sending has to look for it before it may send it
    // again.
    service.failWith(502, enterLine(), 1);
    EXPECT_EQ(send(), 0);
    Task<SentEntries> sending = sendPendingEntries(providers);
    for (int step = 0; step < 4; ++step) resultOf(countEntriesOf(providers, 0));  // until it waits to be looked for
    // The sending wakes up in a shop whose movements can't contain the entry. It must not conclude
    // from them that the entry is missing or unclear.
    setActiveSpace(providers, service.world().shops[1].id);
    clock.advance(60s);
    EXPECT_EQ(resultOf(std::move(sending)).arrived, 0);
    setActiveSpace(providers, goods.shop.id);
    // Still pending and not refused: back in its own shop, the entry is simply sent.
    EXPECT_TRUE(waiting().at(0).isPending());
    EXPECT_EQ(send(), 1);
}

TEST_F(StockEntryQueueTest, WhoeverHasGoneToAnotherShopHasItsEntriesSentAsWell) {
    signIn(logins::memberOfTwoShops);
    resultOf(switchSpace(providers, goods.shop.id));
    keep(goods.articles(3));
    service.holdBack(enterLine());
    Providers click = providers;
    click.claim();
    Task<SentEntries> sending = sendPendingEntries(click);
    EXPECT_TRUE(QTest::qWaitFor([&] { return service.countRequests(enterLine()) == 1; }, 20'000));
    // The first entry is still held back by the service while the user changes shop and keeps an
    // entry there.
    const Goods others{service.world().shops[1]};
    resultOf(switchSpace(providers, others.shop.id));
    keep(others.articles(3));
    service.letGo();
    // One sending delivers both: after the answer for the first shop it goes on with the shop that
    // is active by then.
    EXPECT_EQ(resultOf(std::move(sending)).arrived, 2);
}

TEST_F(StockEntryQueueTest, WhatCannotBeUnderstoodInItsFileIsLeftOut) {
    const struct {
        const char* content;
        size_t understood;
    } cases[]{
        {R"([{"id":"1","stock_id":3,"corps":{},"date":"2026-03-02T09:30:00Z"},{"id":"2","stock_id":3,"corps":{}}])", 1},
        {R"([7,{"id":"1","stock_id":3,"corps":{},"date":"hier"}])", 0},
        {R"([{"id":"1","stock_id":3,"corps":{},"date":"2026-03-02","utilisateur_id":"x"}])", 0},
        {R"({"id":"1"})", 0},
        {"[{", 0},
    };
    for (const auto& [content, understood] : cases) {
        QDir{}.mkpath(supportFolder());
        QFile file{path};
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(content);
        // Closing writes out what is buffered; before that the reader might find an empty file.
        file.close();
        const StockEntryFile entryFile{path};
        const PendingStockEntries entries = entryFile.read();
        EXPECT_EQ(entries.size(), understood) << content;
        // The sound entry has no label in the file, so it gets the usual one.
        if (!entries.empty()) EXPECT_EQ(entries[0].label, "Entrée en stock");

        // The first call sets the damaged file aside and leaves only what was understood, so the
        // second finds nothing to repair.
        EXPECT_TRUE(entryFile.repair());
        EXPECT_FALSE(entryFile.repair());
        EXPECT_EQ(entryFile.read().size(), understood);
        QFile aside{path + ".abime-1"};
        ASSERT_TRUE(aside.open(QFile::ReadOnly));
        EXPECT_EQ(aside.readAll(), content) << "as it was";
        // The next case expects the same name with a 1, which has to be free again.
        aside.remove();
    }
}

TEST_F(StockEntryQueueTest, OneThatIsBeingSavedIsNotedForWhoeverStartsTheProgramAgain) {
    // A missing file counts as not noted, the same as one without the request.
    const auto isNoted = [] {
        QFile notes{supportFolder() + "/sans_reponse.json"};
        return notes.open(QFile::ReadOnly) && notes.readAll().contains("/stocks");
    };
    const EntreeNonEnvoyee entry = goods.articles(3);
    service.holdBack(enterLine());
    Task<bool> saving = enterOrKeep(
        providers, {.stockId = entry.stockId, .movement = readRecord<StockMovement>(entry.body)}, "Entrée en stock");
    // The note must be there while the answer is still out, since that is when the program could
    // be closed with nobody knowing the outcome.
    EXPECT_TRUE(QTest::qWaitFor([&] { return service.countRequests(enterLine()) == 1 && isNoted(); }, 20'000));
    service.letGo();
    EXPECT_TRUE(resultOf(std::move(saving)));
    // The note may go a moment after the result is there, hence the waiting.
    EXPECT_TRUE(QTest::qWaitFor([&] { return !isNoted(); }, 20'000));
}

TEST_F(StockEntryQueueTest, WhatCanNotBeKeptOnTheComputerIsRecordedAtOnce) {
    QDir{}.mkpath(path);  // something else lies where the file should
    const qint64 before = goods.entered();
    const EntreeNonEnvoyee entry = goods.articles(3);
    const NewMovement movement{.stockId = entry.stockId, .movement = readRecord<StockMovement>(entry.body)};
    EXPECT_TRUE(resultOf(enterOrKeep(providers, movement, "Entrée en stock")));
    // The entry went straight to the service instead of being lost with the file.
    EXPECT_EQ(goods.entered(), before + 1);
}

TEST(StockEntryFile, HoldsEveryEntryOnceHoweverOftenTheProgramIsKilled) {
    const QTemporaryDir folder{"/dev/shm/entrees-XXXXXX"};  // in memory, where a thousand times take seconds
    std::array<QProcess, 16> writers;                       // who mostly wait for the lock of one that was killed
    for (QProcess& writer : writers) {
        // The distance from the first element is the writer's index, 0 to 15, which gives each a
        // folder and a file of its own.
        const QString file = folder.filePath(QString{"%1/entrees.json"}.arg(&writer - writers.data()));
        writer.start(QCoreApplication::applicationDirPath() + "/killed_writer", {file, "64"});
    }
    // A loop of its own, so that the writers run side by side; waiting in the loop above would run
    // them one after another.
    for (QProcess& writer : writers) {
        ASSERT_TRUE(writer.waitForFinished(100'000));
        EXPECT_EQ(writer.exitCode(), 0) << writer.readAll().toStdString();
    }
}

// --- On the screen

namespace {

struct BannerApp : ShopApp {
    // Shows just the banner and the part that sends, without the pages of the shop around them.
    BannerApp() { show(inWindow(Column{.children = {PendingEntriesBanner{}, PendingEntriesSending{}}})); }
    void keep(const EntreeNonEnvoyee& entry, const QString& label) { resultOf(keepEntry(providers(), entry, label)); }

    Goods goods{service.world().shops.front()};
};

}  // namespace

TEST(PendingEntries, AreShownAndSentByThemselvesWhenTheConnectionIsBack) {
    BannerApp app;
    app.keep(app.goods.articles(3), "Étui · 3 appareils");
    EXPECT_TRUE(app.shows("1 entrée en attente d’envoi"));
    EXPECT_TRUE(app.shows("Elle partira seule au retour du réseau."));
    // Failing this GET is enough to stop the sending, so the service is asked for the stocks
    // before an entry is posted.
    app.service.failWith(429, "GET /stocks", 1);
    app.tap("Envoyer");
    EXPECT_TRUE(app.shows("Tolvi ne l’accepte pas pour l’instant : nouvel essai dans une minute."));
    app.service.dropConnection();
    app.tap("Envoyer");
    EXPECT_TRUE(app.shows("Toujours pas de réseau : nouvel essai dans une minute."));
    app.service.behave();
    // The lambda captures nothing and takes its providers by value: the coroutine keeps a copy of
    // its parameters, while captures would be gone with the temporary lambda.
    start([](Providers providers) -> Task<void> {
        co_await providers.read(apiClientProvider).getJson("/stocks");  // any answer tells that the line is back
    }(app.providers()));
    // Nobody has tapped since the connection came back; the answer to an unrelated request set the
    // sending off.
    EXPECT_TRUE(app.hides("1 entrée en attente d’envoi"));
}

TEST(PendingEntries, ARefusedOneIsCorrectedOrDeleted) {
    BannerApp app;
    const QString known = std::ranges::find(app.goods.shop.devices, QString{"en_stock"}, &server::Device::state)->imei;
    // One number is already in stock and one is new, so the entry as a whole is refused and can be
    // saved by removing the first.
    EntreeNonEnvoyee entry = app.goods.phones({known, "356938035643809"});
    app.keep(entry, "Oriva 12 · 2 appareils");
    app.tap("Envoyer");
    EXPECT_TRUE(app.shows("1 refusée par Tolvi : à corriger"));
    EXPECT_TRUE(app.shows("Aucune entrée en attente d’envoi"));
    app.tap("Voir");
    EXPECT_TRUE(app.shows("…2 IMEI"));
    app.tap("Corriger");
    app.type("Quantité", "1");
    app.tap("Renvoyer");
    // Told by the form itself: this tap sends nothing, as the count of requests further down
    // confirms.
    EXPECT_TRUE(app.shows("2 numéros pour 1 appareil(s) : retirez-en ou augmentez la quantité."));
    app.tap("Retirer " + known);
    // One number is left for a quantity of 1, so removing the other must not lower it to 0.
    EXPECT_EQ(app.valueOf("Quantité"), "1");
    app.tap("Renvoyer");
    EXPECT_TRUE(app.shows("1 entrée envoyée."));
    EXPECT_TRUE(app.shows("Tout est parti : rien n’attend sur cet appareil."));

    app.keep(app.goods.phones({known}), "Oriva 12 · 1 appareil");
    app.tap("Envoyer maintenant");
    app.tap("Corriger");
    app.tap("Retirer " + known);
    app.tap("Abandonner l’entrée");
    EXPECT_TRUE(app.shows("Tout est parti : rien n’attend sur cet appareil."));
    // The refused entry, its corrected version and the second refused one. The entry that lost its
    // only number was given up without a request.
    EXPECT_EQ(app.service.countRequests("POST /stocks"), 3) << "nothing comes in without its number";

    app.service.dropConnection();
    app.keep(app.goods.articles(3), "Étui · 3 appareils");
    app.tap("Supprimer");
    // The entry was never tried, so it is certain that deleting it loses it.
    EXPECT_TRUE(app.shows("Étui · 3 appareils ne sera jamais envoyée. Il faudra la saisir à nouveau."));
    app.tap("Annuler");
    app.service.behave();
    // Reading works again and only the posting fails, so this time the entry is really tried and
    // its outcome is in doubt.
    app.service.dropConnection("POST /stocks");
    app.tap("Envoyer maintenant");
    EXPECT_TRUE(app.shows("Toujours pas de réseau : nouvel essai dans une minute."));
    app.tap("Supprimer");
    // After an attempt the question has to warn of the opposite: the entry may have been recorded.
    // The first tap asks, the second confirms.
    EXPECT_TRUE(app.shows("…Étui · 3 appareils est peut-être déjà dans le stock. …"));
    app.tap("Supprimer");
    EXPECT_TRUE(app.shows("Tout est parti : rien n’attend sur cet appareil."));
}

TEST(PendingEntries, ThatAreRefusedLaterAreToldWhereverTheirUserIs) {
    ShopApp app;
    Goods goods{app.service.world().shops.front()};
    const QString known = std::ranges::find(goods.shop.devices, QString{"en_stock"}, &server::Device::state)->imei;
    app.service.dropConnection();
    // Kept while nothing can be sent, so its refusal comes later, when the user is on a page that
    // has nothing to do with stock.
    resultOf(keepEntry(app.providers(), goods.phones({known}), "Oriva 12 · 1 appareil"));
    app.open("/clients");
    EXPECT_TRUE(app.shows("Réessayer"));
    app.service.behave();
    // Loading the clients again is the first request to be answered, and that sends the entry.
    app.tap("Réessayer");
    app.tap("Voir");
    EXPECT_TRUE(app.shows("1 refusée par Tolvi : à corriger"));
}

TEST(PendingEntries, ThatWereDamagedAreMissed) {
    // Starts signed out, because the damaged file has to be there before the user comes in.
    ShopApp app{ShopApp::nobody};
    saveFile(supportFolder() + "/entrees_stock_en_attente.json", "[{");
    app.signIn();
    EXPECT_TRUE(app.shows("Des entrées de stock en attente sont illisibles"));
}

TEST(PendingEntries, BelongToWhoeverTypedThem) {
    ShopApp app;
    const Goods goods{app.service.world().shops.front()};
    app.open("/stock");
    // Only the posting is cut, so the stock page and the signing in below still work.
    app.service.dropConnection("POST /stocks");
    resultOf(keepEntry(app.providers(), goods.articles(3), "Étui · 3 appareils"));
    EXPECT_TRUE(app.shows("Elle partira seule au retour du réseau."));
    start(signOut(app.providers()));
    EXPECT_TRUE(app.shows("1 entrée de stock en attente d’envoi"));
    // The entry outlives the signing out. A colleague of the same shop sees it and who typed it,
    // but can neither send nor delete it.
    app.signIn(logins::employee);
    app.open("/stock");
    EXPECT_TRUE(app.shows("Saisi par Moussa Ndoye, dont l’envoi attend la connexion ici."));
    EXPECT_TRUE(app.hides("Envoyer"));
    app.tap("Voir");
    EXPECT_TRUE(app.shows("Saisie par Moussa Ndoye …"));
    EXPECT_TRUE(app.hides("Supprimer"));
}
