#pragma once

#include "engine/providers.h"

// The path where a record whose answer was lost is being looked for, as "/ventes"; empty otherwise. The search takes a
// while, and the user who waits for it is told.
extern const Provider<QString> soughtRecordProvider;

// When the form was opened whose user was last told that it isn't known whether it is recorded. Whoever gives it up has
// to hear it, too.
extern const Provider<std::optional<DateTime>> formInDoubtProvider;
