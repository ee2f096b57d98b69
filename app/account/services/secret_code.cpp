#include "app/account/services/secret_code.h"

#include <QRandomGenerator>
#include <QRegularExpression>

static bool isTooSimple(const QString& code) {
    return code.count(code[0]) == code.size() || QString{"0123456789"}.contains(code) ||
           QString{"9876543210"}.contains(code);
}

bool isFourDigitCode(const QString& text) {
    static const QRegularExpression fourDigits{"^[0-9]{4}\\z"};
    return fourDigits.match(text).hasMatch();
}

QString codeRuleMessage(const QString& newCode) {
    if (!isFourDigitCode(newCode)) return "Tapez 4 chiffres.";
    return isTooSimple(newCode) ? "Ce code est trop simple : évitez 0000, 1234 ou 4321." : "";
}

QString makeConfirmationCode() {
    for (;;) {
        const QString code = QString{"%1"}.arg(QRandomGenerator::system()->bounded(10000), 4, 10, QChar{'0'});
        if (!isTooSimple(code)) return code;
    }
}
