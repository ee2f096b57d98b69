/*
 * Checks how a session is opened, stored, refreshed and ended, and that the state in memory and
 * the record in the key store agree at the end. The key store may be slow, locked, broken or
 * changed by another window, and answers of the service may come after the user has gone. The
 * tests bring about each of these through the fixture's key store and service, often with a second
 * set of providers as another window or a later run. What matters is the order: a late answer must
 * not bring back a session that has ended or replace a newer one.
 */
#include "app/core/session.h"

#include "app/core/unanswered_writes.h"
#include "tests/app/core/core_fixture.h"
#include "tests/service/world.h"

using namespace testing;

class SessionTest : public CoreTest {
protected:
    SessionState state() const { return providers.read(sessionProvider); }
    bool isStored() const { return keyStore.texts.contains("tolvi_session"); }
};

TEST_F(SessionTest, OutlivesTheProgramAndLearnsWhatChanged) {
    SessionModel session = newSession();
    // Puts an outdated name into the record to be stored and keeps the true one for comparison
    // with what the service tells.
    const QString name = std::exchange(session.utilisateur.nom, "Ancien nom");
    storeInAdvance(session);
    EXPECT_EQ(state().session->utilisateur.nom, "Ancien nom") << "at once, before the service has answered";

    resultOf(refreshSession(providers));
    EXPECT_EQ(state().session->utilisateur.nom, name);
    EXPECT_THAT(keyStore.texts["tolvi_session"].toStdString(), HasSubstr(name.toStdString()));

    resultOf(client().getJson("/clients"));
    // Counts over the whole test so far: start, refresh and request share a single read.
    EXPECT_EQ(keyStore.calls.count("read tolvi_session"), 1) << "key stores are slow";
    const auto writes = keyStore.calls.count("write tolvi_session");
    resultOf(refreshSession(providers));
    EXPECT_EQ(keyStore.calls.count("write tolvi_session"), writes) << "nothing was new";
}

TEST_F(SessionTest, ThrowsADamagedOneAway) {
    SessionModel session = newSession();
    Json withoutToken = writeRecord(session);
    withoutToken.erase("token");
    // In turn: a text cut off in the middle, a list instead of an object, a record without its
    // token, and a number too large for a double. Each must be removed, or it would fail again at
    // every start.
    for (const QString& text : {QString{"{\"token\":\"" + session.token}, QString{"[]"}, jsonText(withoutToken),
                                QString{R"({"token":"a","boutique_active":1e999})"}}) {
        keyStore.texts["tolvi_session"] = text;
        // Without this the provider would keep its earlier result and not look at the new text.
        providers.invalidate(storedSessionProvider);
        EXPECT_FALSE(resultOf(loadStoredSession(providers))) << qPrintable(text);
        EXPECT_FALSE(isStored()) << qPrintable(text);
        EXPECT_EQ(state(), SessionState{});
    }
}

TEST_F(SessionTest, ASlowKeyStoreDoesNotHoldUpTheStart) {
    ManualClock clock;
    storeInAdvance(newSession());
    keyStore.isLocked = true;
    EXPECT_TRUE(state().isLoading);
    // After three seconds the program goes on as if nobody were signed in, but the read is still
    // waiting and takes effect once the store opens.
    clock.advance(3s);
    EXPECT_EQ(state(), SessionState{});
    keyStore.unlock();
    EXPECT_TRUE(isSignedIn()) << "late, but still right";
}

TEST_F(SessionTest, WhatALockedKeyStoreStillHoldsIsNeverTaken) {
    ManualClock clock;
    const SessionModel owner = newSession(), employee = newSession(logins::employee);
    const auto come = [&](const Providers& run) {
        // Started without waiting for its end, since the locked store doesn't answer.
        start(openSession(run, employee));
        clock.advance(3s);
        EXPECT_EQ(run.read(sessionProvider).session, employee) << "whatever the key store does";
    };
    const auto comeAndGo = [&](const Providers& run) {
        come(run);
        endSession(run);
    };
    const auto go = [&](const Providers& run) {
        // The owner appears as soon as the store opens. It is locked again before the session
        // ends, so the deletion has to wait.
        keyStore.unlock();
        EXPECT_EQ(run.read(sessionProvider).session, owner);
        keyStore.isLocked = true;
        endSession(run);
    };
    // Each event comes twice: once the program is killed before the store opens, once the waiting
    // calls still get through. The owner's old record may return in neither, only in the last row,
    // where nothing happened.
    const struct {
        const char* what;
        std::function<void(const Providers&)> happens;
        bool isKilled;
        std::optional<SessionModel> next;
    } cases[]{{"somebody else came", come, true, {}},
              {"and the store was unlocked", come, false, employee},
              {"came and went", comeAndGo, true, {}},
              {"and the store was unlocked", comeAndGo, false, {}},
              {"the owner went", go, true, {}},
              {"and the store was unlocked", go, false, {}},
              {"nothing", [](const Providers&) {}, true, owner}};
    for (const auto& each : cases) {
        storeInAdvance(owner);
        keyStore.isLocked = true;
        const Providers run, nextRun;
        run.read(sessionProvider);
        clock.advance(3s);
        each.happens(run);
        // Drops the calls still waiting, so unlocking no longer carries them out.
        if (each.isKilled) keyStore.forgetAsked();
        keyStore.unlock();
        run.close();
        EXPECT_EQ(resultOf(loadStoredSession(nextRun)), each.next) << each.what;
        EXPECT_EQ(isStored(), each.next.has_value()) << each.what;
        nextRun.close();
    }
}

TEST_F(SessionTest, EndsOnceHoweverManyRequestsAreRefused) {
    signIn();
    setActiveSpace(providers, 12);
    service.endAllSessions();
    std::vector<Task<Json>> tasks;
    // All five are sent before the first is awaited, so the refusals meet one and the same
    // session, which must be deleted and announced only once.
    for (int i = 0; i < 5; ++i) tasks.push_back(client().post("/clients"));
    for (auto& task : tasks) EXPECT_THROW(resultOf(std::move(task)), ApiException);

    EXPECT_FALSE(isSignedIn());
    EXPECT_EQ(keyStore.calls.count("delete tolvi_session"), 1);
    EXPECT_EQ(keyStore.texts, (std::map<QString, QString>{})) << "the shop goes, too";
    EXPECT_EQ(providers.read(sessionMessageProvider), "Votre session a expiré. Reconnectez-vous pour continuer.");
}

TEST_F(SessionTest, SurvivesTheRefusalOfAnOlderToken) {
    signIn();
    service.refuseToken("POST /clients");
    service.holdBack("POST /clients");
    // Sent with the owner's token, but refused only after the employee has signed in. The refusal
    // concerns the old token and must leave the new session alone.
    Task<Json> late = client().post("/clients");
    signIn(logins::employee);
    service.letGo();
    EXPECT_THROW(resultOf(std::move(late)), ApiException);
    EXPECT_TRUE(isSignedIn());
    EXPECT_TRUE(isStored());
}

TEST_F(SessionTest, GoesOnWithTheOneThatAnotherWindowHasStored) {
    signIn();
    const qint64 shop = state().session->espaces.front().boutiqueId;
    setActiveSpace(providers, shop);
    service.endAllSessions();
    const SessionModel newer = newSession();  // as after another choice of the code
    // Changes only the key store; the running program still holds the token that has just ended.
    // Its next request is refused, finds the newer record of the same user and succeeds with that.
    storeInAdvance(newer);
    resultOf(client().post("/clients", {{"nom", "Awa"}}));
    EXPECT_EQ(state().session, newer);
    EXPECT_TRUE(isStored());
    EXPECT_EQ(providers.read(activeSpaceIdProvider), shop);

    service.endAllSessions();
    // Now the stored record is another user's. This window's session ends, but the record stays,
    // since it belongs to the other window.
    storeInAdvance(newSession(logins::employee));
    EXPECT_THROW(resultOf(client().post("/clients", {{"nom", "Modou"}})), ApiException);
    EXPECT_FALSE(isSignedIn()) << "nobody goes on in another one's name";
    EXPECT_TRUE(isStored());
}

TEST_F(SessionTest, WhoSignsOutWithoutALineHasSignedOutInEveryWindow) {
    signIn();
    const Providers otherWindow;
    EXPECT_TRUE(resultOf(loadStoredSession(otherWindow)));
    service.dropConnection();
    // The service can't be told, so the other window learns of it only from the key store, at its
    // next refresh.
    resultOf(signOut(providers));
    service.behave();
    resultOf(refreshSession(otherWindow));
    EXPECT_FALSE(otherWindow.read(sessionProvider).session);
    EXPECT_FALSE(isStored());
    otherWindow.close();
}

TEST_F(SessionTest, StaysInItsShopWhenAnotherOpens) {
    signIn(logins::employee);
    const auto shop = state().session->boutiqueActive;
    auto& jobs = service.world().accountCalled(logins::employee.phone)->memberships;
    // Put in front, so that a program that simply took the first shop in the list would change
    // shops here.
    jobs.insert(jobs.begin(), {service.world().shops[1].id, "gerant"});
    resultOf(refreshSession(providers));
    EXPECT_EQ(state().session->espaces.size(), 2u);
    EXPECT_EQ(state().session->boutiqueActive, shop);
    EXPECT_EQ(providers.read(activeSpaceIdProvider), shop) << "nothing is left to choose";
}

TEST_F(SessionTest, OpensTheSameShopBeforeItIsChosenAsAfter) {
    signIn();
    // Before a choice the key goes by the shop that the session names, afterwards by the chosen
    // one; for the same shop both must be equal.
    const QString key = ownKey(providers, "/ventes");
    setActiveSpace(providers, state().session->boutiqueActive);
    EXPECT_EQ(ownKey(providers, "/ventes"), key) << "what was lost there is found again";
}

TEST_F(SessionTest, SomethingLostInOneShopIsLookedForThereButMessagesAreTheUsersOwn) {
    signIn();
    const QString sale = ownKey(providers, "/ventes"), message = ownKey(providers, "/messagerie/conversations/2");
    setActiveSpace(providers, 999);
    EXPECT_NE(ownKey(providers, "/ventes"), sale);
    EXPECT_EQ(ownKey(providers, "/messagerie/conversations/2"), message);
}

TEST_F(SessionTest, WhoSignsOutDuringARefreshStaysOut) {
    signIn();
    service.holdBack("GET /auth/moi");
    Task<void> refresh = refreshSession(providers);
    // The answer is still held back, so the refresh ends after the session has. It must not store
    // the session again.
    endSession(providers);
    service.letGo();
    resultOf(std::move(refresh));
    EXPECT_FALSE(isSignedIn());
    EXPECT_FALSE(isStored());
}

TEST_F(SessionTest, NobodyIsSignedInWhomTheKeyStoreRefuses) {
    keyStore.isBroken = true;
    EXPECT_THROW(signIn(), ChannelFailure);
    EXPECT_FALSE(isSignedIn());
    // Still zero: the failed attempt did not even count as a change of session.
    EXPECT_EQ(providers.read(sessionRevisionProvider), 0);
}
