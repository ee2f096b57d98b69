#pragma once

#include <any>

#include "app/core/api_client.h"

// Writes that create a record or move money. The shop's line is poor, and the service has no key against repeats: when
// an answer was lost, only a look at the service tells whether the record is there. `recordOnce` takes that look, and
// never sends such a write a second time without one. A record is taken for the lost one only when it is new since and
// agrees in everything that was sent; where that can't be told for sure, the user decides. So it is, too, when the
// program was ended before the answer came.

inline constexpr Millis lateArrival = 10s;  // what has not arrived by then was never on its way

enum class Likeness { None, Some, Full };  // of a record with what was sent: in what it is about, or in everything

template <class T>
struct RecordWrite {
    QString place;  // where it is recorded, as "/dettes": what was lost elsewhere is of no account
    std::function<Task<T>()> send;
    std::function<Task<std::vector<T>>()> latest;  // the newest records there, read with ApiClient::getFresh
    std::function<Likeness(const T& record)> likeness;
    std::function<QString(const T& record)> text;  // what the user knows it by
    std::optional<DateTime> begun = {};  // when its form was opened: the form's own loss is found without a question
    Millis preparedFor = 20s;            // longer for what nobody else can record meanwhile
    std::optional<qint64> latestBefore = {};  // the newest identifier there, if it is known without a look
};

// The record as the service holds it. Fails with ApiException when nothing was recorded, and when nobody can tell yet:
// saved again, it is looked for first.
template <class T>
Task<T> recordOnce(Providers providers, RecordWrite<T> write);

// Reads beforehand what `recordOnce` has to know, while the user is still confirming: the write then goes out at once.
template <class T>
Task<void> prepareRecord(Providers providers, RecordWrite<T> write);

// A change that shows on the record itself, such as its cancellation. It needs no look beforehand, and never a
// question.
template <class T>
struct RecordChange {
    QString place;  // as "/ventes/7/annuler"
    std::function<Task<T>()> send;
    std::function<Task<std::optional<T>>()> changed;  // the record, once it is changed, read with ApiClient::getFresh
};
template <class T>
Task<T> changeOnce(Providers providers, RecordChange<T> change);

// A record that goes: `left` gives those that are still there, read with ApiClient::getFresh.
template <class T>
Task<void> deleteOnce(Providers providers, QString path, T record, std::function<Task<std::vector<T>>()> left);

// Asks which of the records that arrived is the one that was typed: its place among them, or their number for none of
// them; nothing when the user leaves the question open. The frame around the screens answers it.
using LostWriteQuestion = std::function<Task<std::optional<int>>(QStringList arrived)>;
extern const Provider<LostWriteQuestion> lostWriteQuestionProvider;

// ---

struct AnyRecord {
    qint64 id;
    std::any record;
};
using AnyWrite = RecordWrite<AnyRecord>;
Task<AnyRecord> recordAnyOnce(Providers providers, AnyWrite write);
Task<void> prepareAnyRecord(Providers providers, AnyWrite write);

template <class T>
AnyWrite anyWrite(RecordWrite<T> write) {
    const auto wrap = [](const T& record) { return AnyRecord{record.id, record}; };
    const auto unwrap = [](const AnyRecord& any) { return std::any_cast<const T&>(any.record); };
    const auto send = [](auto send, auto wrap) -> Task<AnyRecord> { co_return wrap(co_await send()); };
    const auto latest = [](auto latest, auto wrap) -> Task<std::vector<AnyRecord>> {
        std::vector<AnyRecord> wrapped;
        for (const T& record : co_await latest()) wrapped.push_back(wrap(record));
        co_return wrapped;
    };
    return {.place = write.place,
            .send = [=, own = write.send] { return send(own, wrap); },
            .latest = [=, own = write.latest] { return latest(own, wrap); },
            .likeness = [=, own = write.likeness](const AnyRecord& any) { return own(unwrap(any)); },
            .text = [=, own = write.text](const AnyRecord& any) { return own(unwrap(any)); },
            .begun = write.begun,
            .preparedFor = write.preparedFor,
            .latestBefore = write.latestBefore};
}

template <class T>
Task<T> recordOnce(Providers providers, RecordWrite<T> write) {
    co_return std::any_cast<T>((co_await recordAnyOnce(std::move(providers), anyWrite(std::move(write)))).record);
}

template <class T>
Task<void> prepareRecord(Providers providers, RecordWrite<T> write) {
    return prepareAnyRecord(std::move(providers), anyWrite(std::move(write)));
}

template <class T>
Task<T> changeOnce(Providers providers, RecordChange<T> change) {
    const auto latest = [](auto changed) -> Task<std::vector<T>> {
        const std::optional<T> record = co_await changed();
        co_return record ? std::vector{*record} : std::vector<T>{};
    };
    return recordOnce<T>(std::move(providers),
                         {.place = change.place,
                          .send = change.send,
                          .latest = [=, changed = change.changed] { return latest(changed); },
                          .likeness = [](const T&) { return Likeness::Full; },
                          .text = [](const T&) { return QString{}; },
                          .begun = DateTime::from(QDateTime::fromSecsSinceEpoch(0)),  // whoever wanted it
                          .latestBefore = 0});
}

template <class T>
Task<void> deleteOnce(Providers providers, QString path, T record, std::function<Task<std::vector<T>>()> left) {
    const auto send = [](ApiClient client, QString path, T record) -> Task<T> {
        co_await client.deleteJson(path);
        co_return T{record};
    };
    const auto gone = [](auto left, T record) -> Task<std::optional<T>> {
        const std::vector<T> others = co_await left();
        const bool isThere = std::ranges::find(others, record.id, &T::id) != others.end();
        co_return isThere ? std::nullopt : std::optional{record};
    };
    co_await changeOnce<T>(providers, {.place = path,
                                       .send = [=] { return send(providers.read(apiClientProvider), path, record); },
                                       .changed = [=] { return gone(left, record); }});
}
