#pragma once

#include "app/records/account.h"
#include "engine/tasks.h"

class Context;

// Adding somebody to the team, or changing what a member may open. A new account's secret code stays in sight until the
// user has noted it.
Task<void> addMemberTo(Context from, Team team);
Task<void> editMemberOf(Context from, Team team, TeamMember member);
