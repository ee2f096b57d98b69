#pragma once

#include "engine/providers.h"

// The choices of the last run that the first screen depends on. Both are none until the key store has told them.

// The shop the user works in; none until one of several is chosen.
extern const Provider<std::optional<qint64>> activeSpaceIdProvider;
Task<std::optional<qint64>> loadActiveSpace(Providers providers);  // waits for the key store, but never long
void setActiveSpace(const Providers& providers, std::optional<qint64> id);
void rereadActiveSpace(const Providers& providers);  // another window of the program may have chosen it

constexpr qint64 anyShop = 0;  // in a request: whichever the service opens to the user

// Whether the user chose the counter view (true) or the management view (false); none before the first choice.
extern const Provider<std::optional<bool>> counterViewChoiceProvider;
void setCounterViewChoice(const Providers& providers, bool isCounterView);

// Waits for both, but never long: what comes later still counts.
Task<void> readStartupValues(Providers providers);
