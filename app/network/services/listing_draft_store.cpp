/*
 * Keeps one draft per key on disk, as a JSON record that names its photo files in a folder beside
 * it. The store's methods only pack a job and hand it to the store's thread; Files does the work
 * there. A save writes new photos first, then the record that names them, and last deletes the
 * photos no longer named. The jobs hold a share of Files, and with it the table of known photos
 * that lets unchanged ones keep their file.
 */
#include "app/network/services/listing_draft_store.h"

#include <QCryptographicHash>
#include <QDir>

#include "app/core/app_settings.h"
#include "engine/channels/work_threads.h"
#include "engine/save_file.h"

// Each photo has a file of its own, which is written once. All of this runs on the store's own thread.
class ListingDraftStore::Files {
public:
    explicit Files(const ListingDraftKey& key) : name_{nameOf(key)} {}

    std::optional<ListingDraft> read() {
        QFile file{path_};
        if (!file.exists()) return std::nullopt;
        if (!file.open(QFile::ReadOnly)) throw std::runtime_error{file.errorString().toStdString()};
        const std::optional<Json> stored = tryParseJson(file.readAll());
        file.close();
        // Content that is not a JSON object is deleted along with its photos and then reported as
        // no draft, just like a missing file. A file that is there but cannot be opened throws
        // instead and is left alone.
        if (!stored || !stored->is_object()) {
            clear();
            return std::nullopt;
        }
        auto draft = readRecord<ListingDraft>(*stored);
        draft.photos = readPhotos(jsonAt(*stored, "photos"));
        return draft.isEmpty() ? std::nullopt : std::optional{std::move(draft)};
    }

    // The old draft stays whole until the new one is.
    void save(const ListingDraft& draft, const DateTime& moment) {
        // An empty draft is kept as no file at all, so read() finds nothing afterwards.
        if (draft.isEmpty()) return clear();
        Json stored = writeRecord(draft), photos = Json::array();
        QStringList kept;
        for (const ListingPhoto& photo : draft.photos) {
            // kept.size() is the number of photos handled so far, so names made from the same
            // moment differ: the first ends in _0.bin, the second in _1.bin.
            kept += storePhoto(photo, kept.size(), moment.microseconds());
            photos.push_back({{"nom", photo.nom}, {"chemin", kept.last()}});
        }
        stored["photos"] = std::move(photos);
        saveFile(path_, writeJson(stored));
        // This has to come last: until the new record is written, the old one still names these
        // files, and a failed save would leave it without its photos.
        removePhotosBut(kept);
    }

    void clear() {
        QFile file{path_};
        // A record that cannot be removed throws here, before its photos are touched. The folder
        // goes last, because rmdir only removes an empty one.
        if (file.exists() && !file.remove()) throw std::runtime_error{file.errorString().toStdString()};
        removePhotosBut({});
        QDir{}.rmdir(photoFolder_);
    }

private:
    // User 7 alone gives "7"; with begunFor it gives "7_" and 64 hex digits. The hash keeps
    // slashes and other awkward characters out of the file name and fixes its length.
    static QString nameOf(const ListingDraftKey& key) {
        const QString user = QString::number(key.user);
        return key.begunFor.isEmpty() ? user : user + '_' + QString::fromLatin1(markOf(key.begunFor.toUtf8()).toHex());
    }

    static QByteArray markOf(const QByteArray& bytes) {
        return QCryptographicHash::hash(bytes, QCryptographicHash::Sha256);
    }

    std::vector<ListingPhoto> readPhotos(const Json& stored) {
        std::vector<ListingPhoto> photos;
        for (const Json& each : objectsIn(stored)) {
            QFile file{jsonText(jsonAt(each, "chemin"))};
            const Json& name = jsonAt(each, "nom");
            // A photo that cannot be read is left out, and the rest of the draft is still
            // returned.
            if (!name.is_string() || !file.open(QFile::ReadOnly)) continue;
            photos.push_back({jsonText(name), file.readAll()});
            paths_[markOf(photos.back().bytes)] = file.fileName();
        }
        return photos;
    }

    QString storePhoto(const ListingPhoto& photo, qsizetype index, qint64 number) {
        // The reference stays tied to the table, so the assignment at the end records the new
        // path. Equal bytes share one file, even twice within a draft. A path whose file has
        // vanished is not reused; the photo is written again.
        QString& known = paths_[markOf(photo.bytes)];
        if (!known.isEmpty() && QFile::exists(known)) return known;
        QString path;
        // Counts up until the name is free, so a file that the stored record may still name is not
        // overwritten.
        do path = QString{"%1/%2_%3.bin"}.arg(photoFolder_).arg(number++).arg(index);
        while (QFile::exists(path));
        saveFile(path, photo.bytes);
        return known = path;
    }

    void removePhotosBut(const QStringList& kept) {
        for (const QFileInfo& file : QDir{photoFolder_}.entryInfoList(QDir::Files))
            if (!kept.contains(file.filePath())) QFile::remove(file.filePath());
        std::erase_if(paths_, [&kept](const auto& known) { return !kept.contains(known.second); });
    }

    // Has to stay declared before the two paths, which are built from it in the order of
    // declaration.
    const QString name_;
    const QString path_ = QString{"%1/brouillon_annonce_%2.json"}.arg(supportFolder(), name_);
    const QString photoFolder_ = QString{"%1/tolvi_brouillon_photos/%2"}.arg(supportFolder(), name_);
    std::map<QByteArray, QString> paths_;
};

ListingDraftStore::ListingDraftStore(const ListingDraftKey& key)
    : files_{std::make_shared<Files>(key)}, thread_{std::make_shared<OwnThreads>()} {}

Task<std::optional<ListingDraft>> ListingDraftStore::read() const {
    return offLoop<std::optional<ListingDraft>>([files = files_] { return files->read(); }, thread_.get());
}

Task<void> ListingDraftStore::save(ListingDraft draft) const {
    // The moment is taken here, before the job is handed over, and not when the thread gets to it.
    const std::function<Nothing()> work = [files = files_, draft = std::move(draft), moment = now()] {
        files->save(draft, moment);
        return Nothing{};
    };
    co_await offLoop(work, thread_.get());
}

Task<void> ListingDraftStore::clear() const {
    const std::function<Nothing()> work = [files = files_] {
        files->clear();
        return Nothing{};
    };
    co_await offLoop(work, thread_.get());
}

const Provider<ListingDraftStore, ListingDraftKey> listingDraftStoreProvider{
    [](Ref&, const ListingDraftKey& key) { return ListingDraftStore{key}; }};
