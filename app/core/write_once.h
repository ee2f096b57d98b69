#pragma once

#include <any>

#include "app/core/api_client.h"

// Writes that create a record, move money or change one of them. The shop's line is poor, and the service has no key
// against repeats: when an answer was lost, only a look at the service tells what became of the write. These functions
// take that look. What they tell is so on the service: the write was done, or nothing was. Where no look succeeds, they
// fail with an ApiException that is in doubt; called again they do nothing twice, even when the program was ended
// before the answer came.

inline constexpr Millis lateArrival = 10s;  // a write that has not arrived by then never will

// How far a record found on the service agrees with the one that was sent.
enum class Likeness {
    None,
    Similar,      // it is about the same thing
    Equal,        // all of it agrees, but a colleague may have recorded the same: the user is asked
    Unmistakable  // all of it agrees, and nobody would record it twice: the number of a phone is in it, say
};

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
    std::optional<qint64> latestBefore = {};            // the newest identifier there, if it is known without a look
};

// Gives the record as the service holds it.
template <class T>
Task<T> recordOnce(Providers providers, RecordWrite<T> write);

// Reads beforehand what `recordOnce` has to know, while the user is still confirming: the write then goes out at once.
template <class T>
Task<void> prepareRecord(Providers providers, RecordWrite<T> write);

// A change that the record itself shows afterwards, such as a cancellation. It needs no look beforehand and never a
// question to the user; one that was lost is sent again, which harms nobody.
//
//     co_await changeOnce(providers, {"POST", "/dettes/7/annuler"},
//                         nowAt<DetteModel>(providers, "/dettes/7", &DetteModel::isCancelled));
//
// A condition that finds something else than was there and than was wanted fails with `changedMeanwhile`.
using Condition = std::function<Task<bool>()>;
Task<void> changeOnce(Providers providers, ApiWrite change, Condition isDone);
Task<void> changeOnce(Providers providers, QString path, std::function<Task<void>()> send, Condition isDone);
// What comes to the same however often it is done, such as a deletion, needs no condition.
Task<void> changeOnce(Providers providers, ApiWrite change);

ApiException changedMeanwhile(const Providers& providers, const QString& told);  // by a colleague; the screens load it

template <class T>  // whether `isSo` holds for what the path gives now
Condition nowAt(Providers providers, QString path, std::type_identity_t<std::function<bool(const T& now)>> isSo);

// The same for a change that gives the changed record.
template <class T>
struct RecordChange {
    QString path;  // as "/ventes/7/annuler"
    std::function<Task<T>()> send;
    std::function<Task<std::optional<T>>()> changed;  // once it is changed, read with ApiClient::getFresh
};
template <class T>
Task<T> changeOnce(Providers providers, RecordChange<T> change);

// What a form makes of a record that others may change meanwhile: only what was typed changes. Gives the record's facts
// as they are from then on.
struct RecordEdit {
    ApiWrite write;                   // all facts go out as its body
    Json typed, shown;                // the record's facts in the form, and as the form got them
    std::function<Task<Json>()> now;  // as the service has them, read with ApiClient::getFresh
    std::function<Task<void>(Json facts, Json changes)> send = {};  // where it isn't as simple
};
Task<Json> editOnce(Providers providers, RecordEdit edit);
extern const Json newImage;  // typed in place of an image's address, which is another once the new one is there

// A report, say, which nothing on the service shows afterwards: who makes it hears that it may be done.
Task<void> sendUnseen(Providers providers, ApiWrite write, QString perhapsDone);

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
    qint64 id = 0;
    std::any record = {};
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
    std::optional<qint64> latestBefore;
};
Task<AnyRecord> recordAnyOnce(Providers providers, AnyWrite write);
Task<void> prepareAnyRecord(Providers providers, AnyWrite write);
Task<void> sendUnread(Providers providers, ApiWrite write);  // all is well once the service has said yes

template <class T>
Task<AnyRecord> sendAny(Providers providers, RecordWrite<T> write) {
    T record;
    if (write.send) {
        record = co_await write.send();
    } else if (!write.isInAnswer) {
        co_await sendUnread(providers, {"POST", write.path, write.body});
    } else {
        const Json answer = co_await ApiClient{providers}.post(write.path, write.body);
        if (write.read)
            record = write.read(answer);
        else if constexpr (Record<T>)
            record = readRecord<T>(jsonAt(answer, "data"));
    }
    co_return AnyRecord{record.id, record};
}

template <class T>
Task<AnyPage> listAny(Providers providers, RecordWrite<T> write, qint64 number) {
    std::vector<T> records;
    AnyPage page;
    if (write.latest) {
        records = co_await write.latest();
        page.total = qint64(records.size());
    } else if constexpr (Record<T>) {
        Json query = write.query;
        query["page"] = number;
        const QString path = write.listedAt.isEmpty() ? write.path : write.listedAt;
        const auto listed = co_await ApiClient{providers}.getFresh<PageModel<T>>(path, query);
        records = listed.elements;
        page = {{}, listed.total, listed.isEmpty() || number >= listed.dernierePage};
    }
    for (const T& record : records) page.records.push_back({record.id, record});
    co_return page;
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
    const auto result = std::make_shared<std::optional<T>>();
    const auto look = [](auto changed, auto result) -> Task<bool> {
        *result = co_await changed();
        co_return result->has_value();
    };
    co_await changeOnce(
        providers, change.path, [=] { return keepResult(change.send(), result); },
        [=] { return look(change.changed, result); });
    co_return **result;
}

template <class T>
Condition nowAt(Providers providers, QString path, std::type_identity_t<std::function<bool(const T& now)>> isSo) {
    const auto look = [](Providers providers, QString path, auto isSo) -> Task<bool> {
        co_return isSo(co_await ApiClient{providers}.getFresh<T>(path));
    };
    return [=] { return look(providers, path, isSo); };
}
