#pragma once

#include "app/records/listings.h"
#include "engine/providers.h"

// Listings that the user likes or puts aside, and shops that they follow. Each is turned with one tap, which shows at
// once everywhere, and is taken back when the service refuses.

enum class MarkKind { Like, Favourite, Follow };

struct Mark {
    MarkKind kind = MarkKind::Like;
    qint64 of = 0;            // the listing or the shop
    bool isSet = false;       // as its record tells it
    qint64 count = 0;         // of all who like it
    bool isChanging = false;  // the service hasn't answered yet

    bool operator==(const Mark&) const = default;
};
Mark likeOf(const PublicationModel& listing);
Mark favouriteOf(const PublicationModel& listing);
Mark followOf(const VitrineModel& shop);

// What the service has just told, for whatever shows the mark without knowing it.
void noteMark(const Providers& providers, const Mark& told);

// The mark as it is now: with what the user has changed meanwhile.
extern const Provider<Mark, Mark> markProvider;

// Tapped again while it is being sent, a mark ends as the user left it. Fails with ApiException.
Task<void> toggleMark(Providers providers, Mark told);
