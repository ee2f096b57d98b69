#pragma once

#include "app/records/account.h"
#include "engine/providers.h"

// The team of the user's first own shop, and what each member may open there.

extern const Loader<std::optional<Team>> teamProvider;  // none without a shop of one's own
Task<std::optional<Team>> loadTeamNow(Providers providers);

// The content of the form.
struct MemberEntry {
    QString name, phone;
    QString role = "employe";
    QStringList access;
};
MemberEntry entryOf(const TeamMember& member);

struct AddedMember {
    qint64 id = 0;
    QString code = {};                       // opens the account that was created for them; the service tells it once
    std::optional<TeamMember> asFound = {};  // the line has cut before the answer was read, and with it the code
};
Task<AddedMember> addTeamMember(Providers providers, Team team, MemberEntry entry, DateTime begun);

// Leaves alone what somebody else has changed since the member was `shown`.
Task<void> updateTeamMember(Providers providers, qint64 shop, TeamMember shown, MemberEntry entry);
Task<void> removeTeamMember(Providers providers, qint64 shop, TeamMember member);
