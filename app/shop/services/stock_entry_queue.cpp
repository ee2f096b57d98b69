/*
 * Holds stock entries in a file and sends them to the service one by one. A form's entry is kept
 * first, then sent while the form waits, or in the background when others are ahead of it. Callers
 * in one window share a single run through the queue's promise, and a lock file keeps other
 * windows from running beside it. Before each POST the attempt is noted in the entry; a later run
 * that finds such a note searches the stock's movements before it posts again. Entries that are
 * refused stay with their reason until the user corrects or removes them.
 */
#include "app/shop/services/stock_entry_queue.h"

#include <set>

#include "app/core/app_settings.h"
#include "app/core/session.h"
#include "app/core/startup_values.h"
#include "app/core/unanswered_writes.h"
#include "app/shop/services/imei.h"
#include "app/shop/services/stock.h"
#include "app/shop/services/stock_entry_file.h"
#include "engine/channels/work_threads.h"
#include "engine/save_file.h"
#include "engine/timeout.h"

namespace {

// Thrown with status 409, so that it counts as a refusal and the user is asked instead of a second
// POST going out.
constexpr auto perhapsThere =
    "La connexion a coupé pendant l’envoi, et l’entrée est peut-être déjà dans le stock. Vérifiez ses mouvements, puis "
    "supprimez-la ici, ou corrigez-la pour la renvoyer.";

// One for all callers, through queueProvider. Only the file outlives the program; the sets and the
// promise begin empty each time.
struct StockEntryQueue {
    StockEntryFile file{supportFolder() + "/entrees_stock_en_attente.json"};
    OwnThreads thread;
    // Set while a run is under way: send() joins it, and removePendingEntry() waits for its end.
    std::optional<Promise<SentEntries>> sending;
    std::set<QString> inForms;     // a form waits for these entries, and tells what becomes of them
    std::set<QString> passedOver;  // the service fails on these: they are tried again later
};
using Queue = std::shared_ptr<StockEntryQueue>;
const Provider<Queue> queueProvider{[](Ref&) { return std::make_shared<StockEntryQueue>(); }};

Task<PendingStockEntries> readEntries(Queue queue) {
    return offLoop<PendingStockEntries>([queue] { return queue->file.read(); }, &queue->thread);
}

Task<PendingStockEntries> changeEntries(Providers providers, std::function<void(PendingStockEntries& entries)> change) {
    const Queue queue = providers.read(queueProvider);
    PendingStockEntries changed = co_await offLoop<PendingStockEntries>(
        [queue, change = std::move(change)] { return queue->file.changeEntries(change); }, &queue->thread);
    // The provider still holds the list from before the change, so it has to load again.
    providers.invalidate(pendingEntriesProvider);
    co_return changed;
}

// Gives false when the entry was removed meanwhile.
Task<bool> changeEntry(Providers providers, QString localKey, std::function<void(PendingStockEntry& entry)> change) {
    const auto isMeant = [localKey](const PendingStockEntry& entry) { return entry.localKey == localKey; };
    // The captures are copies, because the change runs on the queue's thread.
    const PendingStockEntries changed = co_await changeEntries(providers, [=](PendingStockEntries& entries) {
        for (PendingStockEntry& entry : entries)
            if (isMeant(entry)) change(entry);
    });
    // This is the list as it was just written, so a key that is missing here was gone before the
    // change ran.
    co_return std::ranges::any_of(changed, isMeant);
}

// The user of the program, and the shop that they work for.
struct Sender {
    qint64 user;
    std::optional<qint64> shop;

    // A colleague's entry, or one for another shop, stays in the file until its user is back in
    // its shop.
    bool maySend(const PendingStockEntry& entry) const {
        return entry.isPending() && entry.isOf(shop) && entry.isBy(user);
    }
};
Task<std::optional<Sender>> currentSender(Providers providers) {
    co_await loadActiveSpace(providers);
    const auto& session = providers.read(sessionProvider).session;
    if (!session) co_return std::nullopt;
    co_return Sender{session->utilisateur.id, providers.read(currentShopProvider)};
}

}  // namespace

const Loader<std::vector<PendingStockEntry>> pendingEntriesProvider{[](Ref ref) -> Task<PendingStockEntries> {
    // Both are watched before the first wait, so a change of shop or user loads the list again.
    // User 0 gets an empty list without a look at the file.
    const auto shop = ref.watch(currentShopProvider);
    if (ref.watch(currentUserProvider) == 0) co_return PendingStockEntries{};
    const Queue queue = ref.read(queueProvider);
    PendingStockEntries entries = co_await readEntries(queue);
    std::erase_if(entries, [&](const PendingStockEntry& entry) {
        return !entry.isOf(shop) || queue->inForms.contains(entry.localKey);
    });
    co_return entries;
}};

// Looks only at what pendingEntriesProvider gives: the open shop's entries, without those that a
// form waits for. The comparison is exact, so the number must be written as it is in the entry.
Task<bool> isInPendingEntry(Providers providers, QString deviceNumber) {
    const PendingStockEntries entries = co_await providers.load(pendingEntriesProvider);
    for (const PendingStockEntry& entry : entries)
        for (const Json& device : jsonAt(entry.body, "imeis"))
            if (jsonText(jsonAt(device, "numero")) == deviceNumber) co_return true;
    co_return false;
}

Task<bool> repairPendingEntries(Providers providers) {
    const Queue queue = providers.read(queueProvider);
    co_return co_await offLoop<bool>([queue] { return queue->file.repair(); }, &queue->thread);
}

Task<QString> keepEntry(Providers providers, EntreeNonEnvoyee unsent, QString label) {
    PendingStockEntry entry{
        .stockId = unsent.stockId, .body = unsent.body, .createdAt = now().toUtc(), .label = std::move(label)};
    if (const auto sender = co_await currentSender(providers)) {
        entry.userId = sender->user;
        entry.shopId = sender->shop;
        entry.userName = providers.read(sessionProvider).session->utilisateur.nom;
    }
    const PendingStockEntries changed = co_await changeEntries(providers, [entry](PendingStockEntries& entries) {
        PendingStockEntry kept = entry;
        // Chosen inside the change, which holds the file's lock, so two windows can't take the
        // same key. It is the time of creation in microseconds, raised until it is free: if 1000
        // and 1001 are taken, the new entry gets 1002.
        qint64 key = entry.createdAt.microseconds();
        const auto isTaken = [&key](const PendingStockEntry& other) { return other.localKey == QString::number(key); };
        while (std::ranges::any_of(entries, isTaken)) ++key;
        kept.localKey = QString::number(key);
        kept.body["cle_locale"] = kept.localKey;
        entries.push_back(std::move(kept));
    });
    // The change appends, so the last one is the entry just kept.
    co_return changed.back().localKey;
}

namespace {

Task<void> takeOut(Providers providers, QString localKey) {
    co_await changeEntries(providers, [localKey](PendingStockEntries& entries) {
        std::erase_if(entries, [&](const PendingStockEntry& entry) { return entry.localKey == localKey; });
    });
}

Task<void> waitForSending(Queue queue) {
    // A copy, since send() empties the field before it settles the promise.
    const auto sending = queue->sending;
    try {
        if (sending) co_await *sending;
    } catch (const std::exception&) {  // the caller that has started the sending tells the failure
    }
}

}  // namespace

// An entry that is being sent at this moment can't be held back any more. It leaves the file by itself once it has
// arrived.
Task<void> removePendingEntry(Providers providers, QString localKey) {
    // An entry without a noted attempt is gone at once. One with an attempt may be on its way, so
    // the run is awaited first; then whatever is left of it is taken out, be it refused or
    // unanswered.
    const auto isMeant = [localKey](const PendingStockEntry& entry) { return entry.localKey == localKey; };
    const PendingStockEntries left = co_await changeEntries(providers, [isMeant](PendingStockEntries& entries) {
        std::erase_if(entries, [&](const PendingStockEntry& entry) { return isMeant(entry) && !entry.attempt; });
    });
    if (std::ranges::none_of(left, isMeant)) co_return;
    co_await waitForSending(providers.read(queueProvider));
    co_await takeOut(providers, localKey);
}

Task<SentEntries> correctPendingEntry(Providers providers, QString localKey, Json body) {
    body["cle_locale"] = localKey;
    // With the attempt gone, sendEntry() posts the new content without searching for the old one
    // first.
    co_await changeEntry(providers, localKey, [body](PendingStockEntry& entry) {
        entry.body = body;
        entry.refusal.reset();
        entry.attempt.reset();
    });
    co_return co_await sendPendingEntries(providers);
}

// --- Sending

namespace {

// HTTP's status for a conflict. Failures found on this side carry it, so that isRefusal() treats
// them like a no from the service.
constexpr int conflict = 409;
// It carries no status, so it is no refusal: the run ends, and the entry waits on unchanged.
const ApiException waitsForItsUser{"Cette entrée attend son utilisateur."};

Task<PageModel<MouvementStockModel>> movementsOf(Providers providers, NewMovement entry, qint64 page) {
    return ApiClient{providers}.getFresh<PageModel<MouvementStockModel>>(
        QString{"/stocks/%1/mouvements"}.arg(entry.stockId),
        {{"produit_id", entry.movement.produitId}, {"page", page}});
}

// Whether an entry has arrived although its answer was lost, maybe in an earlier run of the program. Fails with a
// refusal when only the user can tell. The number of a device can't come in twice, so it proves more than the movement.
Task<bool> hasArrived(Providers providers, NewMovement entry, StockEntryAttempt attempt) {
    constexpr qint64 mostPages = 6;
    // A request may still get through after the connection broke, so the search waits until
    // lateArrival has passed since the attempt. If the clock was set back and the attempt lies an
    // hour ahead, sinceThen is negative; min() then keeps the wait at lateArrival instead of an
    // hour more.
    const auto sinceThen = Millis{(now().microseconds() - attempt.date.microseconds()) / 1000};
    if (sinceThen < lateArrival) co_await delay(std::min(lateArrival, lateArrival - sinceThen));
    const auto likeness = writeOf(entry).likeness;
    std::vector<MouvementStockModel> alike;
    bool isAllNew = true;
    // Relies on pages that begin with the newest movement. With latestBefore 50 and a page of 52,
    // 51 and 50, the first two are compared, and 50 ends the search after this page. The last page
    // ends it as well. If isAllNew is still true afterwards, six pages held nothing but new
    // movements, and more lie behind them.
    for (qint64 number = 1; isAllNew && number <= mostPages; ++number) {
        const PageModel<MouvementStockModel> page = co_await movementsOf(providers, entry, number);
        isAllNew = number < page.dernierePage;
        for (const MouvementStockModel& found : page.elements)
            if (found.id <= attempt.latestBefore)
                isAllNew = false;
            else if (likeness(found) != Likeness::None)
                alike.push_back(found);
    }
    if (alike.empty() && isAllNew) throw ApiException{perhapsThere, conflict};  // it may be behind all these
    if (alike.empty()) co_return false;
    // The first number stands for all devices of the entry. If that device is neither in the own
    // stock nor sold here, the movement that looks alike was another one.
    if (!entry.movement.imeis.empty()) {
        const VerificationImeiModel device = co_await checkImei(providers, entry.movement.imeis.front().numero);
        co_return device.isInOwnStock() || device.wasSoldHere();
    }
    // Without a number, only a single, equal movement proves the arrival. Two of them, or one that
    // is merely similar, may come from another entry.
    if (alike.size() > 1 || likeness(alike.front()) < Likeness::Equal) throw ApiException{perhapsThere, conflict};
    co_return true;
}

// False when it was removed meanwhile. The attempt is noted in the file before it is made, since the program may end at
// any moment.
Task<bool> sendEntry(Providers providers, PendingStockEntry entry) {
    // Fails with JsonFailure on a body that can't be read; sendAll() turns that into a refusal.
    const NewMovement movement{.stockId = entry.stockId, .movement = readRecord<StockMovement>(entry.body)};
    if (entry.attempt && co_await hasArrived(providers, movement, *entry.attempt)) {
        noteShopDataChange(providers);
        noteChanged(providers, {{.id = movement.movement.produitId}});
        co_return true;
    }
    // The highest id seen before the POST separates older movements from the one that this attempt
    // makes. With 48, 50 and 49 on the first page, latestBefore becomes 50, and hasArrived() later
    // compares only what is above it.
    StockEntryAttempt attempt{.date = now().toUtc()};
    try {
        for (const MouvementStockModel& known : (co_await movementsOf(providers, movement, 1)).elements)
            attempt.latestBefore = std::max(attempt.latestBefore, known.id);
    } catch (const JsonFailure&) {  // whatever is there then counts as new
    }
    // From this note on, removePendingEntry() waits for the run instead of dropping the entry at
    // once.
    if (!co_await changeEntry(providers, entry.localKey, [=](PendingStockEntry& sent) { sent.attempt = attempt; }))
        co_return false;
    // User and shop may have changed during the waits above, so they are checked once more, right
    // before the POST.
    const std::optional<Sender> sender = co_await currentSender(providers);
    if (!sender || !sender->maySend(entry)) throw waitsForItsUser;
    co_await sendUnread(providers, {"POST", QString{"/stocks/%1/entrer"}.arg(entry.stockId), entry.body});
    noteChanged(providers, {{.id = movement.movement.produitId}});
    co_return true;
}

// A no that a mere repeat won't change, such as 400 or 409. 401, 408 and 429 can pass with a new
// sign-in or some time, and a failure without a status counts as 0: such entries go on waiting.
bool isRefusal(const ApiException& failure) {
    const int status = failure.statusCode.value_or(0);
    return status >= 400 && status < 500 && status != 401 && status != 408 && status != 429;
}

// Reads the file each time, so a run also sees what was added, corrected or removed since the last
// entry. The first match in the file goes first.
Task<std::optional<PendingStockEntry>> nextToSend(Providers providers, Queue queue) {
    const std::optional<Sender> sender = co_await currentSender(providers);
    if (!sender) co_return std::nullopt;
    const PendingStockEntries entries = co_await readEntries(queue);
    const auto next = std::ranges::find_if(entries, [&](const PendingStockEntry& entry) {
        return sender->maySend(entry) && !queue->passedOver.contains(entry.localKey);
    });
    co_return next == entries.end() ? std::nullopt : std::optional{*next};
}

Task<SentEntries> sendAll(Providers providers, Queue queue) {
    // Other windows of the program may be sending. A full disk takes no lock, and no note of an attempt: that is told.
    const std::function takeTurn = [queue] { return lockFile(queue->file.path() + ".envoi"); };
    SentEntries sent;
    if (!co_await nextToSend(providers, queue)) co_return sent;
    const auto turn = co_await offLoop(takeTurn, &queue->thread);
    // Without the turn the result is empty and has no failure: the entries stay in the file.
    if (!turn) co_return sent;
    // Each goes out for whoever is there by then.
    for (std::optional<PendingStockEntry> entry; providers.claim(), entry = co_await nextToSend(providers, queue);) {
        const int session = providers.read(sessionRevisionProvider);
        bool hasArrived = false;
        // An earlier entry's failure must not stick to this one, since the checks below act on it.
        sent.failure.reset();
        try {
            hasArrived = co_await sendEntry(providers, *entry);
        } catch (const ApiException& failure) {
            sent.failure = failure;
        } catch (const JsonFailure&) {
            // As a refusal it is set aside, and the entries behind it can still go out.
            sent.failure = ApiException{"Cette entrée ne peut pas être lue.", conflict};
        }
        if (!sent.failure) {
            sent.arrived += hasArrived;
            // Also fits an entry that was removed meanwhile: hasArrived is false then, so nothing
            // is counted, and nothing is left to take out.
            co_await takeOut(providers, entry->localKey);
            continue;
        }
        // The user may have been in another shop meanwhile, where nobody knows the entry.
        const std::optional<Sender> sender = co_await currentSender(providers);
        if (!sender || !sender->maySend(*entry) || providers.read(sessionRevisionProvider) != session)
            sent.failure = waitsForItsUser;
        // An empty status compares as less than 500, so a lost connection doesn't end up here. A
        // 503 passes over this entry alone, and the next one gets its try.
        if (sent.failure->statusCode >= 500) {
            queue->passedOver.insert(entry->localKey);
            continue;
        }
        // A lost connection, 401, 408 or 429 would likely meet the next entries as well, so the
        // run stops and they keep their order.
        if (!isRefusal(*sent.failure)) break;
        sent.refused += !queue->inForms.contains(entry->localKey);
        co_await changeEntry(providers, entry->localKey, [why = sent.failure->message](PendingStockEntry& refused) {
            refused.refusal = why;
            refused.attempt.reset();
        });
    }
    co_return sent;
}

Task<SentEntries> send(Providers providers) {
    const Queue queue = providers.read(queueProvider);
    if (const auto sending = queue->sending) co_return co_await *sending;
    const Promise<SentEntries> outcome;
    // Set before the first wait, so that a second caller joins instead of starting another run.
    queue->sending = outcome;
    std::exception_ptr failure;
    SentEntries sent;
    try {
        sent = co_await sendAll(providers, queue);
    } catch (...) {
        failure = std::current_exception();
    }
    // Emptied before the outcome is settled: whoever wakes from it and calls again starts a new
    // run rather than joining a finished one.
    queue->sending.reset();
    providers.invalidate(pendingEntriesProvider);  // another window may have sent some
    failure ? outcome.reject(failure) : outcome.resolve(sent);
    co_return co_await outcome;
}

}  // namespace

Task<SentEntries> sendPendingEntries(Providers providers) {
    // Works during a run, too, which then tries these entries again. sendFromForm() calls send()
    // directly and leaves them passed over.
    providers.read(queueProvider)->passedOver.clear();
    return send(providers);
}

Task<int> countEntriesOf(Providers providers, qint64 user) {
    // Reads the file itself, since the provider gives only the open shop's entries.
    const PendingStockEntries entries = co_await readEntries(providers.read(queueProvider));
    co_return int(std::ranges::count_if(
        entries, [user](const PendingStockEntry& entry) { return entry.isPending() && entry.userId == user; }));
}

// --- From a form

namespace {

// Nobody waits for the counts here; a refusal is kept in the file with its entry.
Task<void> sendInBackground(Providers providers) { co_await sendPendingEntries(providers); }

// The entry is the last in the queue.
Task<bool> sendFromForm(Providers providers, Queue queue, QString localKey) {
    constexpr Millis patience = 8s;
    SentEntries sent;
    bool isWaiting = true;
    const UnansweredWrites unanswered = providers.read(unansweredWritesProvider);
    const QString key = ownKey(providers, "/stocks");
    unanswered.note(key, {0, now()});  // the program may be ended while the form waits
    queue->inForms.insert(localKey);
    try {
        // After 8 seconds without an outcome the result is empty, and the file tells whether the
        // entry still waits.
        sent = (co_await withTimeout(patience, send(providers))).value_or(SentEntries{});
        // The form gets this refusal below, so the entry must not wait in the file as well.
        if (sent.failure && isRefusal(*sent.failure)) co_await takeOut(providers, localKey);
        const PendingStockEntries left = co_await readEntries(queue);
        isWaiting = std::ranges::count(left, localKey, &PendingStockEntry::localKey) > 0;
    } catch (const std::exception&) {  // it waits in the file
    }
    // Comes before the list is invalidated, or an entry that still waits would stay hidden from
    // it. The refusal is thrown only after this, so that no key is left behind.
    queue->inForms.erase(localKey);
    unanswered.forget(key);
    providers.invalidate(pendingEntriesProvider);
    if (sent.failure && isRefusal(*sent.failure)) throw *sent.failure;
    co_return !isWaiting;
}

// Records the entry when it couldn't be kept in the file.
Task<bool> enterNow(Providers providers, NewMovement entry) {
    try {
        co_await recordStockMovement(providers, entry);
        co_return true;
    } catch (const ApiException& failure) {
        // Other failures, refusals among them, reach the form as they are.
        if (!failure.isConnectivity) throw;
    }
    throw ApiException{"Pas de réseau, et l’entrée n’a pas pu être gardée sur l’appareil. Réessayez."};
}

}  // namespace

// With nothing ahead, the form waits up to 8 seconds for the outcome. If two entries are waiting
// already, the new one is the third: it goes out in the background, and the form gets false at
// once.
Task<bool> enterOrKeep(Providers providers, NewMovement entry, QString label) {
    const Queue queue = providers.read(queueProvider);
    bool isNext = false;
    QString localKey;
    try {
        isNext = !co_await nextToSend(providers, queue);  // else the line is bad, or was so a moment ago
        localKey = co_await keepEntry(providers, {entry.stockId, bodyOf(entry.movement)}, label);
    } catch (const std::exception&) {
    }
    // The key is empty when the look at the queue or the keeping has failed; the service is then
    // called directly.
    if (localKey.isEmpty()) co_return co_await enterNow(providers, entry);
    if (isNext) co_return co_await sendFromForm(providers, queue, localKey);
    start(sendInBackground(providers), "Entrées en attente non envoyées : ");
    co_return false;
}
