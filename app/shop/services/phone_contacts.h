#pragma once

#include "app/core/api_client.h"
#include "app/core/phone_numbers.h"
#include "app/records/parties.h"

// The phone's own address book, where the platform has one, and the shop's client book.

// A contact has one of these for each of its numbers.
struct PhoneContact {
    QString name;   // may be empty
    QString phone;  // see toLocalPhoneDigits
    bool operator==(const PhoneContact&) const = default;

    QString title() const { return name.isEmpty() ? phone : name; }
};

struct ContactsRefused : std::exception {};

// Gives them by name. Fails with ContactsRefused when the user allows no access, and otherwise with ChannelFailure.
Task<std::vector<PhoneContact>> loadPhoneContactEntries();

// Adds the contact to the client book. Fails with ApiException, also when the number is too short.
Task<ClientModel> createClient(Providers providers, PhoneContact contact);

// Adds the clients to the phone whose numbers it doesn't know yet, and gives how many they were.
Task<int> copyClientsToPhoneContacts(Providers providers);
