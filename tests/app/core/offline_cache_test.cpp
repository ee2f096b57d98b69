/*
 * Checks that answers once read are kept on disk and shown again while the service can't be
 * reached. Most tests go through the client: they ask once, drop the connection and ask again, and
 * the offline state tells whether and from when the shown data is. Others use a store by itself,
 * with a clock moved by hand, to try the limits of age and number. Entries belong to one session,
 * so a change of user or shop must remove them.
 */
#include "app/core/offline_cache.h"

#include <QDir>
#include <QTimer>

#include "app/core/app_settings.h"
#include "app/core/navigation.h"
#include "engine/channels/channel_names.h"
#include "tests/app/core/core_fixture.h"

using namespace testing;

class OfflineCacheTest : public CoreTest {
protected:
    // Signed in from the start, since entries belong to a session.
    OfflineCacheTest() { signIn(); }

    // Waits for the answer and hands out its "data" alone; a refusal comes out as an exception.
    Json ask(const QString& path, const Json& query = Json::object()) {
        return resultOf(client().getJson(path, query))["data"];
    }
    bool isRefused(const QString& path, const Json& query = Json::object()) {
        try {
            ask(path, query);
            return false;
        } catch (const std::runtime_error&) {
            return true;
        }
    }
    OfflineState state() const { return providers.read(offlineStateProvider); }
    QString cacheFolder() const { return supportFolder() + "/cache_hors_ligne"; }
    // An absent folder gives an empty list, just like an empty one.
    QStringList entries() const {
        const CacheRequest last{"/", Json::object(), "", ""};  // answered after all that was written before
        resultOf(providers.read(offlineCacheStoreProvider).readCacheEntry(last));
        return QDir{cacheFolder()}.entryList({"*.json"});
    }
};

TEST_F(OfflineCacheTest, AnswersFromTheLastTimeWhileTheServiceIsAway) {
    const DateTime stored = now();
    const Json debts = ask("/dettes", {{"page", 1}, {"statut", "ouvertes"}});
    EXPECT_FALSE(state().isOffline);

    service.dropConnection();
    EXPECT_EQ(ask("/dettes", {{"statut", "ouvertes"}, {"page", 1}}), debts) << "the order does not matter";
    EXPECT_TRUE(state().isOffline);
    // The date is that of the moment of storing, not of the moment of showing.
    EXPECT_FALSE(state().cacheDate->isBefore(stored));
    EXPECT_TRUE(isRefused("/dettes", {{"statut", "soldes"}})) << "that was never asked";
    EXPECT_TRUE(state().cacheDate) << "the notice still tells how old the shown data is";
    const DateTime aDayAgo = now().addDays(-1);
    // Two answers of different age are shown at the same location: the day-old date is noted
    // first, and the newer one must not replace it.
    markServedOffline(providers, aDayAgo, currentLocation(providers));
    markServedOffline(providers, now(), currentLocation(providers));
    EXPECT_EQ(state().cacheDate, aDayAgo) << "what is older stays on the page";
    providers.set(openPagesProvider, OpenPages{{{OpenPage{.location = "/clients"}}}});
    EXPECT_FALSE(state().cacheDate) << "and tells nothing of another";

    service.behave();
    // A 503 counts as an absent service, so the stored answer is shown although the connection
    // stands.
    service.failWith(503, "GET /dettes");
    EXPECT_EQ(ask("/dettes", {{"page", 1}, {"statut", "ouvertes"}}), debts);
    service.behave();
    EXPECT_TRUE(isRefused("/dettes/999")) << "a refusal is an answer";
    // The 404 came from the service itself, so the program is online again and the date is gone.
    EXPECT_EQ(state(), OfflineState{});
}

TEST_F(OfflineCacheTest, TheAnswerToAWriteIsNotReadLater) {
    const Json before = ask("/clients/1");
    // The write neither replaces nor removes what was read before: offline, the client appears as
    // in the last read, without the new telephone number.
    resultOf(client().put("/clients/1", {{"nom", "Awa Diop"}, {"telephone", "77 000 00 00"}}));
    service.dropConnection();
    EXPECT_EQ(ask("/clients/1"), before);
}

TEST_F(OfflineCacheTest, BelongsToOnePersonInOneShop) {
    const std::pair<const char*, std::function<void()>> changes[]{
        {"another shop",
         [this] {
             signIn(logins::memberOfTwoShops);
             ask("/clients");
             setActiveSpace(providers, providers.read(sessionProvider).session->espaces.back().boutiqueId);
             ask("/auth/moi");  // one that can't be entered leaves all as it was
         }},
        {"another person", [this] { signIn(logins::employee); }},
        {"nobody", [this] { endSession(providers); }},
    };
    // Each round fills the cache, makes one change and then looks twice: the request must be
    // refused, and the folder must be empty, so that old entries are deleted and not just out of
    // reach. The sign-in at the end sets up the next round.
    for (const auto& [who, change] : changes) {
        ask("/clients");
        change();
        service.dropConnection();
        EXPECT_TRUE(isRefused("/clients")) << who;
        EXPECT_EQ(entries(), QStringList{}) << who;
        service.behave();
        signIn();
    }
}

TEST_F(OfflineCacheTest, OutlivesTheProgramInTheShopThatWasChosen) {
    signIn(logins::memberOfTwoShops);
    setActiveSpace(providers, providers.read(sessionProvider).session->espaces.back().boutiqueId);
    const Json clients = ask("/clients");
    service.dropConnection();
    // The session comes at once and the other values, the chosen shop among them, 20 ms later. A
    // request sent in between must still find the entries of the chosen shop, not those of the
    // shop the session names. The text is copied now because the reply is given after this
    // function has returned.
    answerChannel(keyStoreChannel, [this](const QString&, const Json& arguments, const Reply& reply) {
        const QString key = jsonText(jsonAt(arguments, "key"));
        QTimer::singleShot(key == u"tolvi_session" ? 0 : 20, [=, text = keyStore.texts[key]] { reply.success(text); });
    });
    // A second set of providers shares the key store and the folder but no memory, like the
    // program started anew.
    const Providers nextRun;
    resultOf(refreshSession(nextRun));
    EXPECT_EQ(resultOf(nextRun.read(apiClientProvider).getJson("/clients"))["data"], clients);
    nextRun.close();
}

TEST_F(OfflineCacheTest, ReadsWhatBeganWithAByteOrderMark) {
    // The three bytes EF BB BF may precede a UTF-8 text but are no part of JSON, so they must not
    // spoil the answer when it comes or when it is read from disk.
    service.answerInstead("\xEF\xBB\xBF{\"data\":7}");
    EXPECT_EQ(ask("/clients"), 7);
    service.behave();
    service.dropConnection();
    EXPECT_EQ(ask("/clients"), 7);
}

TEST_F(OfflineCacheTest, KeepsNoSecrets) {
    ask("/auth/moi");
    // The first secret is found in spite of its capital letter, the second inside four nested
    // lists. What the request returns is of no interest here, so isRefused serves only to swallow
    // a possible exception.
    for (const char* secret : {R"({"data":{"Token":"x"}})", R"([[[[{"mot_de_passe":1}]]]])"}) {
        service.answerInstead(secret, {}, 1);
        isRefused("/clients");
    }
    // Here the secret lies in the sixth object down, beyond the depth that is searched, so the
    // answer is stored.
    service.answerInstead(R"({"a":{"b":{"c":{"d":{"e":{"secret":1}}}}}})", {}, 1);
    ask("/clients");
    EXPECT_EQ(entries().size(), 1) << "too deep to matter";
}

TEST_F(OfflineCacheTest, ForgetsAfterAWeek) {
    ManualClock clock;
    ask("/clients");
    service.dropConnection();
    // Seven days to the second is still young enough; one second more is too old, and the attempt
    // to read the entry also deletes its file.
    clock.advance(24h * 7);
    EXPECT_FALSE(isRefused("/clients"));
    clock.advance(1s);
    EXPECT_TRUE(isRefused("/clients"));
    EXPECT_EQ(entries(), QStringList{});
}

TEST(OfflineCache, IsNotEmptiedByAClockThatMayBeAhead) {
    ManualClock clock;
    const QTemporaryDir folder;
    const OfflineCacheStore store{folder.path()};
    const CacheRequest request{"/clients", Json::object(), "", ""};
    // The store is told the session before the first write, since entries of another session don't
    // stay.
    store.noteCacheSession(request.session);
    store.writeCacheEntry(request, R"({"data":[]})");
    // Longer than the week after which the test above finds its entry gone. There the service had
    // answered before; here the store is used alone and knows only the local clock.
    clock.advance(24h * 10);
    EXPECT_TRUE(resultOf(store.readCacheEntry(request))) << "no answer has told the time yet";
}

TEST_F(OfflineCacheTest, KeepsFirstPagesAndTheStockWhateverIsReadOnTheWay) {
    // Of a plain list only the first page is kept, of a stock's articles the later ones too: page
    // 12 of /clients is left out, page 12 of /stocks/31/articles is stored. A search is kept in
    // neither.
    const struct {
        const char* path;
        Json query;
        bool isKept;
    } cases[]{{"/clients", {{"page", 1}}, true},
              {"/clients", {{"page", 12}}, false},
              {"/clients", {{"q", "Awa"}, {"page", 1}}, false},
              {"/stocks/31/articles", {{"page", 12}, {"par_page", 100}}, true},
              {"/stocks/31/articles", {{"page", 1}, {"q", "Oriva"}}, false}};
    for (const auto& [path, query, isKept] : cases)
        EXPECT_EQ((CacheRequest{path, query, "", ""}.isCacheable()), isKept) << path << query;

    ManualClock clock;
    const OfflineCacheStore store{folder.filePath("cache")};
    const auto request = [](const QString& path) { return CacheRequest{path, Json::object(), "", ""}; };
    store.noteCacheSession(request("/clients").session);
    store.writeCacheEntry(request("/clients"), R"({"data":[]})");
    store.writeCacheEntry(request("/stocks/31/articles"), R"({"data":[]})");
    // 142 entries are more than the store holds. The two written first are the oldest and would go
    // first by age alone, yet they stay, and /clients/0 goes instead. The clock moves between the
    // writes so that no two clients are of the same age.
    for (int client = 0; client < 140; ++client) {
        clock.advance(1min);
        store.writeCacheEntry(request(QString{"/clients/%1"}.arg(client)), R"({"data":[]})");
    }
    EXPECT_TRUE(resultOf(store.readCacheEntry(request("/clients"))));
    EXPECT_TRUE(resultOf(store.readCacheEntry(request("/stocks/31/articles"))));
    EXPECT_FALSE(resultOf(store.readCacheEntry(request("/clients/0"))));
}

TEST_F(OfflineCacheTest, LivesWithADamagedFolder) {
    ask("/clients");
    // entries() waits for the writing to end, so there is a file to cut in half. What is left
    // can't be read and must count as no entry at all.
    QFile entry{cacheFolder() + '/' + entries().first()};
    ASSERT_TRUE(entry.open(QFile::ReadWrite) && entry.resize(entry.size() / 2));
    entry.close();
    service.dropConnection();
    EXPECT_TRUE(isRefused("/clients"));

    service.behave();
    QDir{cacheFolder()}.removeRecursively();
    // A plain file now bears the folder's name, so the folder can't be made again. Signing in and
    // reading must work without a cache.
    QFile inTheWay{cacheFolder()};
    ASSERT_TRUE(inTheWay.open(QFile::WriteOnly));
    signIn(logins::employee);
    EXPECT_FALSE(isRefused("/clients"));
}

TEST_F(OfflineCacheTest, KeepsTheNewestEntriesUnderTheirOldNames) {
    ManualClock clock;
    const OfflineCacheStore store{folder.filePath("cache")};
    const auto request = [](int page) {
        return CacheRequest{"/dettes", {{"types", {"a", "b"}}, {"q", "Awa Diop,"}, {"page", page}}, "Bearer abc", "12"};
    };
    store.noteCacheSession(request(2).session);
    // Pages 0 to 140 make 141 entries, of which the newest 120 stay: 21 to 140. Page 20 is the
    // youngest that had to go.
    for (int page = 0; page <= 140; ++page) {
        store.writeCacheEntry(request(page), R"({"data":[]})");
        clock.advance(1min);
    }
    EXPECT_FALSE(resultOf(store.readCacheEntry(request(20))));
    EXPECT_TRUE(resultOf(store.readCacheEntry(request(21))));
    EXPECT_TRUE(resultOf(store.readCacheEntry(request(140))));
    // Fixed values, because entries outlive the program: if the names were worked out differently,
    // those already on disk would no longer be found.
    EXPECT_EQ(request(2).session, "1b8a4e07");
    EXPECT_EQ(request(2).fileName(), "dettes-f494a2d5.json");
}
