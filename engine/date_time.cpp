#include "engine/date_time.h"

#include <QRegularExpression>

namespace {

constexpr qint64 microsecondsInSecond = 1'000'000;

// Local time is that of Senegal, UTC all year, however the computer is set: its days are those of the shop's books.
DateTime fromParts(const QDate& date, const QTime& time, int microsecond, bool isUtc) {
    const qint64 seconds = QDateTime{date, time, Qt::UTC}.toSecsSinceEpoch();
    return DateTime::fromMicroseconds(seconds * microsecondsInSecond + microsecond, isUtc);
}

// The fraction of the last whole second, also before 1970.
int fractionOf(qint64 microseconds) {
    const qint64 rest = microseconds % microsecondsInSecond;
    return int(rest < 0 ? rest + microsecondsInSecond : rest);
}

}  // namespace

DateTime DateTime::local(int year, int month, int day, int hour, int minute, int second, int microsecond) {
    return fromParts({year, month, day}, {hour, minute, second}, microsecond, false);
}

DateTime DateTime::utc(int year, int month, int day, int hour, int minute, int second, int microsecond) {
    return fromParts({year, month, day}, {hour, minute, second}, microsecond, true);
}

DateTime DateTime::fromMicroseconds(qint64 sinceEpoch, bool isUtc) {
    DateTime moment;
    moment.microseconds_ = sinceEpoch;
    moment.isUtc_ = isUtc;
    return moment;
}

DateTime DateTime::from(const QDateTime& time) {
    return fromMicroseconds(time.toMSecsSinceEpoch() * 1000, time.timeSpec() == Qt::UTC);
}

std::optional<DateTime> DateTime::parse(QStringView text) {
    static const QRegularExpression pattern{
        R"(^(\d{4})-?(\d\d)-?(\d\d)(?:[ T](\d\d)(?::?(\d\d)(?::?(\d\d)(?:[.,](\d+))?)?)?( ?[zZ]| ?([-+])(\d\d)(?::?(\d\d))?)?)?$)"};
    const QRegularExpressionMatch match = pattern.match(text.toString());
    if (!match.hasMatch()) return std::nullopt;

    const auto number = [&match](int group) { return match.capturedView(group).toInt(); };
    const QDate date{number(1), number(2), number(3)};
    const QTime time{number(4), number(5), number(6)};
    if (!date.isValid() || !time.isValid()) return std::nullopt;

    const int microsecond = match.captured(7).leftJustified(6, '0', true).toInt();
    const bool isUtc = !match.capturedView(8).isEmpty();
    DateTime moment = fromParts(date, time, microsecond, isUtc);
    const qint64 offsetMinutes = number(10) * 60 + number(11);
    const qint64 shift = offsetMinutes * 60 * microsecondsInSecond;
    moment.microseconds_ += match.capturedView(9) == u"-" ? shift : -shift;
    return moment;
}

QDateTime DateTime::qt() const {
    const qint64 milliseconds = (microseconds_ - fractionOf(microseconds_) % 1000) / 1000;
    return QDateTime::fromMSecsSinceEpoch(milliseconds, Qt::UTC);
}

QDate DateTime::date() const { return qt().date(); }

QTime DateTime::time() const { return qt().time(); }

DateTime DateTime::startOfDay() const { return fromParts(date(), {0, 0}, 0, isUtc_); }

DateTime DateTime::addDays(int days) const {
    const QDateTime moved = qt().addDays(days);
    return fromMicroseconds(moved.toSecsSinceEpoch() * microsecondsInSecond + fractionOf(microseconds_), isUtc_);
}

DateTime DateTime::addMilliseconds(qint64 milliseconds) const {
    return fromMicroseconds(microseconds_ + milliseconds * 1000, isUtc_);
}

QString DateTime::iso() const {
    const int fraction = fractionOf(microseconds_);
    QString text = qt().toString("yyyy-MM-dd'T'HH:mm:ss.") + QString::number(fraction / 1000).rightJustified(3, '0');
    if (fraction % 1000) text += QString::number(fraction % 1000).rightJustified(3, '0');
    return isUtc_ ? text + 'Z' : text;
}

QString DateTime::text() const { return iso().replace('T', ' '); }

QString isoDate(const QDate& date) { return date.toString(u"yyyy-MM-dd"); }
