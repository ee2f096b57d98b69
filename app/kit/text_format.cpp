/*
 * Turns values into the French text shown on screen. Amounts and counts go through the inFrench
 * for numbers, most dates through the one for dates, and a dash stands for what is absent. Narrow
 * no-break spaces group the digits and join an amount to its currency. The functions at the end
 * prepare names and other texts for joining, searching and initials.
 */
#include "app/kit/text_format.h"

#include <cmath>
#include <QLocale>
#include <QRegularExpression>

#include "app/core/offline_cache.h"
#include "app/kit/currency.h"

namespace {

constexpr QChar narrowSpace{0x202F};
const QString absent{"—"};

const QLocale& french() {
    static const QLocale locale{QLocale::French, QLocale::France};
    return locale;
}

QString inFrench(double number) {
    const bool isWhole = number == std::round(number);  // a huge one would lose its last francs below
    const double rounded = (isWhole ? number : std::round(number * 1000) / 1000) + 0.0;  // never "-0"
    // Three decimals are written even for whole numbers, so that the loop stops at the comma: 100
    // gives "100,000", then "100,", then "100". Without them it would eat the zeros of 100 itself.
    QString text = french().toString(rounded, 'f', 3);
    while (text.endsWith('0')) text.chop(1);
    if (text.endsWith(',')) text.chop(1);
    return narrowNumberSpaces(text);
}

QString withUnit(const QString& number, const QString& unit) {
    return number + narrowSpace + unit + narrowSpace + currencySign;
}

QString inFrench(const QDate& date, const char* month) {
    const QString day = date.day() == 1 ? "1er" : QString::number(date.day());
    return date.isValid() ? day + ' ' + french().toString(date, month) : absent;
}

QDate dateOf(const std::optional<DateTime>& time) { return time ? time->date() : QDate{}; }

// The word mustn't be empty. A character beyond 16 bits takes two QChars, and one of them alone
// would be no letter.
QString upperFirst(const QString& word) { return word.left(word.front().isHighSurrogate() ? 2 : 1).toUpper(); }

}  // namespace

QString formatMoney(std::optional<double> amount) {
    return amount ? inFrench(*amount) + narrowSpace + currencySign : absent;
}

QString formatSignedMoney(double amount) { return (amount < 0 ? "−" : "+") + formatMoney(std::abs(amount)); }

QString formatMoneyCompact(std::optional<double> amount) {
    const double size = std::abs(amount.value_or(0));
    // An absent amount counts as 0 and leaves here, so the lines below can read it. Of the larger
    // ones, 150 600 gives 151 k, 1 500 000 gives 1,50 M and 12 400 000 gives 12 M.
    if (size < 100'000) return formatMoney(amount);
    const QString sign = *amount < 0 ? "-" : "";
    if (size < 1'000'000) return withUnit(sign + QString::number(std::round(size / 1000), 'f', 0), "k");
    const double millions = size / 1'000'000;
    if (millions < 10) return withUnit(sign + QString::number(millions, 'f', 2).replace('.', ','), "M");
    return withUnit(sign + QString::number(std::round(millions), 'f', 0), "M");
}

QString formatCount(std::optional<double> count) { return count ? inFrench(*count) : absent; }

QString formatCountOf(double count, const QString& what) {
    // French has the plural from 2 on: 0 and 1,5 stay singular. The s goes at the very end, so the
    // text passed has to form its plural there.
    return formatCount(count) + ' ' + what + (count < 2 ? "" : "s");
}

QString narrowNumberSpaces(QString text) {
    for (QChar& character : text)
        if (character == ' ' || character == QChar{0x00A0}) character = narrowSpace;
    return text;
}

QString formatDateDayMonthYear(const QDate& date) { return inFrench(date, "MMM yyyy"); }
QString formatDateDayMonthYear(const std::optional<DateTime>& time) { return formatDateDayMonthYear(dateOf(time)); }
QString formatLongDateFr(const QDate& date) { return inFrench(date, "MMMM yyyy"); }
QString formatLongDateFr(const std::optional<DateTime>& time) { return formatLongDateFr(dateOf(time)); }

QString formatWeekdayFr(const QDate& date) { return french().toString(date, "dddd"); }

QString formatRelativeTime(const std::optional<DateTime>& time) {
    if (!time) return absent;
    // Whole units are counted, rounded down: 119 minutes are 1 h, and 47 hours are 1 j. A time
    // still to come gives less than 1 minute and so reads as just now.
    const qint64 minutes = (now().microseconds() - time->microseconds()) / 60'000'000, hours = minutes / 60;
    if (minutes < 1) return "à l’instant";
    if (minutes < 60) return QString{"il y a %1 min"}.arg(minutes);
    if (hours < 24) return QString{"il y a %1 h"}.arg(hours);
    if (hours < 7 * 24) return QString{"il y a %1 j"}.arg(hours / 24);
    return formatDateDayMonthYear(time);
}

QString formatClockTime(const DateTime& time) { return time.toLocal().time().toString("HH:mm"); }

QString clockSuffix(const std::optional<DateTime>& time) {
    // Midnight, as stored and before any change to local time, is taken to mean that only the day
    // is known.
    const bool isKnown = time && time->time() != QTime{0, 0};
    return isKnown ? " · " + formatClockTime(*time) : QString{};
}

// Counts calendar days, not spans of 24 hours: 23:50 seen at 00:10 is already 1. A later day gives
// a negative number, which ageOf writes as a date.
int daysFromToday(const DateTime& time) { return int(time.toLocal().date().daysTo(now().date())); }

QString ageOf(const DateTime& date) {
    const QString time = formatClockTime(date);
    switch (daysFromToday(date)) {
        case 0: return "de " + time;
        case 1: return "d’hier " + time;
        default: return "du " + date.toLocal().date().toString("dd/MM") + " " + time;
    }
}

QString offlineBannerText(const OfflineState& state) {
    const bool isOfService = state.trouble == LineTrouble::OfService,
               isUntrusted = state.trouble == LineTrouble::Untrusted;
    // With cached data the text tells their age, and only an outage of the service is worded
    // apart; without any, each trouble has its own text. The advice follows an untrusted line in
    // both cases.
    const QString line = state.cacheDate ? (isOfService ? "Panne de Tolvi" : "Hors ligne") + QString{" — données "} +
                                               ageOf(*state.cacheDate)
                         : isOfService ? "Tolvi a une panne"
                         : isUntrusted ? "Connexion non sûre"
                                       : "Pas de connexion internet";
    return isUntrusted ? line + ". " + untrustedLineAdvice : line;
}

QString joinKnown(std::initializer_list<std::optional<QString>> texts, const QString& between) {
    QStringList known;
    for (const auto& text : texts) known += text.value_or(QString{});
    return joinKnown(std::move(known), between);
}
QString joinKnown(QStringList texts, const QString& between) {
    texts.removeAll({});
    return texts.join(between);
}

QString searchForm(const QString& text) {
    // Decomposing turns é into e and a separate accent, which the next step can remove.
    // "Porte-Clés" becomes "porte cles". Both texts of a comparison have to pass through here.
    QString form = text.toLower().normalized(QString::NormalizationForm_D);
    form.removeIf([](QChar character) { return character.category() == QChar::Mark_NonSpacing; });
    return form.replace('-', ' ').simplified();
}

QString nameInitials(const QString& name) {
    static const QRegularExpression punctuation{"\\p{P}"};
    QString initials;
    // Punctuation is removed without leaving a space, so "Porte-clés bleu" has two words and gives
    // "PB".
    for (const QString& word : QString{name}.remove(punctuation).simplified().split(' ', Qt::SkipEmptyParts).mid(0, 2))
        initials += upperFirst(word);
    return initials.isEmpty() ? "?" : initials;
}

QString firstLetter(const QString& name) {
    const QString trimmed = name.trimmed();
    return trimmed.isEmpty() ? "?" : upperFirst(trimmed);
}
