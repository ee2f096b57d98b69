#pragma once

#include <any>

#include "app/core/api_client.h"

// Writes that create a record, move money or change one of them. The shop's line is poor, and the service has no key
// against repeats: when an answer was lost, only a look at the service tells whether the write was done. These
// functions take that look, and never send a write a second time without it, even when the program was ended before the
// answer came.

inline constexpr Millis lateArrival = 10s;  // a write that has not arrived by then never will

// How far a record found on the service agrees with the one that was sent. Some: it is about the same thing. Twin: all
// of it agrees, but another device may have recorded the same. Full: it can only be the one that was sent.
enum class Likeness { None, Some, Twin, Full };

// A new record. After a lost answer, a record on the service is taken for it only when it wasn't there before and
// nobody else can have recorded it; where that can't be told, the user decides.
//
//     return recordOnce<ClientModel>(providers, {.path = "/clients",
//                                                .body = {{"nom", name}},
//                                                .likeness = [=](const ClientModel& found) { … },
//                                                .text = &ClientModel::nom,
//                                                .begun = begun});
template <class T>
struct RecordWrite {
    QString path;  // posted to, and listed at
    Json body = nullptr;
    std::function<Likeness(const T& found)> likeness;
    std::function<QString(const T& found)> text;  // what the user knows it by, and when it was recorded
    std::optional<DateTime> begun = {};  // when its form was opened: the form's own loss is found without a question

    // --- where it isn't as simple
    bool isInAnswer = true;                          // the answer to the write holds the record
    std::function<T(const Json& answer)> read = {};  // when it stands there in its own way
    std::function<Task<T>()> send = {};              // instead of posting the body
    QString listedAt = {};
    Json query = Json::object();                        // of the list
    std::function<Task<std::vector<T>>()> latest = {};  // instead of the list, read with ApiClient::getFresh
    QString key = {};                                   // where a lost write is noted, instead of under the path
    Millis preparedFor = 20s;                           // longer where nobody else can record anything meanwhile
    std::optional<qint64> latestBefore = {};            // the newest identifier there, if it is known without a look
};

// Gives the record as the service holds it. Fails with ApiException when nothing was recorded, and when that can't be
// told yet: the next attempt to save it looks for it first.
template <class T>
Task<T> recordOnce(Providers providers, RecordWrite<T> write);

// Reads beforehand what `recordOnce` has to know, while the user is still confirming: the write then goes out at once.
template <class T>
Task<void> prepareRecord(Providers providers, RecordWrite<T> write);

// For changes that the record itself shows afterwards, such as a cancellation. They need no look beforehand, and never
// a question to the user.
//
//     co_await changeOnce(providers, {"PUT", "/caisses/7", {{"nom", name}}},
//                         nowAt<CashBoxFile>(providers, "/caisses/7", [=](const CashBoxFile& now) { … }));
using Condition = std::function<Task<bool>()>;
Task<void> changeOnce(Providers providers, ApiWrite change, Condition isDone);
Task<void> deleteOnce(Providers providers, QString path, Condition isGone);  // also when somebody was quicker

template <class T>  // whether `isSo` holds for what the path gives now
Condition nowAt(Providers providers, QString path, std::type_identity_t<std::function<bool(const T& now)>> isSo);
template <class T>  // whether a list is without a record
Condition isGoneFrom(Providers providers, QString path, qint64 id);
Condition isNotFoundAt(Providers providers, QString path);  // of the record itself

// The same for a change that gives the changed record.
template <class T>
struct RecordChange {
    QString key;  // as "/ventes/7/annuler"
    std::function<Task<T>()> send;
    std::function<Task<std::optional<T>>()> changed;  // once it is changed, read with ApiClient::getFresh
};
template <class T>
Task<T> changeOnce(Providers providers, RecordChange<T> change);

// Asks which of the records that arrived is the one that was typed: its index among them, or their number for none of
// them; nothing when the user leaves the question open. The frame around the screens answers it.
struct ArrivedRecord {
    QString text;
    bool isAsTyped = true;  // false when the form says something else by now
};
using LostWriteQuestion = std::function<Task<std::optional<int>>(std::vector<ArrivedRecord> arrived)>;
extern const Provider<LostWriteQuestion> lostWriteQuestionProvider;

// ---

struct AnyRecord {
    qint64 id;
    std::any record;
};
struct AnyPage {
    std::vector<AnyRecord> records;
    qint64 total = 0;  // on all pages
    bool isLast = true;
};
struct AnyWrite {
    QString key;
    std::function<Task<AnyRecord>()> send;
    std::function<Task<AnyPage>(qint64 page)> list;
    std::function<Likeness(const AnyRecord& found)> likeness;
    std::function<QString(const AnyRecord& found)> text;
    Json body = nullptr;  // if it is known
    std::optional<DateTime> begun;
    Millis preparedFor;
    std::optional<qint64> latestBefore;
};
Task<AnyRecord> recordAnyOnce(Providers providers, AnyWrite write);
Task<void> prepareAnyRecord(Providers providers, AnyWrite write);
Task<void> sendUnread(Providers providers, ApiWrite write);  // all is well once the service has said yes
Task<std::any> changeAnyOnce(Providers providers, QString key, std::function<Task<std::any>()> send,
                             std::function<Task<std::any>()> changed);  // empty while it isn't

template <class T>
Task<AnyRecord> sendAny(Providers providers, RecordWrite<T> write) {
    if (write.send) {
        const T record = co_await write.send();
        co_return AnyRecord{record.id, record};
    }
    if (!write.isInAnswer) {
        co_await sendUnread(providers, {"POST", write.path, write.body});
        co_return AnyRecord{0, T{}};
    }
    const Json answer = co_await ApiClient{providers}.post(write.path, write.body);
    T record = write.read ? write.read(answer) : T{};
    if constexpr (Record<T>)
        if (!write.read) record = readRecord<T>(jsonAt(answer, "data"));
    co_return AnyRecord{record.id, record};
}

template <class T>
AnyPage anyPage(const std::vector<T>& records, qint64 total, bool isLast) {
    AnyPage page{{}, total, isLast};
    for (const T& record : records) page.records.push_back({record.id, record});
    return page;
}

template <class T>
Task<AnyPage> listAny(Providers providers, RecordWrite<T> write, qint64 number) {
    if (!write.latest) {
        if constexpr (Record<T>) {
            Json query = write.query;
            query["page"] = number;
            const QString path = write.listedAt.isEmpty() ? write.path : write.listedAt;
            const auto page = co_await ApiClient{providers}.getFresh<PageModel<T>>(path, query);
            co_return anyPage(page.elements, page.total, page.isEmpty() || number >= page.dernierePage);
        }
    }
    const std::vector<T> latest = co_await write.latest();
    co_return anyPage(latest, qint64(latest.size()), true);
}

template <class T>
AnyWrite anyWrite(const Providers& providers, const RecordWrite<T>& write) {
    const auto own = [](const AnyRecord& any) -> const T& { return std::any_cast<const T&>(any.record); };
    return {.key = write.key.isEmpty() ? write.path : write.key,
            .send = [=] { return sendAny(providers, write); },
            .list = [=](qint64 page) { return listAny(providers, write, page); },
            .likeness = [=, likeness = write.likeness](const AnyRecord& any) { return likeness(own(any)); },
            .text = [=, text = write.text](const AnyRecord& any) { return text(own(any)); },
            .body = write.body,
            .begun = write.begun,
            .preparedFor = write.preparedFor,
            .latestBefore = write.latestBefore};
}

template <class T>
Task<T> recordOnce(Providers providers, RecordWrite<T> write) {
    co_return std::any_cast<T>((co_await recordAnyOnce(providers, anyWrite(providers, write))).record);
}

template <class T>
Task<void> prepareRecord(Providers providers, RecordWrite<T> write) {
    return prepareAnyRecord(providers, anyWrite(providers, write));
}

template <class T>
Task<T> changeOnce(Providers providers, RecordChange<T> change) {
    const auto send = [](auto send) -> Task<std::any> { co_return std::any{co_await send()}; };
    const auto changed = [](auto changed) -> Task<std::any> {
        const std::optional<T> record = co_await changed();
        co_return record ? std::any{*record} : std::any{};
    };
    co_return std::any_cast<T>(co_await changeAnyOnce(
        providers, change.key, [=] { return send(change.send); }, [=] { return changed(change.changed); }));
}

template <class T>
Condition nowAt(Providers providers, QString path, std::type_identity_t<std::function<bool(const T& now)>> isSo) {
    const auto look = [](Providers providers, QString path, auto isSo) -> Task<bool> {
        co_return isSo(co_await ApiClient{providers}.getFresh<T>(path));
    };
    return [=] { return look(providers, path, isSo); };
}

template <class T>
Condition isGoneFrom(Providers providers, QString path, qint64 id) {
    return nowAt<std::vector<T>>(std::move(providers), std::move(path), [id](const std::vector<T>& left) {
        return std::ranges::find(left, id, &T::id) == left.end();
    });
}
