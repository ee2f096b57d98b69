#pragma once

#include "app/records/listings.h"
#include "engine/providers.h"

// Each user of the computer has a listing under way, and another for each thing that one was begun for.
struct ListingDraftKey {
    qint64 user = 0;
    QString begunFor = {};
    bool operator==(const ListingDraftKey&) const = default;
};

// A listing that is being written, on disk: it is found again after a crash. What is asked of the store is done in that
// order, away from the event loop; it fails with the system's reason.
class ListingDraftStore {
public:
    explicit ListingDraftStore(const ListingDraftKey& key);

    Task<std::optional<ListingDraft>> read() const;  // none when there is nothing worth keeping
    Task<void> save(ListingDraft draft) const;
    Task<void> clear() const;

private:
    class Files;
    std::shared_ptr<Files> files_;
    std::shared_ptr<QThreadPool> thread_;
};
extern const Provider<ListingDraftStore, ListingDraftKey> listingDraftStoreProvider;
