#include "tests/support/surroundings.h"

#include <QCoreApplication>
#include <QNetworkReply>

#include "engine/channels/channel_names.h"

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

Surroundings::Surroundings() {
    qputenv("XDG_DATA_HOME", folder.path().toUtf8());
    qputenv("TOLVI_API_BASE_URL", service.url().toUtf8());
}

Surroundings::~Surroundings() {
    for (QNetworkReply* reply : qApp->findChildren<QNetworkReply*>()) reply->abort();
    providers.close();
    qunsetenv("TOLVI_API_BASE_URL");
}

bool Surroundings::isAllAnswered() { return qApp->findChildren<QNetworkReply*>().isEmpty(); }

SessionModel Surroundings::newSession(const Login& login) { return readRecord<SessionModel>(service.signIn(login)); }

void Surroundings::storeInAdvance(const SessionModel& session) {
    keyStore.texts["tolvi_session"] = jsonText(writeRecord(session));
}
