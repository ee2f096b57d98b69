#pragma once

#include <compare>
#include <optional>
#include <QDate>
#include <QDateTime>
#include <QString>

#include "engine/json.h"

// A moment to the microsecond, told in local time or in UTC. The same moment told in the other way is not equal:
// a record read from "…Z" differs from one without.
class DateTime {
public:
    static DateTime local(int year, int month, int day, int hour = 0, int minute = 0, int second = 0,
                          int microsecond = 0);
    static DateTime utc(int year, int month, int day, int hour = 0, int minute = 0, int second = 0,
                        int microsecond = 0);
    static DateTime fromMicroseconds(qint64 sinceEpoch, bool isUtc = false);
    static DateTime from(const QDateTime& time);

    // ISO 8601: a date alone, or with a time, a fraction and "Z" or an offset (which gives UTC).
    static std::optional<DateTime> parse(QStringView text);

    qint64 microseconds() const { return microseconds_; }  // since 1970 in UTC
    bool isUtc() const { return isUtc_; }

    QDate date() const;
    QTime time() const;
    QDateTime qt() const;

    DateTime toUtc() const { return fromMicroseconds(microseconds_, true); }
    DateTime toLocal() const { return fromMicroseconds(microseconds_, false); }
    DateTime startOfDay() const;
    DateTime addDays(int days) const;  // keeps the time of day
    DateTime addMilliseconds(qint64 milliseconds) const;

    QString iso() const;   // 2025-03-01T14:05:09.000Z, six digits only when needed
    QString text() const;  // the same with a blank for the "T"

    bool operator==(const DateTime&) const = default;
    // Earlier or later, whichever way each is told.
    bool isBefore(const DateTime& other) const { return microseconds_ < other.microseconds_; }

private:
    qint64 microseconds_ = 0;
    bool isUtc_ = false;
};

QString isoDate(const QDate& date);  // 2025-03-01

template <>
struct nlohmann::adl_serializer<QDate> {
    template <class AnyJson>
    static void to_json(AnyJson& json, const QDate& date) {
        if (date.isValid())
            json = isoDate(date);
        else
            json = nullptr;
    }
};
