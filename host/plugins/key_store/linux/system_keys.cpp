#include "host/plugins/key_store/system_keys.h"

#include <qt6keychain/keychain.h>

namespace {

constexpr auto service = "Tolvi";

void run(QKeychain::Job* job, const QString& key, std::function<void(bool hasWorked)> done) {
    QObject::connect(job, &QKeychain::Job::finished, [job, done = std::move(done)] {
        done(job->error() == QKeychain::NoError || job->error() == QKeychain::EntryNotFound);
    });
    job->setKey(key);
    job->start();
}

}  // namespace

void readKey(const QString& key, std::function<void(bool, const std::optional<QString>&)> done) {
    auto* job = new QKeychain::ReadPasswordJob{service};
    run(job, key, [job, done = std::move(done)](bool hasWorked) {
        done(hasWorked, job->error() == QKeychain::NoError ? std::optional{job->textData()} : std::nullopt);
    });
}

void writeKey(const QString& key, const std::optional<QString>& text, std::function<void(bool)> done) {
    if (!text) return run(new QKeychain::DeletePasswordJob{service}, key, std::move(done));
    auto* job = new QKeychain::WritePasswordJob{service};
    job->setTextData(*text);
    run(job, key, std::move(done));
}
