/*
 * Carries contacts between the phone's address book and the shop's clients, in both directions.
 * Reading the book asks for access first, and numbers are brought to local digits before they are
 * compared or offered. Copying to the phone adds only numbers that the book lacks, so it can be
 * repeated.
 */
#include "app/shop/services/phone_contacts.h"

#include <QSet>

#include "app/shop/services/clients.h"
#include "engine/channels/channel_names.h"

namespace {

// loadPhoneContactEntries unpacks the fields by position, so their order matters.
struct AddressBookEntry {
    QString name;
    QStringList phones;
};

Task<std::vector<AddressBookEntry>> readAddressBook(bool writes) {
    // Anything but a plain true counts as a refusal, and the book isn't read then.
    if (co_await askPlatform(contactsChannel, "requestAccess", {{"writes", writes}}) != true) throw ContactsRefused{};
    std::vector<AddressBookEntry> entries;
    for (const Json& told : co_await askPlatform(contactsChannel, "read")) {
        AddressBookEntry& entry = entries.emplace_back(jsonText(jsonAt(told, "name")).trimmed());
        for (const Json& phone : jsonAt(told, "phones")) entry.phones += jsonText(phone);
    }
    co_return entries;
}

Task<std::vector<ClientModel>> loadAllClients(Providers providers) {
    // Bounds the loop whatever number of pages the service tells.
    constexpr int mostPages = 50;
    std::vector<ClientModel> clients;
    for (int number = 1; number <= mostPages; ++number) {
        const auto page = co_await ApiClient{providers}.get<PageModel<ClientModel>>("/clients", {{"page", number}});
        clients.insert(clients.end(), page.elements.begin(), page.elements.end());
        if (page.isEmpty() || number >= page.dernierePage) break;
    }
    co_return clients;
}

}  // namespace

// Gives one entry per usable number, so a person with two numbers appears twice. The stable sort
// ignores case and keeps such entries in the book's order.
Task<std::vector<PhoneContact>> loadPhoneContactEntries() {
    std::vector<PhoneContact> contacts;
    for (const auto& [name, phones] : co_await readAddressBook(false))
        for (const QString& phone : phones)
            if (const QString digits = toLocalPhoneDigits(phone); !digits.isEmpty()) contacts.push_back({name, digits});
    std::ranges::stable_sort(contacts, {}, [](const PhoneContact& contact) { return contact.name.toLower(); });
    co_return contacts;
}

Task<ClientModel> createClient(Providers providers, PhoneContact contact) {
    const ClientEntry entry{.name = contact.title(), .phone = contact.phone, .begun = now()};
    // A phone number that is refused ends here, before anything is sent.
    if (const QString refusal = refusalsOf(entry).phone; !refusal.isEmpty()) throw ApiException{refusal};
    co_return co_await saveClient(providers, entry);
}

Task<int> copyClientsToPhoneContacts(Providers providers) {
    // Clients are loaded first, so if that fails, the user isn't asked for access.
    const std::vector<ClientModel> clients = co_await loadAllClients(providers);
    QSet<QString> known;
    for (const auto& entry : co_await readAddressBook(true))
        for (const QString& phone : entry.phones) known += toLocalPhoneDigits(phone);
    int count = 0;
    for (const ClientModel& client : clients) {
        const QString phone = client.telephone.value_or(QString{}), digits = toLocalPhoneDigits(phone);
        if (digits.isEmpty() || known.contains(digits)) continue;
        co_await askPlatform(contactsChannel, "add", {{"name", client.nom}, {"phone", phone}});
        // Two clients who share a number yield one contact, named after the first.
        known += digits;
        ++count;
    }
    co_return count;
}
