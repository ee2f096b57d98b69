/*
 * Looks people up for the service and gives out its sessions and file paths, all in memory. Phone
 * numbers are compared by their local digits, so the way they are written doesn't matter. Tokens
 * and file paths take their numbers from the one counter behind newId().
 */
#include "tests/service/world.h"

#include <QCryptographicHash>

namespace server {

QString localDigits(const QString& phone) {
    QString digits;
    for (const QChar character : phone)
        if (character.isDigit()) digits += character;
    if (digits.startsWith("00221")) return digits.mid(5);
    // A number of nine digits or fewer may itself begin with 221 and stays whole, while "+221 77
    // 123 45 67" has twelve digits and becomes 771234567.
    if (digits.startsWith("221") && digits.size() > 9) return digits.mid(3);
    return digits;
}

int Conversation::unread() const {
    return int(std::count_if(messages.begin(), messages.end(),
                             [](const Message& message) { return !message.isOwn && !message.read; }));
}

Account* World::accountCalled(const QString& identifier) {
    // An identifier without digits can only match by e-mail. The pointer given back goes into
    // `accounts` and is lost when that vector grows.
    const QString digits = localDigits(identifier);
    for (Account& account : accounts) {
        if (!digits.isEmpty() && localDigits(account.phone) == digits) return &account;
        if (!account.email.isEmpty() && account.email.compare(identifier, Qt::CaseInsensitive) == 0) return &account;
    }
    return nullptr;
}

const Account* World::accountWithCode(const QString& code) const {
    for (const Account& account : accounts)
        if (!code.isEmpty() && account.referralCode.compare(code, Qt::CaseInsensitive) == 0) return &account;
    return nullptr;
}

const Membership* World::membership(const Account& account, Id shop) const {
    for (const Membership& membership : account.memberships)
        if (membership.shop == shop) return &membership;
    return nullptr;
}

QString World::newToken(const Account& account) {
    const Id number = newId();
    const auto hash = QCryptographicHash::hash("session " + QByteArray::number(number), QCryptographicHash::Sha256);
    // Looks like 101| with 40 hexadecimal digits after it; the number in front keeps tokens
    // distinct.
    const QString token = QString("%1|%2").arg(number).arg(QString::fromLatin1(hash.toHex().first(40)));
    tokens[token] = account.id;
    return token;
}

QString World::keepFile(const QByteArray& content) {
    const QString path = QString("/storage/photos/%1.jpg").arg(newId());
    files[path] = content;
    return path;
}

void World::endSessions(const Account& account) {
    tokens.removeIf([&](const auto& token) { return token.value() == account.id; });
}

}  // namespace server
