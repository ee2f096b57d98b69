#pragma once

#include "app/records/account.h"
#include "engine/providers.h"

// Who may go where, and where they go instead. The start screen comes first; without a session only the public pages
// are open; a new user first chooses a code, and a user of several shops first chooses one of them; an employee stays
// within what the owner has opened.

// The location to show for the one asked for. What is asked for while the program starts is remembered and shown after.
QString redirectedLocation(const Providers& providers, QString location);

// Whether a location is open without a session.
bool isForVisitors(const QString& location);

// Whether the user still has to choose one of several shops: nothing else can be done before.
bool mustChooseShop(const Providers& providers, const SessionModel& session);

// Has data once the start screen may give way.
extern const Loader<Nothing> startupGate;
