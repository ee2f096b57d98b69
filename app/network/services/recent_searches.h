#pragma once

#include "engine/providers.h"

// The user's searches in the market on this computer, the latest first.

extern const Loader<QStringList> recentSearchesProvider;

void searchFor(const Providers& providers, const QString& text);  // in the feed as well, and remembers it
void forgetSearch(const Providers& providers, const QString& text);
void forgetAllSearches(const Providers& providers);

// A search replaces the earlier ones that it continues, and those that continue it.
QStringList withSearch(const QStringList& known, const QString& text);
