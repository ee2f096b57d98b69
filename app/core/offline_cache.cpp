/*
 * Keeps the service's answers as one JSON file per request, and tracks since when and with how old
 * data the screens have been served without it. A CacheRequest reduces path, query and user to a
 * signature and a session key, which name the entry and are checked again on reading. The store
 * hands each disk task to one thread in the order of the calls, so noteCacheSession() must come
 * before the writes of that session, which are dropped otherwise. markServedOffline() and
 * markOnline() feed an outage record, from which offlineStateProvider works out the state for the
 * current page.
 */
#include "app/core/offline_cache.h"

#include <filesystem>
#include <QCoreApplication>
#include <QDir>
#include <QRegularExpression>

#include "app/core/app_settings.h"
#include "app/core/http_transport.h"
#include "app/core/navigation.h"
#include "engine/channels/work_threads.h"
#include "engine/save_file.h"

namespace {

constexpr int daysKept = 7;
constexpr int mostEntries = 120;
constexpr int writesBetweenPrunings = 20;
// The outermost value has depth 0, so keys are looked at on five levels, 0 to 4; what is nested
// deeper counts as holding no secret.
constexpr int deepestSecret = 5;
constexpr const char* secretKeys[]{"token", "access_token", "password", "mot_de_passe", "secret"};
// A computer's clock may be days ahead. Until the real time was told, nothing is too old.
std::optional<DateTime> oldestKept() { return clockDelay() ? std::optional{now().addDays(-daysKept)} : std::nullopt; }

// Has no ".json" ending, so prune() passes it by. If it went, the next start would take the
// answers for somebody else's and empty the folder.
constexpr auto sessionFile = "_session";
constexpr auto byteOrderMark = "\xEF\xBB\xBF";

QString fnv1aHex(const QByteArray& text) {
    quint32 hash = 0x811C9DC5;
    // The cast matters where char is signed: 0xE9 would otherwise widen to 0xFFFFFFE9 and change
    // the hash. The product wraps at 32 bits, as FNV-1a wants.
    for (const char byte : text) hash = (hash ^ quint8(byte)) * 16777619;
    return QString::number(hash, 16).rightJustified(8, '0');
}

// Another authorization or another space gives another key, and with it an emptied folder.
// "anonyme" can't be mistaken for a hash, which always has eight hex digits.
QString cacheSessionKey(const QByteArray& authorization, const QByteArray& space) {
    if (authorization.isEmpty()) return "anonyme";
    return fnv1aHex(space.isEmpty() ? authorization : authorization + '|' + space);
}

// An array keeps its order, so [1,2] and [2,1] make different requests.
QByteArray canonicalValue(const Json& value) {
    if (!value.is_array()) return formEncoded(jsonText(value));
    QByteArrayList texts;
    for (const Json& each : value) texts += formEncoded(jsonText(each));
    return texts.join(',');
}

QString canonicalRequest(const QString& path, const Json& query) {
    // The map sorts by key: statut=ouvertes and page=2 become "page=2&statut=ouvertes", in
    // whichever order they were given.
    std::map<std::string, QByteArray> parts;
    for (const auto& [key, value] : query.items())
        parts[key] = formEncoded(QString::fromStdString(key)) + '=' + canonicalValue(value);
    QByteArrayList ordered;
    for (const auto& [key, part] : parts) ordered += part;
    return ordered.isEmpty() ? path : path + '?' + QString::fromUtf8(ordered.join('&'));
}

bool isSecret(const std::string& key) {
    return std::any_of(std::begin(secretKeys), std::end(secretKeys),
                       [&key](const char* secret) { return qstricmp(key.c_str(), secret) == 0; });
}

bool containsSensitiveKey(const Json& body, int depth) {
    if (depth >= deepestSecret || !body.is_structured()) return false;
    if (body.is_object())
        for (const auto& each : body.items())
            if (isSecret(each.key())) return true;
    return std::any_of(body.begin(), body.end(),
                       [depth](const Json& each) { return containsSensitiveKey(each, depth + 1); });
}

// A missing file reads like an empty one; read() then finds no entry and noteSession() no matching
// session.
QByteArray contentOf(const QString& path) {
    QFile file{path};
    return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray{};
}

struct Outage {
    std::optional<DateTime> since;
    std::map<QString, DateTime> oldestAnswers;  // by the location that was shown
    bool operator==(const Outage&) const = default;
};
const Provider<Outage> outageProvider{[](Ref&) { return Outage{}; }};

}  // namespace

const Provider<OfflineState> offlineStateProvider{[](Ref& ref) {
    const Outage& outage = ref.watch(outageProvider);
    if (!outage.since) return OfflineState{};
    // currentLocation() only reads the pages. Without this watch the date would stay that of the
    // page left behind.
    ref.watch(openPagesProvider);
    const auto oldest = outage.oldestAnswers.find(currentLocation(ref));
    return OfflineState{true, outage.since,
                        oldest == outage.oldestAnswers.end() ? std::nullopt : std::optional{oldest->second},
                        ref.watch(lineTroubleProvider)};
}};
const Provider<bool> isMissingAnswersProvider{[](Ref&) { return false; }};
const Provider<LineTrouble> lineTroubleProvider{[](Ref&) { return LineTrouble::Unreached; }};

void markOnline(const Providers& providers) { providers.set(outageProvider, {}); }

void markServedOffline(const Providers& providers, std::optional<DateTime> cacheDate, const QString& page) {
    Outage outage = providers.read(outageProvider);
    // Set by the first failure only, and kept until markOnline() empties the record. This happens
    // without a cache date too, when there was nothing to show.
    if (!outage.since) outage.since = now();
    if (cacheDate) {
        // Gives the date already noted for the page, or notes this one. After answers of Tuesday,
        // Monday and Wednesday it stands at Monday.
        DateTime& oldest = outage.oldestAnswers.try_emplace(page, *cacheDate).first->second;
        if (cacheDate->isBefore(oldest)) oldest = *cacheDate;
    }
    providers.set(outageProvider, std::move(outage));
}

// The signature is made from the member, which is declared first and so already filled; the
// parameter of the same name has been moved from by then.
CacheRequest::CacheRequest(QString path, const Json& query, const QByteArray& authorization, const QByteArray& space)
    : path{std::move(path)},
      signature{canonicalRequest(this->path, query)},
      session{cacheSessionKey(authorization, space)} {}

// The answers that a shop needs for a day without a line: the first page of every list, and the whole stock with its
// models. Further pages would push them out.
bool CacheRequest::isCacheable() const {
    // An empty "q=" is no search. "page=1" passes as the first page, while "page=2" and "page=10"
    // are later ones, which only the paths in `whole` may have.
    static const QRegularExpression search{"[?&]q=[^&]"}, laterPage{"[?&]page=(?!1(&|$))"},
        whole{"^(/stocks/\\d+/articles|/catalogue/produits)$"};
    const QString start = path.toLower();
    return !signature.contains(search) && (!signature.contains(laterPage) || path.contains(whole)) &&
           !start.startsWith(u"/auth") && !start.startsWith(u"/catalogue/depuis-imei") &&
           !start.startsWith(u"/imeis/verifier");
}

// "/clients/12" becomes "clients_12-" with the signature's hash, so the same path with another
// query gets a file of its own. Of a long path the last 48 characters stay. isOfOneRecord() reads
// these names, so change both together.
QString CacheRequest::fileName() const {
    static const QRegularExpression others{"[^A-Za-z0-9]+"}, outerBars{"^_|_$"};
    const QString slug = QString{path}.replace(others, "_").remove(outerBars);
    return slug.right(48) + '-' + fnv1aHex(signature.toUtf8()) + ".json";
}

bool containsSensitiveKey(const Json& body) { return containsSensitiveKey(body, 0); }

// The folder itself. All of it runs on the store's own thread.
struct OfflineCacheStore::Files {
    QString folder;
    QString session;  // whose answers these are; empty when that is not noted on disk
    // Begins at the limit, so that the first write after a start prunes; after that it is every
    // twentieth.
    int writesSincePruning = writesBetweenPrunings;

    QString pathOf(const QString& name) const { return folder + '/' + name; }

    void noteSession(const QString& newSession) {
        if (session == newSession || !makePrivateFolder(folder)) return;
        const QByteArray text = newSession.toUtf8();
        // The same text means that the same user is back after a restart, and the answers stay.
        if (contentOf(pathOf(sessionFile)) != text) {
            clear();
            QFile file{pathOf(sessionFile)};
            // clear() has emptied `session`, so after a failure here write() turns every answer
            // away rather than store some that the disk assigns to nobody.
            if (!fill(file, text)) return;
        }
        session = newSession;
    }

    void write(const CacheRequest& request, const QByteArray& body, const DateTime& date,
               const std::optional<DateTime>& oldest) {
        if (request.session != session) return;  // a late answer, for a user who has left
        const Json head{{"signature", request.signature}, {"session", session}, {"date", date.toUtc().iso()}};
        // The answer's own text replaces the closing brace, without a mark that only a beginning may have.
        const QByteArray answer = body.startsWith(byteOrderMark) ? body.mid(qstrlen(byteOrderMark)) : body;
        // The answer goes in unparsed. If it is no valid JSON, the whole entry fails to parse in
        // read() and counts as missing.
        const QByteArray text = writeJson(head).chopped(1) + ",\"corps\":" + answer + '}';
        // A write that failed does not count towards the next pruning.
        if (!replaceFile(pathOf(request.fileName()), text, date) || ++writesSincePruning < writesBetweenPrunings)
            return;
        writesSincePruning = 0;
        prune(oldest);
    }

    // Leaves nothing half written: a full disk needs the room.
    static bool fill(QFile& file, const QByteArray& text) {
        if (!file.open(QFile::WriteOnly)) return false;
        // write() may only fill the buffer, so a full disk can show as late as flush(). On success
        // the file stays open for the caller.
        if (file.write(text) == text.size() && file.flush()) return true;
        QFile::remove(file.fileName());  // file.remove() would first try to write the rest
        return false;
    }

    // The old entry stays whole until the new one is. Other windows of the program may be writing the same one.
    static bool replaceFile(const QString& path, const QByteArray& text, const DateTime& date) {
        QFile file{path + QString{".%1.tmp"}.arg(QCoreApplication::applicationPid())};
        if (!fill(file, text)) return false;
        // prune() goes by this time. It is set after the flush, as later writing would change it,
        // and before closing, as Qt needs the file open for it.
        file.setFileTime(date.qt(), QFile::FileModificationTime);
        file.close();
        std::error_code failure;
        // Replaces an existing file, which QFile::rename() refuses to do. A temporary file left
        // behind falls under the limits of prune().
        std::filesystem::rename(file.filesystemFileName(), QFile{path}.filesystemFileName(), failure);
        return !failure;
    }

    std::optional<CacheEntry> read(const CacheRequest& request, const std::optional<DateTime>& oldest) const {
        const QString path = pathOf(request.fileName());
        auto entry = tryParseJson(contentOf(path));
        // The name holds only a short hash, which two requests may share, and nothing of the
        // session, so both are compared in full.
        if (!entry || jsonText(jsonAt(*entry, "signature")) != request.signature ||
            jsonText(jsonAt(*entry, "session")) != request.session)
            return std::nullopt;
        const auto date = DateTime::parse(jsonText(jsonAt(*entry, "date")));
        if (!date) return std::nullopt;
        if (oldest && date->isBefore(*oldest)) {
            QFile::remove(path);
            return std::nullopt;
        }
        return CacheEntry{date->toLocal(), std::move((*entry)["corps"])};
    }

    void prune(const std::optional<DateTime>& oldest) const {
        QFileInfoList entries =
            QDir{folder}.entryInfoList({"*.json", "*.tmp"}, QDir::Files, QDir::Time);  // newest first
        // Puts lists before single records, each group still newest first, so that records go
        // first when there are too many. Of 100 lists and 50 records, all the lists and the 20
        // newest records stay.
        std::ranges::stable_partition(entries, [](const QFileInfo& entry) { return !isOfOneRecord(entry.fileName()); });
        for (qsizetype i = 0; i < entries.size(); ++i)
            if (i >= mostEntries || (oldest && entries[i].lastModified() < oldest->qt()))
                QFile::remove(entries[i].filePath());
    }
    // "clients_12-…", of which many are opened in a day.
    static bool isOfOneRecord(const QString& name) {
        // "stocks_12_articles-…" has a number as well but is a whole stock, hence the exception.
        static const QRegularExpression number{"_\\d+[_-]"}, stock{"^stocks_\\d+_articles-"};
        return name.contains(number) && !name.contains(stock);
    }

    void clear() {
        // From here on write() drops everything until noteSession() has named a session again,
        // even the same one.
        session.clear();
        for (const QString& name : QDir{folder}.entryList(QDir::Files | QDir::Hidden)) QFile::remove(pathOf(name));
    }
};

OfflineCacheStore::OfflineCacheStore(const QString& folder)
    : files_{std::make_shared<Files>(Files{folder})}, thread_{std::make_shared<OwnThreads>()} {}

void OfflineCacheStore::noteCacheSession(const QString& session) const {
    // The task shares ownership of the files, so they outlast the store if it goes first.
    thread_->start([files = files_, session] { files->noteSession(session); });
}

void OfflineCacheStore::writeCacheEntry(const CacheRequest& request, const QByteArray& body) const {
    // Date and age limit are taken at the call, not when the thread gets to it, so a long queue
    // doesn't make an answer look newer.
    thread_->start([files = files_, request, body, date = now(), oldest = oldestKept()] {
        files->write(request, body, date, oldest);
    });
}

Task<std::optional<CacheEntry>> OfflineCacheStore::readCacheEntry(CacheRequest request) const {
    // Runs on the same thread as the writes, so it finds whatever was written by calls before it.
    return offLoop<std::optional<CacheEntry>>(
        [files = files_, request = std::move(request), oldest = oldestKept()] { return files->read(request, oldest); },
        thread_.get());
}

void OfflineCacheStore::clearCacheFolder() const {
    thread_->start([files = files_] { files->clear(); });
}

const Provider<OfflineCacheStore> offlineCacheStoreProvider{
    [](Ref&) { return OfflineCacheStore{supportFolder() + "/cache_hors_ligne"}; }};
