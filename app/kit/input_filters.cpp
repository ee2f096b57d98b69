#include "app/kit/input_filters.h"

#include <QRegularExpression>

namespace {

bool isDigit(QChar letter) { return letter >= u'0' && letter <= u'9'; }

QChar azertyDigit(QChar letter) {
    static const QString keys = "à&é\"'(-è_ç";
    const auto digit = keys.indexOf(letter);
    return digit < 0 ? letter : QChar(u'0' + int(digit));
}

}  // namespace

TextValue upperCaseFormatter(const TextValue&, TextValue now) {
    return rewrite(now, [&now](int at) { return QString{now.text[at].toUpper()}; });
}

TextValue groupedDigitsFormatter(const TextValue& before, TextValue now) {
    now = keepDigits()(before, now);
    for (int at = int(now.text.size()) - 3; at > 0; at -= 3) now.replace(at, 0, ".");
    return now;
}

TextValue azertyDigitFormatter(const TextValue&, TextValue now) {
    now.text = azertyToDigits(now.text);
    return now;
}

TextValue azertyNumberFormatter(const TextValue&, TextValue now) {
    static const QRegularExpression number{"^[0-9&é\"'(\\-è_çà]{6,}$"};
    const QString digits = azertyToDigits(now.text.trimmed());
    if (!number.match(now.text.trimmed()).hasMatch() || digits == now.text.trimmed()) return now;
    return TextValue::endingIn(digits);
}

QString azertyToDigits(QString text) {
    for (QChar& letter : text) letter = azertyDigit(letter);
    return text;
}

QString groupDigitsWithDots(const QString& text) { return groupedDigitsFormatter({}, {text}).text; }

std::optional<qint64> typedNumber(const QString& text) {
    QString digits = text;
    digits.removeIf([](QChar letter) { return !isDigit(letter); });
    bool isNumber = false;
    const qint64 number = digits.toLongLong(&isNumber);
    return isNumber ? std::optional{number} : std::nullopt;
}
