#pragma once

#include "app/core/navigation.h"
#include "app/core/session_store.h"

// When a session has expired, its pages are put aside, with the dialogs above them and all that was typed, until their
// user has signed in again. When somebody else signs in, or the user works in another shop by then, they close.

void holdOrReturnPages(const Providers& providers);  // to be asked when somebody signs in or out

// --- for the frame around the pages

struct HeldPages {
    OpenPages pages;
    quint64 round = 0;
    ExpiredSession session;  // whose they are
    bool operator==(const HeldPages&) const = default;
};
extern const Provider<std::optional<HeldPages>> heldPagesProvider;

// The number of the set of pages that is open now. Another set has another number, and its own dialogs above it.
extern const Provider<quint64> pageRoundProvider;
void startPageRound(const Providers& providers);
