/*
 * Collects everything Qt logs during a test and, when the fixture goes, fails the test if a token
 * made by newSession appears there.
 */
#include "tests/app/core/core_fixture.h"

namespace {

QString logged;

void log(QtMsgType, const QMessageLogContext&, const QString& text) { logged += text + '\n'; }

}  // namespace

CoreTest::CoreTest() {
    logged.clear();
    qInstallMessageHandler(log);
}

CoreTest::~CoreTest() {
    qInstallMessageHandler(nullptr);
    for (const QString& token : tokens_) EXPECT_FALSE(logged.contains(token)) << qPrintable(logged);
}

SessionModel CoreTest::newSession(const Login& login) {
    const SessionModel session = Surroundings::newSession(login);
    tokens_ += session.token;
    return session;
}
