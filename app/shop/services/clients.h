#pragma once

#include "app/core/paged_list.h"
#include "app/records/parties.h"

// The shop's client book.

// By search text, which the service looks for in names and numbers. Pickers read the same list under their own text.
extern const PagedList<PageModel<ClientModel>, QString> clientsListProvider;
QString effectiveClientSearch(const QString& typed);  // one letter is no search yet

extern const Provider<QString> clientSearchProvider;  // what the clients screen searches for

extern const Loader<ClientDetail, qint64> clientDetailProvider;
Task<ClientDetail> clientFileNow(Providers providers, qint64 id);
bool mayChooseClients(const Providers& providers);  // sellers may, also without the book's pages

// The content of the form. Texts are trimmed; empty ones count as absent.
struct ClientEntry {
    QString name, phone, town, address, email;
    std::optional<DateTime> begun;  // when the form was opened
    QString notes = {};             // for a new client
};
struct ClientRefusals {
    QString name, phone;  // in words for the user, or empty
};
ClientRefusals refusalsOf(const ClientEntry& entry);
ClientEntry entryOf(const ClientModel& client);

// Both fail with ApiException. A change leaves alone what somebody else has changed since the client was `shown`.
Task<ClientModel> saveClient(Providers providers, ClientEntry entry);
Task<ClientModel> changeClient(Providers providers, ClientModel shown, ClientEntry entry);
