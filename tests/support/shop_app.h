#pragma once

#include "tests/support/surroundings.h"
#include "tests/support/test_app.h"

// The whole program in a window, past its start screen:
//     ShopApp app;
//     app.open("/dettes");
//     app.tap("Awa Diop");
//     ...
//     EXPECT_EQ(app.service.lastRequest("POST /dettes/7/regler").body["montant"], 25000);
class ShopApp : private Surroundings, public TestApp {
public:
    static constexpr std::optional<Login> nobody = std::nullopt;

    explicit ShopApp(std::optional<Login> user = logins::owner, QSize size = {1280, 800});
    ~ShopApp();

    void signIn(const Login& user = logins::owner);
    void open(const QString& location);
    QString location() const;

    using Surroundings::isAllAnswered;
    using Surroundings::keyStore;
    using Surroundings::service;
    using TestApp::providers;
};
