#pragma once

#include "engine/providers.h"

// The service's last answers, kept on disk so that a shop can go on reading without a connection. They belong to one
// person in one shop: the folder is emptied when either changes. Nothing here ever fails; what cannot be read or
// written is simply not there.

// Why the service's answers are missing: it can't be reached, something that can't prove to be the service answers, or
// it has a fault of its own. Old computers forget the date, and a public network wants its visitors to sign in first.
enum class LineTrouble { Unreached, Untrusted, OfService };
extern const Provider<LineTrouble> lineTroubleProvider;
inline constexpr auto untrustedLineAdvice = "Vérifiez la date de l’ordinateur ou la page de connexion du Wi-Fi.";

// Whether the service can be reached, for the notice above the screens.
struct OfflineState {
    bool isOffline = false;
    std::optional<DateTime> since;
    std::optional<DateTime> cacheDate;  // of the oldest answer that the page shown was given meanwhile
    LineTrouble trouble = LineTrouble::Unreached;

    bool operator==(const OfflineState&) const = default;
};
extern const Provider<OfflineState> offlineStateProvider;

// Whether a request has failed, so that the screens may show old data: the frame then has them load it again.
extern const Provider<bool> isMissingAnswersProvider;

void markOnline(const Providers& providers);
void markServedOffline(const Providers& providers, std::optional<DateTime> cacheDate, const QString& page);

// A request and its session. Two requests with the same entries in another order are the same.
struct CacheRequest {
    CacheRequest(QString path, const Json& query, const QByteArray& authorization, const QByteArray& space);

    QString path;
    QString signature;  // "/dettes?page=2&statut=ouvertes"
    QString session;
    bool isCacheable() const;
    QString fileName() const;
};

struct CacheEntry {
    DateTime date;
    Json body;
};

bool containsSensitiveKey(const Json& body);

class OfflineCacheStore {
public:
    explicit OfflineCacheStore(const QString& folder);

    void noteCacheSession(const QString& session) const;  // whose answers are kept from now on
    void writeCacheEntry(const CacheRequest& request, const QByteArray& body) const;
    Task<std::optional<CacheEntry>> readCacheEntry(CacheRequest request) const;
    void clearCacheFolder() const;

private:
    struct Files;
    std::shared_ptr<Files> files_;
    std::shared_ptr<QThreadPool> thread_;  // a single one, so that files are read and written in the order asked for
};
extern const Provider<OfflineCacheStore> offlineCacheStoreProvider;
