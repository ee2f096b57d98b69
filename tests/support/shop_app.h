#pragma once

#include "tests/support/surroundings.h"
#include "tests/support/test_app.h"

// The whole program in a window, past its start screen:
//     ShopApp app;
//     app.open("/dettes");
//     app.tap("Awa Diop");
//     ...
//     EXPECT_EQ(app.sent("POST /dettes/7/regler").body["montant"], 25000);
class ShopApp : private Surroundings, public TestApp {
public:
    static constexpr std::optional<Login> nobody = std::nullopt;

    explicit ShopApp(std::optional<Login> user = logins::owner, QSize size = {1280, 800});
    ~ShopApp();

    void signIn(const Login& user = logins::owner);
    void open(const QString& location);
    void openClosed(const QString& location);  // a page that the program leads nobody to yet
    QString location() const;

    // Waits until the program has all its answers. A test that changes the service's facts, as another user would,
    // does so first: the program would get them half before, half after.
    bool waitForAnswers();

    // Waits for the request that begins so, or for so many of them, and gives the last.
    const ReceivedRequest& sent(const QString& line, int times = 1);

    // The line is lost as soon as the request has arrived that `save` sends: nothing can be read.
    void loseLineAfter(const QString& line, const std::function<void()>& save);

    using Surroundings::isAllAnswered;
    using Surroundings::keyStore;
    using Surroundings::pass;
    using Surroundings::service;
    using TestApp::providers;
};
