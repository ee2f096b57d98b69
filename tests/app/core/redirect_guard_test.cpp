/*
 * Checks where a user lands who asks for a location, given the state of the start, the session,
 * the role, the modules and the chosen shop. The guard is asked directly through settled(), so no
 * page is built. It first holds everything at the start screen until the session is known and the
 * start-up time is over; then it sends strangers to sign in and users to the nearest place open to
 * them. Most tests open the start-up gate at once to skip the waiting.
 */
#include "app/core/redirect_guard.h"

#include "app/core/navigation.h"
#include "tests/app/core/core_fixture.h"

using namespace testing;

class RedirectGuardTest : public CoreTest {
protected:
    // Gives the gate its value by hand, so that no start-up time has to pass.
    void openGate() {
        providers.read(startupGate);
        providers.setData(startupGate, {});
    }
    QString settled(const QString& location) { return redirectedLocation(providers, location); }

    ManualClock clock;
};

TEST_F(RedirectGuardTest, HoldsTheStartScreenAndThenShowsWhatWasAskedFor) {
    storeInAdvance(newSession());
    keyStore.isLocked = true;
    providers.read(startupGate);
    EXPECT_EQ(settled("/notifications"), "/demarrage") << "the session isn't known yet";
    keyStore.unlock();
    // The start screen stands for 2420 ms even if the session is known earlier: one millisecond
    // before the end it still holds.
    clock.advance(2419ms);
    EXPECT_EQ(settled("/imei?numero=356938035643809"), "/demarrage");
    EXPECT_EQ(settled("/stock"), "/demarrage");
    clock.advance(1ms);
    // /notifications was asked for while the session was unknown and isn't remembered. Of the two
    // locations asked for since, the earlier one is opened, with its query intact.
    EXPECT_EQ(settled("/demarrage"), "/imei?numero=356938035643809") << "the first way counts";
    EXPECT_EQ(settled("/demarrage"), "/tableau-de-bord") << "once";
}

TEST_F(RedirectGuardTest, LetsNobodyInWithoutASession) {
    openGate();
    for (const char* open : {"/connexion", "/inscription", "/bienvenue", "/conditions"}) EXPECT_EQ(settled(open), open);
    for (const char* closed : {"/", "/demarrage", "/stock", "/compte/mot-de-passe", "/fil"})
        EXPECT_EQ(settled(closed), "/connexion") << closed;
}

TEST_F(RedirectGuardTest, LeadsEachUserToWhereTheyMayGo) {
    openGate();
    // The newcomer must change the password before anything else, so even /conditions, open to
    // strangers, leads there. With two shops and none chosen, the way leads to the choice of a
    // shop.
    const struct {
        Login user;
        const char *asked, *shown;
    } cases[]{{logins::owner, "/connexion", "/tableau-de-bord"},
              {logins::owner, "/", "/tableau-de-bord"},
              {logins::owner, "/conditions", "/conditions"},
              {logins::owner, "/stock/42", "/stock/42"},
              {logins::owner, "/fil/7", "/tableau-de-bord"},
              {logins::owner, "/admin/comptes", "/tableau-de-bord"},
              {logins::employee, "/stock/42", "/stock/42"},
              {logins::employee, "/dettes/nouvelle", "/tableau-de-bord"},
              {logins::employee, "/equipe", "/tableau-de-bord"},
              {logins::administrator, "/admin/comptes", "/admin/comptes"},
              {logins::administrator, "/imei?numero=1", "/imei?numero=1"},
              {logins::newcomer, "/tableau-de-bord", "/compte/mot-de-passe"},
              {logins::newcomer, "/conditions", "/compte/mot-de-passe"},
              {logins::memberOfTwoShops, "/ventes", "/espaces"}};
    for (const auto& [user, asked, shown] : cases) {
        signIn(user);
        EXPECT_EQ(settled(asked), shown) << user.phone << " asked for " << asked;
    }
    // The last row has left the member of two shops signed in, so only the choice was lacking.
    setActiveSpace(providers, 1);
    EXPECT_EQ(settled("/ventes"), "/ventes") << "a shop is chosen";
}

TEST_F(RedirectGuardTest, LandsAtTheCounterWhereItIsWanted) {
    openGate();
    signIn();
    setCounterViewChoice(providers, true);
    EXPECT_EQ(settled("/connexion"), "/comptoir");
    providers.set(isWideWindowProvider, false);
    EXPECT_EQ(settled("/connexion"), "/tableau-de-bord") << "a narrow window has no counter";
    providers.set(isWideWindowProvider, true);

    SessionModel session = newSession(logins::employee);
    // With stock alone this employee may not sell, which the counter needs.
    session.acces = QStringList{"stock"};
    resultOf(openSession(providers, session));
    // Chosen again for the new user, so that the dashboard can't be explained by a choice lost
    // with the old session.
    setCounterViewChoice(providers, true);
    EXPECT_EQ(settled("/connexion"), "/tableau-de-bord") << "an employee who may not sell";
    setCounterViewChoice(providers, false);
    setActiveSpace(providers, 32);
    EXPECT_EQ(settled("/connexion"), "/tableau-de-bord");
}
