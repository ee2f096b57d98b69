#pragma once

#include "app/core/navigation.h"

// When a session has expired, its pages are put aside, with the dialogs above them and all that was typed, until their
// user has signed in again. When somebody else signs in, they close.

void holdOrReturnPages(const Providers& providers);  // to be asked when somebody signs in or out

// --- for the frame around the pages

struct HeldPages {
    OpenPages pages;
    quint64 round = 0;
    qint64 user = 0;
    bool operator==(const HeldPages&) const = default;
};
extern const Provider<std::optional<HeldPages>> heldPagesProvider;

// The number of the set of pages that is open now. Another set has another number, and its own dialogs above it.
extern const Provider<quint64> pageRoundProvider;
void startPageRound(const Providers& providers);
