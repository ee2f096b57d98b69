#pragma once

#include <gmock/gmock.h>

#include "app/frame/api_client.h"
#include "app/frame/session.h"
#include "app/frame/startup_values.h"
#include "tests/result_of.h"
#include "tests/support/surroundings.h"

// The services under every screen. In the end no token may have reached the log.
class FrameTest : public testing::Test, protected Surroundings {
protected:
    FrameTest();
    ~FrameTest() override;

    ApiClient client() const { return providers.read(apiClientProvider); }
    SessionModel newSession(const Login& login = logins::owner);
    void signIn(const Login& login = logins::owner) { resultOf(openSession(providers, newSession(login))); }
    bool isSignedIn() const { return providers.read(sessionProvider).session.has_value(); }

private:
    QStringList tokens_;
};
