#pragma once

#include <QMap>

#include "tests/service/listings.h"
#include "tests/service/shop.h"

// Everybody who uses the service, with their shops.
namespace server {

struct Membership {
    Id shop;
    QString role;                       // "proprietaire", "gerant" or "employe"
    std::optional<QStringList> access;  // the areas an employee may open; none: all of them
    QString nickname;                   // what the shop calls this person, when it isn't the account's name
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
    MaybeId referrer;
    DateTime joined;
    int profileViews = 0;
    bool showsViews = false;
    QMap<QString, int> screenViews;
    bool isVerified = false, isSuspended = false;
    std::optional<DateTime> lastSeen;
};

// A code shown on a computer, for a phone that is signed in to validate.
struct QrTicket {
    DateTime expiry;
    MaybeId account;
};

struct Notification {
    Id id, account;
    QString title, message, type, sourceType;
    MaybeId source;
    DateTime created;
    std::optional<DateTime> read;
};

struct Message {
    Id id;
    bool isOwn = false;  // written by the account
    QString text;
    DateTime created;
    std::optional<DateTime> read = {};  // by the other side
    QString type = "texte", file = {};
    std::optional<Francs> offer = {};
};

// As one account knows it.
struct Conversation {
    Id id, account;
    Id partner = 0;  // who it is with
    QString partnerName, partnerShop = {}, partnerPhone = {};
    std::vector<Message> messages = {};  // oldest first
    bool isPinned = false, isArchived = false, isSupport = false;
    MaybeId listing = {};  // that it is about

    int unread() const;
};

struct Report {
    Id account, about;  // another account, or a listing
    QString reason, details = {};
};

// For the shops' dashboards.
struct Tip {
    Id id;
    QString title, text;
    bool isShown = true;
};

class World {
public:
    std::vector<Account> accounts;
    std::vector<Shop> shops;
    std::vector<Notification> notifications;  // oldest first
    std::vector<Conversation> conversations;
    std::vector<Order> orders;  // oldest first
    std::vector<Tip> tips;
    std::vector<Report> reports;
    std::vector<Listing> listings;
    std::set<std::pair<Id, Id>> follows;  // which account follows which shop
    std::set<std::pair<Id, Id>> blocks;   // who doesn't want to hear of whom
    QMap<QString, Id> tokens;             // to accounts
    QMap<QString, QrTicket> qrTickets;
    QMap<QString, QByteArray> files;  // of pictures and messages, by path: "/storage/…"
    bool hasAssistant = true;         // who listens and speaks
    int spokenQuestions = 0;          // that she was asked

    // By phone number, however it is written, or by e-mail.
    Account* accountCalled(const QString& identifier);
    const Account* accountWithCode(const QString& referralCode) const;
    const Membership* membership(const Account& account, Id shop) const;

    QString newToken(const Account& account);
    void endSessions(const Account& account);
    QString keepFile(const QByteArray& content);  // gives its path
    Id newId() { return ++lastId_; }

private:
    Id lastId_ = 100;
};

// The digits of a Senegalese number without its country code.
QString localDigits(const QString& phone);

}  // namespace server
