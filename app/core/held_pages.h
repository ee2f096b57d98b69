#pragma once

#include "app/core/navigation.h"

// When a session has expired, its pages are put aside with all that lies above them and was typed into them, until
// their user has signed in again. For anybody else they close.

void holdOrReturnPages(const Providers& providers);  // to be asked when somebody signs in or out

// --- for the frame around the pages

struct HeldPages {
    OpenPages pages;
    quint64 round = 0;
    qint64 user = 0;
    bool operator==(const HeldPages&) const = default;
};
extern const Provider<std::optional<HeldPages>> heldPagesProvider;

// The number of the pages that are open now. With another one, whatever lies above the last ones goes at once.
extern const Provider<quint64> pageRoundProvider;
void startPageRound(const Providers& providers);
