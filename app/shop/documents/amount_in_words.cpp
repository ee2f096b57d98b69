/*
 * Writes whole amounts out in French words. The number is split into milliards, millions,
 * thousands and the rest, each group is worded by the helpers for smaller numbers, and the groups
 * are joined by spaces. Zero and the sign are dealt with at the entry point, because the helpers
 * give an empty text for zero.
 */
#include "app/shop/documents/amount_in_words.h"

#include <QStringList>

namespace {

const QStringList units{"",         "un",     "deux",  "trois",    "quatre",   "cinq",    "six",
                        "sept",     "huit",   "neuf",  "dix",      "onze",     "douze",   "treize",
                        "quatorze", "quinze", "seize", "dix-sept", "dix-huit", "dix-neuf"};
const QStringList tens{"", "", "vingt", "trente", "quarante", "cinquante", "soixante"};

// The seventies and nineties count on from sixty and eighty with the words for 10 to 19: 75 takes
// units[15], "soixante-quinze". The order of the tests matters, as 71 takes "et" but 81 and 91
// don't.
QString belowHundred(int number) {
    if (number < 20) return units[number];
    const int ten = number / 10, unit = number % 10;
    if (number == 71) return "soixante et onze";
    if (ten == 7) return "soixante-" + units[unit + 10];
    if (ten == 9) return "quatre-vingt-" + units[unit + 10];
    if (ten == 8) return unit == 0 ? "quatre-vingts" : "quatre-vingt-" + units[unit];
    if (unit == 1) return tens[ten] + " et un";
    return unit == 0 ? tens[ten] : tens[ten] + "-" + units[unit];
}

// "cent" takes its "s" only when multiplied and last: 200 is "deux cents", 201 "deux cent un".
QString belowThousand(int number) {
    const int hundreds = number / 100, rest = number % 100;
    if (hundreds == 0) return belowHundred(rest);
    const QString many = hundreds == 1 ? "cent" : units[hundreds] + " cent";
    if (rest > 0) return many + " " + belowHundred(rest);
    return hundreds == 1 ? many : many + "s";
}

// "cents" and "quatre-vingts" lose their "s" in front of "mille".
QString thousands(int count) {
    if (count == 1) return "mille";
    QString words = belowThousand(count);
    if (words.endsWith(u"cents") || words.endsWith(u"vingts")) words.chop(1);
    return words + " mille";
}

QString inWords(quint64 amount) {
    QStringList groups;
    const auto add = [&](quint64 scale, const QString& name) {
        const quint64 count = amount / scale;
        // The count is worded by the same function, so it may itself exceed a thousand.
        if (count > 0) groups += inWords(count) + " " + name + (count > 1 ? "s" : "");
        amount %= scale;
    };
    add(1'000'000'000, "milliard");
    add(1'000'000, "million");
    if (amount >= 1000) groups += thousands(int(amount / 1000));
    if (amount % 1000 > 0) groups += belowThousand(int(amount % 1000));
    return groups.join(' ');
}

}  // namespace

QString amountInWordsCapitalised(qint64 amount) {
    // Negating after the conversion to unsigned also works for the lowest qint64, whose positive
    // counterpart doesn't fit the signed type.
    QString words = amount == 0  ? QString{"zéro"}
                    : amount < 0 ? "moins " + inWords(-quint64(amount))
                                 : inWords(quint64(amount));
    words[0] = words[0].toUpper();
    return words;
}
