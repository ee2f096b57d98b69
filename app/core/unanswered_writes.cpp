/*
 * Keeps notes of writes that still lack an answer, in memory and in a JSON file, so that a later
 * run can tell what was interrupted. Two maps share the work: one holds what earlier runs left and
 * shrinks as it is asked for, the other is what the file must contain. Each change of the latter
 * is saved as a whole on a thread of its own. Keys begin with the user and the shop, by which the
 * notes of several users stay apart in one file.
 */
#include "app/core/unanswered_writes.h"

#include <QFileInfo>
#include <QLockFile>

#include "app/core/app_settings.h"
#include "app/core/session_store.h"
#include "engine/channels/work_threads.h"
#include "engine/save_file.h"

namespace {

constexpr int daysKept = 1;
constexpr int mostWindows = 9;  // at once

using Writes = std::map<QString, UnansweredWrite>;

// To be asked late: the clock may be wrong until the service has told the time.
bool isOld(const UnansweredWrite& write) { return write.date.addDays(daysKept).isBefore(now()); }

// A file that is missing or can't be parsed gives no notes, and a note without a valid "apres" or
// "date" is skipped. The other two fields may be absent.
Writes readFrom(const QString& path) {
    QFile file{path};
    Writes writes;
    const Json known = file.open(QFile::ReadOnly) ? tryParseJson(file.readAll()).value_or(Json{}) : Json{};
    for (const auto& [key, note] : known.items()) {
        const std::optional<qint64> latest = wholeNumber(jsonAt(note, "apres"));
        const std::optional<DateTime> date = DateTime::parse(jsonText(jsonAt(note, "date")));
        if (latest && date)
            writes.emplace(
                QString::fromStdString(key),
                UnansweredWrite{*latest, *date, wholeNumber(jsonAt(note, "nombre")), jsonAt(note, "signale") == true});
    }
    return writes;
}

QByteArray textOf(const Writes& writes) {
    Json notes = Json::object();
    for (const auto& [key, write] : writes)
        notes[key.toStdString()] = {{"apres", write.latestBefore},
                                    {"date", write.date.toUtc().iso()},
                                    {"nombre", write.countBefore},
                                    {"signale", write.isTold}};
    return writeJson(notes);
}

std::shared_ptr<QLockFile> lockOf(const QString& path) { return lockFile(path + ".lock"); }

}  // namespace

// Each window of the program has a file of its own, which is locked while it runs. When a window has ended, another one
// takes over its file.
struct UnansweredWrites::Notes {
    explicit Notes(const QString& usualPath) {
        makePrivateFolder(QFileInfo{usualPath}.path());
        for (int window = 1; window <= mostWindows; ++window)
            paths += window == 1 ? usualPath : QString{"%1.%2"}.arg(usualPath).arg(window);
        // The first file that no other window has locked becomes this one's. Once a lock is held,
        // the remaining files aren't tried.
        for (const QString& each : paths)
            if (!lock && (lock = lockOf(each))) path = each;
        earlier = all = readFrom(path);
        takeOver();
    }

    void takeOver() {
        for (const QString& other : paths) {
            if (other == path || !QFile::exists(other)) continue;
            const auto itsLock = lockOf(other);
            if (!itsLock) continue;
            const Writes left = readFrom(other);
            // Where both files know a key, insert() keeps the note that is already here.
            earlier.insert(left.begin(), left.end());
            all.insert(left.begin(), left.end());
            // The other file is removed only after its notes are saved in this one, so that a
            // power cut between the two steps loses nothing. The task holds the other file's lock
            // until then.
            thread.start([path = path, text = textOf(all), other, itsLock] {
                if (trySaveFile(path, text)) QFile::remove(other);
            });
        }
    }

    void save() {
        thread.start([path = path, text = textOf(all)] { trySaveFile(path, text); });
    }

    QStringList paths;
    QString path;
    std::shared_ptr<QLockFile> lock;
    Writes earlier, all;
    OwnThreads thread;  // nobody waits for the disk
};

UnansweredWrites::UnansweredWrites(QString path) : notes_{std::make_shared<Notes>(path)} {}

std::optional<UnansweredWrite> UnansweredWrites::takeOfEarlierRun(const QString& key) const {
    notes_->takeOver();
    // Taking the note out means that it is given once, and one that is too old is dropped as well.
    // The file still has it until forget() or a later note() of the same key.
    const auto known = notes_->earlier.extract(key);
    return known.empty() || isOld(known.mapped()) ? std::nullopt : std::optional{known.mapped()};
}

QStringList UnansweredWrites::takeUntold(const QString& owner) const {
    notes_->takeOver();
    QStringList keys;
    for (auto& [key, write] : notes_->earlier) {
        // The exchange must come last: it marks the note as told, which may happen only to a
        // recent one of this owner. The mark is saved below, so that the next run doesn't tell it
        // again.
        if (!key.startsWith(owner) || isOld(write) || std::exchange(write.isTold, true)) continue;
        keys += key.mid(owner.size());
        notes_->all.insert_or_assign(key, write);
    }
    if (!keys.isEmpty()) notes_->save();
    return keys;
}

void UnansweredWrites::note(const QString& key, const UnansweredWrite& write) const {
    std::erase_if(notes_->all, [](const auto& known) { return isOld(known.second); });
    notes_->all.insert_or_assign(key, write);
    notes_->save();
}

void UnansweredWrites::forget(const QString& key) const {
    notes_->earlier.erase(key);
    if (notes_->all.erase(key)) notes_->save();
}

const Provider<UnansweredWrites> unansweredWritesProvider{
    [](Ref&) { return UnansweredWrites{supportFolder() + "/sans_reponse.json"}; }};

static QString ownerName(const Providers& providers, qint64 shop) {
    // The space at the end closes the shop's number: user 12 in shop 3 gets "12/3 ", which isn't
    // the beginning of a key of shop 34, "12/34 ".
    return QString{"%1/%2 "}.arg(providers.read(currentUserProvider)).arg(shop);
}

QString ownKey(const Providers& providers, const QString& key) {
    const bool isOfUser = key.startsWith("/messagerie/");  // in whichever shop they are
    return ownerName(providers, isOfUser ? 0 : providers.read(currentShopProvider).value_or(0)) + key;
}

QStringList takeInterruptedWrites(const Providers& providers) {
    QStringList paths;
    // Shop 0 holds the user's own writes, as in ownKey(). If no shop is chosen, both rounds ask
    // for 0, and the second finds nothing, because the first has marked the notes as told.
    for (const qint64 shop : {providers.read(currentShopProvider).value_or(0), qint64(0)})
        for (const QString& key : providers.read(unansweredWritesProvider).takeUntold(ownerName(providers, shop)))
            paths += key.mid(key.indexOf('/')).section(' ', 0, 0);  // a change is noted as "PUT /clients/7 …"
    return paths;
}
