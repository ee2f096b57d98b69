#pragma once

#include "app/shop/services/stock_movements.h"

// Stock entries on their way to the service. They wait in a file on this computer, whatever becomes of the program, and
// go out by themselves: one after the other, each for the shop and in the name of the user it was typed for. One whose
// answer was lost is looked for before it is sent again.

// True once it is recorded, false when it waits for a better line, and the user can go on. Fails with the service's
// refusal.
Task<bool> enterOrKeep(Providers providers, NewMovement entry, QString label);

// Only keeps it, and gives its key. Fails when it can't be written.
Task<QString> keepEntry(Providers providers, EntreeNonEnvoyee unsent, QString label);

// The entries of the shop that is open, in the order they were typed; also what the service has refused, and what
// colleagues have typed.
extern const Loader<std::vector<PendingStockEntry>> pendingEntriesProvider;

Task<bool> isInPendingEntry(Providers providers, QString deviceNumber);

// True when the file was damaged, and some may be lost. It is kept on this computer, beside a new one.
Task<bool> repairPendingEntries(Providers providers);

struct SentEntries {
    int arrived = 0;
    int refused = 0;                           // that no form waits for
    std::optional<ApiException> failure = {};  // of the last one: it is refused, or waits with those behind it
};
Task<SentEntries> sendPendingEntries(Providers providers);   // joins a sending that is under way
Task<int> countEntriesOf(Providers providers, qint64 user);  // that still have to go out, for any shop
Task<void> removePendingEntry(Providers providers, QString localKey);
Task<SentEntries> correctPendingEntry(Providers providers, QString localKey,
                                      Json body);  // and sends it, like the above
