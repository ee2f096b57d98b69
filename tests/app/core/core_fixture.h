#pragma once

#include <gmock/gmock.h>

#include "app/core/api_client.h"
#include "app/core/session.h"
#include "app/core/startup_values.h"
#include "tests/result_of.h"
#include "tests/support/surroundings.h"

// The services under every screen. In the end no token may have reached the log.
class CoreTest : public testing::Test, protected Surroundings {
protected:
    CoreTest();
    ~CoreTest() override;

    ApiClient client() const { return providers.read(apiClientProvider); }
    SessionModel newSession(const Login& login = logins::owner);
    void signIn(const Login& login = logins::owner) { resultOf(openSession(providers, newSession(login))); }
    bool isSignedIn() const { return providers.read(sessionProvider).session.has_value(); }

private:
    QStringList tokens_;
};

// The message for the user when it fails; empty when it works.
template <class T>
QString failureOf(Task<T> task) {
    try {
        resultOf(std::move(task));
    } catch (const ApiException& failure) {
        return failure.message;
    }
    return {};
}
