#include "tests/app/frame/frame_fixture.h"

#include <QNetworkAccessManager>
#include <QNetworkReply>

#include "app/frame/http_transport.h"
#include "engine/channels/channel_names.h"

namespace {

QString logged;

void log(QtMsgType, const QMessageLogContext&, const QString& text) { logged += text + '\n'; }

}  // namespace

FakeKeyStore::FakeKeyStore() {
    answerChannel(keyStoreChannel, [this](const QString& method, const Json& arguments, Reply reply) {
        const auto key = jsonAt(arguments, "key").get<QString>();
        calls += method + ' ' + key;
        if (isBroken) return reply.failure("broken", "the key store is broken");
        if (method == u"write") texts[key] = jsonAt(arguments, "value").get<QString>();
        if (method == u"delete") texts.erase(key);
        const Json value = method == u"read" && texts.contains(key) ? Json(texts[key]) : Json{};
        held_.push_back([reply, value] { reply.success(value); });
        if (!isSilent) speak();
    });
}

FakeKeyStore::~FakeKeyStore() { answerChannel(keyStoreChannel, {}); }

void FakeKeyStore::speak() {
    isSilent = false;
    for (const auto& answer : std::exchange(held_, {})) answer();
}

FrameTest::FrameTest() {
    logged.clear();
    qInstallMessageHandler(log);
    qputenv("XDG_DATA_HOME", folder.path().toUtf8());
    qputenv("TOLVI_API_BASE_URL", service.url().toUtf8());
}

FrameTest::~FrameTest() {
    for (QNetworkReply* reply : networkManager().findChildren<QNetworkReply*>()) reply->abort();
    providers.close();
    qunsetenv("TOLVI_API_BASE_URL");
    qInstallMessageHandler(nullptr);
    for (const QString& token : tokens_) EXPECT_FALSE(logged.contains(token)) << qPrintable(logged);
}

SessionModel FrameTest::newSession(const Login& login) {
    const auto session = readRecord<SessionModel>(service.signIn(login));
    tokens_ += session.token;
    return session;
}
