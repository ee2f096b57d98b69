#pragma once

#include "app/records/account.h"
#include "engine/views/view.h"

// The ways from the dashboard to where the shop's day is spent.

// The position of a screen among the user's habits: the one opened most often comes first.
qsizetype habitPosition(const QStringList& habits, const QString& path);

struct QuickActionTiles {  // those the user may open, the usual ones first
    QStringList habits;
    bool operator==(const QuickActionTiles&) const = default;
    View build(Context& context) const;
};

// For an employee: whose shop this is, and what the owner has opened to them.
struct TeamAccessCard {
    SessionModel session;
    View build(Context& context) const;
};
