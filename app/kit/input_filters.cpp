/*
 * Repairs and groups what is typed or pasted into fields, and reads numbers back from the result.
 * A formatter gets the value before and after an edit and returns the one to keep; giving back the
 * earlier one rejects the edit. The two azerty formatters share one memory of the digits typed so
 * far.
 */
#include "app/kit/input_filters.h"

#include <QRegularExpression>

namespace {

// ASCII only, unlike QChar::isDigit, which accepts digits of other scripts.
bool isDigit(QChar letter) { return letter >= u'0' && letter <= u'9'; }
bool isOfPercentage(QChar letter) { return isDigit(letter) || letter == u','; }

QString digitsOf(QString text) {
    text.removeIf([](QChar letter) { return !isDigit(letter); });
    return text;
}

QString repaired(QString text, bool withHyphens) {
    for (QChar& letter : text) {
        const auto digit = azertyDigitKeys.indexOf(letter);
        if (digit >= 0 && (letter != u'-' || withHyphens)) letter = QChar(u'0' + int(digit));
    }
    return text;
}

// A text arrives key by key, and those before are digits already. Only where they all came by such keys is a hyphen the
// key of the 6.
QString typedBlindly(const QString& text) {
    // Typed with the keys of 2 and 6, "é" becomes "2", then "2-" matches the digits so far and
    // becomes "26". A real "2" is not remembered, so a hyphen after it stays.
    static QString digitsSoFar;
    const QString digits = digitsOf(text);
    const bool isBlind = digits.isEmpty() || digits == digitsSoFar;
    const QString result = repaired(text, isBlind);
    digitsSoFar = isBlind ? digitsOf(result) : QString{};
    return result;
}

// The francs of "25 000,00 F", "1,000.50" or "25.000".
std::optional<QString> wholeFrancs(const QString& text) {
    static const QRegularExpression amount{
        "^[^\\d\\-−]*(\\d{1,3}(?:([ .,'’])\\d{3})(?:\\2\\d{3})*|\\d+)(?:[.,]\\d*)?\\D*$"};
    const auto found = amount.match(text.simplified());
    return found.hasMatch() ? std::optional{digitsOf(found.captured(1))} : std::nullopt;
}

}  // namespace

TextValue upperCaseFormatter(const TextValue&, TextValue now) {
    return rewrite(now, [&now](int at) { return QString{now.text[at].toUpper()}; });
}

TextValue groupedDigitsFormatter(const TextValue& before, TextValue now) {
    const int start = std::min(before.anchor, before.caret), length = now.caret - start;
    // Deleted forwards, a dot comes back: the next key deletes what follows it.
    const bool isDotDeleted = length == 0 && now.text.size() + 1 == before.text.size() && before.text[start] == '.';
    if (length > 1) {  // pasted
        const auto francs = wholeFrancs(now.text.mid(start, length));
        if (!francs) return before;
        now.replace(start, length, *francs);
    }
    now = keepDigits()(before, now);
    // From the right, so that positions still to come stay valid: "1234567" gets a dot at 4, then
    // at 1, and becomes "1.234.567".
    for (int at = int(now.text.size()) - 3; at > 0; at -= 3) now.replace(at, 0, ".");
    if (isDotDeleted) now.anchor = ++now.caret;
    return now;
}

TextValue azertyDigitFormatter(const TextValue&, TextValue now) {
    now.text = typedBlindly(now.text);
    return now;
}

TextValue azertyNumberFormatter(const TextValue&, TextValue now) {
    static const QRegularExpression number{"^[0-9&é\"'(\\-è_çà]{6,}$"};
    const QString typed = now.text.trimmed();
    if (!number.match(typed).hasMatch()) return now;
    const QString digits = typedBlindly(typed);
    // "12-34-56" keeps its hyphens in the repair and so is left as typed.
    return digits == typed || !std::ranges::all_of(digits, isDigit) ? now : TextValue::endingIn(digits);
}

TextValue percentFormatter(const TextValue& before, TextValue now) {
    now.text.replace('.', ',');
    now = keepOnly(isOfPercentage)(before, now);
    const auto comma = now.text.indexOf(',');
    // From the comma on, "12,50" has 5 - 2 = 3 characters and stays; "10,000" has 4 and becomes
    // "10000".
    if (comma >= 0 && now.text.size() - comma > 3) now.replace(int(comma), 1, "");  // "10.000" is an amount
    return now.text.count(',') > 1 ? before : now;
}

QString groupDigitsWithDots(const QString& text) { return groupedDigitsFormatter({}, {text}).text; }

std::optional<qint64> typedNumber(const QString& text) {
    constexpr qint64 greatest = 999'999'999'999;  // a longer one is a barcode or a phone's, typed into the wrong field
    bool isNumber = false;
    // Without digits, or with more than fit into 64 bits, the conversion fails and the result is
    // none.
    const qint64 number = digitsOf(text).toLongLong(&isNumber);
    return isNumber && number <= greatest ? std::optional{number} : std::nullopt;
}

// "12,5 %" gives 12.5; an empty text or one with two commas gives 0.
double typedPercent(QString text) {
    text.removeIf([](QChar letter) { return !isOfPercentage(letter); });
    return text.replace(',', '.').toDouble();
}
