#pragma once

#include <optional>
#include <QMap>

#include "tests/service/shop.h"

// Everybody who uses the service, with their shops.
namespace server {

struct Membership {
    Id shop;
    QString role;                       // "proprietaire", "gerant" or "employe"
    std::optional<QStringList> access;  // the areas an employee may open; none: all of them
    QString nickname;                   // what the team calls this person, when it isn't the account's name
};

struct Account {
    Id id;
    QString name, phone, email, secret;
    QString role;  // "gerant", "employe" or "administrateur"
    QString town, district, description, photo;
    std::vector<Membership> memberships;
    bool mustChangeSecret = false;
    QString socialProvider, socialId;  // signs in without a secret
    QString referralCode;
    MaybeId referredBy;
    bool showsViews = false;
    QString pushToken;
    QMap<QString, int> screenViews;
};

// A code shown on a computer, for a phone that is signed in to validate.
struct QrTicket {
    DateTime expiry;
    MaybeId account;
};

class World {
public:
    std::vector<Account> accounts;
    std::vector<Shop> shops;
    QMap<QString, Id> tokens;  // to accounts
    QMap<QString, QrTicket> qrTickets;
    QMap<QString, QByteArray> files;  // pictures, by path: "/storage/…"

    // By phone number, however it is written, or by e-mail.
    Account* accountCalled(const QString& identifier);
    const Account* referrer(const QString& code) const;
    const Membership* membership(const Account& account, Id shop) const;

    QString newToken(const Account& account);
    void endSessions(const Account& account);
    Id newId() { return ++lastId_; }

private:
    Id lastId_ = 100;
};

// The digits of a Senegalese number without its country code.
QString localDigits(const QString& phone);

}  // namespace server
