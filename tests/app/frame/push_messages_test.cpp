/*
 * Plays the system's side of push messages and follows them into the program. The fake channels
 * answer its questions about permission, token and opening message, while tell sends it events as
 * the system would. Both must be in place before the app is made, because it asks as soon as
 * someone is signed in.
 */
#include "app/core/session.h"
#include "engine/channels/channel_names.h"
#include "tests/support/shop_app.h"

using namespace testing;

namespace {

struct PushMessages : Test {
    PushMessages() {
        answerChannel(pushChannel, [this](const QString& method, const Json&, const Reply& reply) {
            if (method == u"requestPermission") ++askedFor;
            // The token is always “first”, hasOpened follows the field and every other method gets
            // true.
            reply.success(method == u"token" ? Json("first") : Json(method != u"hasOpened" || hasOpened));
        });
        answerChannel(notificationsChannel, [this](const QString& method, const Json& arguments, const Reply& reply) {
            if (method == u"schedule") notices.push_back(arguments);
            reply.success();
        });
    }
    ~PushMessages() override {
        for (const char* channel : {pushChannel, notificationsChannel}) answerChannel(channel, {});
    }
    static bool tell(const QString& event, const Json& told = Json::object()) {
        bool isHeard = false;
        // The answer has to come before callChannel returns, because isHeard is a local taken by
        // reference.
        callChannel(pushEventsChannel, event, told, [&](const Json&, const auto& failure) { isHeard = !failure; });
        return isHeard;
    }

    int askedFor = 0;
    bool hasOpened = false;
    std::vector<Json> notices;
};

}  // namespace

TEST_F(PushMessages, ReachWhoeverIsSignedIn) {
    ShopApp app{ShopApp::nobody};
    // With nobody signed in the event finds no listener, so tell gives false.
    EXPECT_FALSE(tell("opened"));
    app.signIn();
    const auto isTold = [&](const char* token) {
        return app.waitUntil([&] {
            return app.service.countRequests("PUT /profil") > 0 &&
                   app.service.lastRequest("PUT /profil").body == Json{{"token_fcm", token}};
        });
    };
    EXPECT_TRUE(isTold("first"));
    EXPECT_TRUE(app.waitForAnswers());
    EXPECT_TRUE(tell("tokenChanged", {{"token", "second"}}));
    EXPECT_TRUE(isTold("second"));

    // A message without title and text makes no notice, which is why exactly one is expected after
    // the two.
    tell("received", {{"title", nullptr}, {"text", nullptr}});
    tell("received", {{"title", "Nouvelle commande"}, {"text", "2 × Galaxy A15"}});
    EXPECT_TRUE(app.waitUntil([&] { return notices.size() == 1; }));
    EXPECT_EQ(notices[0]["title"], "Nouvelle commande");
    EXPECT_LT(notices[0]["id"], 0);
    EXPECT_EQ(app.location(), "/tableau-de-bord");
    tell("opened");
    EXPECT_EQ(app.location(), "/notifications");

    start(signOut(app.providers()));
    // The listener goes with the session, but not necessarily at once.
    EXPECT_TRUE(app.waitUntil([&] { return !tell("opened"); }));
    app.signIn(logins::employee);
    // Permission is asked for at each sign-in: once for the owner, once for the employee.
    EXPECT_TRUE(app.waitUntil([&] { return askedFor == 2; }));
}

TEST_F(PushMessages, LeadToTheNotificationsWhenOneHasStartedTheProgram) {
    // Set before the app exists, since the program asks for it while it starts.
    hasOpened = true;
    ShopApp app;
    EXPECT_TRUE(app.waitUntil([&] { return app.location() == "/notifications"; }));
}
