/*
 * Sends every request for a stored text over the platform's key store channel through askKeyStore,
 * whose failures reach the callers, except that storedTextOrNone turns them into none and keepText
 * starts its task without awaiting it.
 */
#include "app/core/secure_storage.h"

#include "engine/channels/channel_names.h"
#include "engine/timeout.h"

// A key store may first ask for its password. When it never answers, callers must still go on.
constexpr Millis patience = 60s;

static Task<Json> askKeyStore(QString method, Json arguments) {
    // None here means that the time ran out; thrown as a ChannelFailure, silence is handled like
    // any other failure of the channel.
    auto answer = co_await withTimeout(patience, askPlatform(keyStoreChannel, method, arguments));
    if (!answer) throw ChannelFailure{notAvailable, "the key store does not answer"};
    co_return *std::move(answer);
}

Task<std::optional<QString>> readStoredText(QString key) {
    const Json text = co_await askKeyStore("read", {{"key", key}});
    // Any answer that isn't a string, null included, counts as no text.
    if (!text.is_string()) co_return std::nullopt;
    co_return text.get<QString>();
}

Task<void> writeStoredText(QString key, QString text) {
    co_await askKeyStore("write", {{"key", key}, {"value", text}});
}

Task<void> deleteStoredText(QString key) { co_await askKeyStore("delete", {{"key", key}}); }

Task<std::optional<QString>> storedTextOrNone(QString key) {
    try {
        co_return co_await readStoredText(key);
    } catch (const ChannelFailure&) {
        co_return std::nullopt;
    }
}

void keepText(const QString& key, const std::optional<QString>& text) {
    start(text ? writeStoredText(key, *text) : deleteStoredText(key), "Réglage non enregistré : ");
}
