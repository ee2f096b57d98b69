#pragma once

#include "app/records/account.h"
#include "engine/providers.h"

// Where a way through the program ends. The start screen comes first; without a session only the public pages are
// open; a new user first chooses a code, and a user of several shops first chooses one of them; an employee stays
// within what the owner has opened.

// The location to show for the one asked for. What is asked for while the program starts is remembered and shown after.
QString settledLocation(const Providers& providers, QString location);

// Open without a session.
bool isForVisitors(const QString& location);

// Of several shops, none is chosen yet: nothing else can be done.
bool mustChooseShop(const Providers& providers, const SessionModel& session);

// Has data once the start screen may give way.
extern const Loader<Nothing> startupGate;
