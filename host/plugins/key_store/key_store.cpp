#include <QHash>

#include "engine/channels/channel_names.h"
#include "host/plugins/channel_methods.h"
#include "host/plugins/key_store/system_keys.h"
#include "host/plugins/plugins.h"

namespace {

// The system's key store, with what this run has read and written kept in memory. When the store is missing, stays
// locked or fails, the run goes on with the memory alone: nothing is ever written in the clear. As long as it works it
// is asked each time, since other windows of the program write there, too.
class KeyStore {
public:
    void read(const QString& key, const Reply& reply) {
        const auto done = [this, key, reply](bool hasWorked, const std::optional<QString>& text) {
            if (hasWorked) known_[key] = text;
            recordOutcome(hasWorked);
            const auto& answer = known_[key];
            reply.success(answer ? Json(*answer) : Json());
        };
        if (hasFailed_)
            done(false, {});
        else
            readKey(key, done);
    }

    void write(const QString& key, const std::optional<QString>& text, const Reply& reply) {
        const auto done = [this, key, text, reply](bool hasWorked) {
            known_[key] = text;
            recordOutcome(hasWorked);
            reply.success();
        };
        if (hasFailed_)
            done(false);
        else
            writeKey(key, text, done);
    }

private:
    void recordOutcome(bool hasWorked) {
        if (!hasWorked) hasFailed_ = true;
        if (!hasFailed_ || std::exchange(hasTold_, true)) return;
        tellApplication(keyStoreEventsChannel, "keptForThisRunOnly", {},
                        [this](bool wasHeard) { hasTold_ = wasHeard; });
    }

    QHash<QString, std::optional<QString>> known_;
    bool hasFailed_ = false, hasTold_ = false;
};

}  // namespace

void answerChannels(QWidget&) {
    static KeyStore store;
    const auto keyOf = [](const Json& arguments) { return arguments.at("key").get<QString>(); };
    answerMethods(
        keyStoreChannel,
        {{"read", [=](const Json& arguments, const Reply& reply) { store.read(keyOf(arguments), reply); }},
         {"write",
          [=](const Json& arguments, const Reply& reply) {
              store.write(keyOf(arguments), arguments.at("value").get<QString>(), reply);
          }},
         {"delete", [=](const Json& arguments, const Reply& reply) { store.write(keyOf(arguments), {}, reply); }}});
}
