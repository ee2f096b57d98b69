/*
 * Gathers what Qt logs while a test runs and fails the test at its end if the log contains a token
 * of one of the sessions that newSession made.
 */
#include "tests/app/frame/frame_fixture.h"

namespace {

QString logged;

void log(QtMsgType, const QMessageLogContext&, const QString& text) { logged += text + '\n'; }

}  // namespace

FrameTest::FrameTest() {
    logged.clear();
    qInstallMessageHandler(log);
}

FrameTest::~FrameTest() {
    qInstallMessageHandler(nullptr);
    for (const QString& token : tokens_) EXPECT_FALSE(logged.contains(token)) << qPrintable(logged);
}

SessionModel FrameTest::newSession(const Login& login) {
    const SessionModel session = Surroundings::newSession(login);
    tokens_ += session.token;
    return session;
}
