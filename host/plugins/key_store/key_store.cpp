#include <qt6keychain/keychain.h>

#include "engine/channels/channel_names.h"
#include "host/plugins/channel_methods.h"
#include "host/plugins/plugins.h"

namespace {

constexpr auto service = "Tolvi";

// The system's key store, with what this run has read and written kept in memory. When the store is missing, stays
// locked or fails, the run goes on with the memory alone: nothing is ever written in the clear. As long as it works it
// is asked each time, since other windows of the program write there, too.
class KeyStore {
public:
    void read(const QString& key, const Reply& reply) {
        auto* job = new QKeychain::ReadPasswordJob{service};
        run(job, key, [this, job, key, reply] {
            if (job->error() == QKeychain::NoError) values_[key] = job->textData();
            if (job->error() == QKeychain::EntryNotFound) values_.remove(key);
            reply.success(values_.contains(key) ? Json(values_[key]) : Json());
        });
    }

    void write(const QString& key, const QString& value, const Reply& reply) {
        auto* job = new QKeychain::WritePasswordJob{service};
        job->setTextData(value);
        run(job, key, [this, key, value, reply] {
            values_[key] = value;
            reply.success();
        });
    }

    void remove(const QString& key, const Reply& reply) {
        run(new QKeychain::DeletePasswordJob{service}, key, [this, key, reply] {
            values_.remove(key);
            reply.success();
        });
    }

private:
    void run(QKeychain::Job* job, const QString& key, std::function<void()> done) {
        QObject::connect(job, &QKeychain::Job::finished, [this, job, done = std::move(done)] {
            if (job->error() != QKeychain::NoError && job->error() != QKeychain::EntryNotFound) hasFailed_ = true;
            if (hasFailed_) tellOnce();
            done();
        });
        job->setKey(key);
        if (hasFailed_)
            job->emitFinishedWithError(QKeychain::NoBackendAvailable, {});
        else
            job->start();
    }

    void tellOnce() {
        if (std::exchange(hasTold_, true)) return;
        tellApplication(keyStoreEventsChannel, "keptForThisRunOnly", {},
                        [this](bool wasHeard) { hasTold_ = wasHeard; });
    }

    QHash<QString, QString> values_;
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
         {"delete", [=](const Json& arguments, const Reply& reply) { store.remove(keyOf(arguments), reply); }}});
}
