/*
 * Reduces typed numbers to digits and adds or removes 221 by prefix and length alone, while
 * display only groups what fits the Senegalese pattern.
 */
#include "app/core/phone_numbers.h"

#include <QRegularExpression>

static QString digitsIn(QString text) {
    static const QRegularExpression others{"[^0-9]"};
    return text.remove(others);
}

QString normalizePhoneDigits(const QString& phone) {
    const QString digits = digitsIn(phone);
    if (digits.startsWith(u"00")) return digits.mid(2);
    // Up to nine digits count as local and get 221; ten or more are taken to carry their country
    // code already.
    return digits.size() >= 10 ? digits : "221" + digits;
}

QString toLocalPhoneDigits(const QString& phone) {
    QString digits = digitsIn(phone);
    if (digits.startsWith("00221")) digits.remove(0, 5);
    // Only 3 + 9 digits lose the prefix, so a nine-digit number that itself begins with 221 stays
    // whole.
    if (digits.startsWith("221") && digits.size() == 12) digits.remove(0, 3);
    return digits;
}

QString formatPhone(const std::optional<QString>& phone) {
    static const QRegularExpression between{"[ .-]"}, senegalese{"^([37]\\d)(\\d{3})(\\d\\d)(\\d\\d)$"};
    const QString stored = phone.value_or(QString{});
    const auto groups = senegalese.match(QString{stored}.remove(between));
    return groups.hasMatch() ? groups.capturedTexts().mid(1).join(' ') : stored;
}
