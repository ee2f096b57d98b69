#pragma once

#include "app/core/api_client.h"

// The phone's own address book, where the platform has one, and the shop's client book.

// One for each number of a contact.
struct PhoneContact {
    QString name;   // may be empty
    QString phone;  // see localPhoneDigits
    bool operator==(const PhoneContact&) const = default;

    QString title() const { return name.isEmpty() ? phone : name; }
};

struct ContactsRefused : std::exception {};

// By name. Fails with ContactsRefused, or with ChannelFailure.
Task<std::vector<PhoneContact>> loadPhoneContacts();

// Adds the clients to the phone whose numbers it doesn't know yet, and gives how many they were.
Task<int> copyClientsToPhone(Providers providers);

// What two writings of one number have in common: "+221 77 123 45 67" becomes 771234567.
QString localPhoneDigits(const QString& phone);
