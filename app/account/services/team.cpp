/*
 * Reads the team of a shop and adds, updates or removes its members, keeping teamProvider in step.
 * An addition goes through recordOnce, an update through editOnce and a removal through
 * changeOnce, and each runs inside changing(), which invalidates teamProvider when the request
 * throws. After a success showTeamChange edits the list that is already held. What has to be
 * compared with the service's present state is read with membersNow, not taken from the provider,
 * which may hold an older list.
 */
#include "app/account/services/team.h"

#include <set>

#include "app/core/my_shops.h"
#include "app/core/paged_list.h"
#include "app/core/phone_numbers.h"
#include "app/core/write_once.h"
#include "app/records/edits.h"

namespace {

QString pathOf(qint64 shop) { return QString{"/boutiques/%1/equipe"}.arg(shop); }

// The shop comes from the request, not from the answer, because addTeamMember later builds its
// path from team.shop.
Team teamIn(const Json& answer, qint64 shop) {
    Team team = readTeam(jsonAt(answer, "data"));
    team.shop = shop;
    return team;
}

}  // namespace

const Loader<std::optional<Team>> teamProvider{[](Ref ref) -> Task<std::optional<Team>> {
    const ApiClient client = watchShopData(ref);
    // A failed list of shops is dropped before the load below, which would otherwise meet the same
    // failure again.
    if (ref.read(myShopsProvider).hasFailed()) ref.invalidate(myShopsProvider);
    const std::optional<BoutiqueModel> shop = co_await ref.load(myShopProvider);
    // Watched before the early return, so that a result of nullopt also depends on the id and is
    // worked out again when it changes.
    ref.watch(myShopIdProvider);
    if (!shop) co_return std::nullopt;
    co_return teamIn(co_await client.getJson(pathOf(shop->id)), shop->id);
}};

Task<std::optional<Team>> loadTeamNow(Providers providers) {
    // Without this the load could give the team that is already held.
    providers.invalidate(teamProvider);
    return providers.load(teamProvider);
}

namespace {

// Shows the change at once, whether or not the team can be loaded again.
void showTeamChange(const Providers& providers, const std::function<void(std::vector<TeamMember>&)>& change) {
    // An empty optional means that there is no shop of one's own, hence no list to change.
    showChange(providers, teamProvider, {}, [&change](std::optional<Team>& team) {
        if (team) change(team->members);
    });
}

// A change may fail because another device was first, or may be made although its answer is lost. So the team is loaded
// again.
template <class T>
Task<T> changing(Providers providers, Task<T> change) {
    try {
        // Awaited inside the try: if the task were handed on as it is, its exception would pass
        // this catch by.
        co_return co_await std::move(change);
    } catch (...) {
        providers.invalidate(teamProvider);
        // Thrown on, so that the callers skip their showTeamChange and the page can tell the
        // failure.
        throw;
    }
}

Task<std::vector<TeamMember>> membersNow(Providers providers, qint64 shop) {
    co_return teamIn(co_await ApiClient{providers}.getFresh(pathOf(shop)), shop).members;
}

// Takes nothing but the code from the answer. The id stays 0 and asFound stays empty, which is how
// addTeamMember tells a plain success from a member found by addedSince.
Task<AddedMember> postMember(Providers providers, qint64 shop, MemberEntry entry) {
    const Json answer = co_await ApiClient{providers}.post(
        pathOf(shop), {{"nom", entry.name}, {"telephone", entry.phone}, {"role", entry.role}, {"acces", entry.access}});
    co_return AddedMember{.code = jsonText(jsonAt(jsonAt(answer, "data"), "mot_de_passe_provisoire"))};
}

// Whoever had an account before they were added has an old identifier.
Task<std::vector<AddedMember>> addedSince(Providers providers, Team before) {
    // Compares by id with the team as it was before: with 4 and 7 then, and 4, 7 and 9 now, the
    // result is 9 alone. Each entry has asFound set, and addTeamMember's lambdas dereference it
    // without a check.
    std::vector<AddedMember> added;
    for (const TeamMember& member : co_await membersNow(providers, before.shop))
        if (std::ranges::find(before.members, member.id, &TeamMember::id) == before.members.end())
            added.push_back({.id = member.id, .asFound = member});
    co_return added;
}

// A colleague may have added the same person, with other rights.
bool isAsAsked(const MemberEntry& entry, const TeamMember& found) {
    // As sets, so that neither order nor repetition counts: {a, b} equals {b, a, b}.
    const auto areas = [](const MemberEntry& of) { return std::set<QString>{of.access.begin(), of.access.end()}; };
    const MemberEntry now = entryOf(found);
    // The name isn't compared, and the areas don't matter for a "gerant". For another role they
    // must match exactly, or the member found counts as somebody else's addition.
    return normalizePhoneDigits(now.phone) == normalizePhoneDigits(entry.phone) && now.role == entry.role &&
           (now.role == u"gerant" || areas(now) == areas(entry));
}

// Typed, shown and present facts all take this shape, so that editOnce compares like with like.
// The phone is left out, so an update doesn't send a changed one.
Json bodyOf(const MemberEntry& entry) { return {{"role", entry.role}, {"acces", entry.access}, {"nom", entry.name}}; }

Task<Json> factsNow(Providers providers, qint64 shop, TeamMember shown) {
    co_return bodyOf(entryOf(newestOf(shown, co_await membersNow(providers, shop))));
}

}  // namespace

MemberEntry entryOf(const TeamMember& member) {
    // Any role other than "gerant" becomes "employe", since the form knows just these two.
    return {member.nom, member.telephone, member.role == u"gerant" ? "gerant" : "employe", member.acces};
}

Task<AddedMember> addTeamMember(Providers providers, Team team, MemberEntry entry, DateTime begun) {
    const auto likeness = [entry](const AddedMember& found) {
        return isAsAsked(entry, *found.asFound) ? Likeness::Unmistakable : Likeness::None;
    };
    const RecordWrite<AddedMember> addition{
        .path = pathOf(team.shop),
        .likeness = likeness,
        .text =
            [](const AddedMember& found) { return found.asFound->nom + " · " + formatPhone(found.asFound->telephone); },
        .begun = begun,
        .send = [=] { return postMember(providers, team.shop, entry); },
        .latest = [=] { return addedSince(providers, team); },
        .latestBefore = 0};
    const AddedMember added = co_await changing(providers, recordOnce(providers, addition));
    // A member who was found came with a list that addedSince had just fetched; here the row is
    // put together from what was typed, without an id, as postMember reads none.
    if (!added.asFound)
        showTeamChange(providers, [&entry](std::vector<TeamMember>& members) {
            members.push_back({.nom = entry.name, .telephone = entry.phone, .role = entry.role, .acces = entry.access});
        });
    co_return added;
}

Task<void> updateTeamMember(Providers providers, qint64 shop, TeamMember shown, MemberEntry entry) {
    const auto now = [=] { return factsNow(providers, shop, shown); };
    const RecordEdit edit{.write = {"PUT", QString{"%1/%2"}.arg(pathOf(shop)).arg(shown.id)},
                          .typed = bodyOf(entry),
                          .shown = bodyOf(entryOf(shown)),
                          .now = now};
    // These facts, not the entry, go into the list below, so that it also shows what somebody else
    // has changed meanwhile.
    const Json facts = co_await changing(providers, editOnce(providers, edit));
    showTeamChange(providers, [&](std::vector<TeamMember>& members) {
        const auto member = std::ranges::find(members, shown.id, &TeamMember::id);
        // The list may have been loaded again without this member while the request ran.
        if (member == members.end()) return;
        member->role = jsonText(facts["role"]);
        member->acces = textsOf(facts["acces"]);
        const QString name = jsonText(facts["nom"]);
        // An empty name falls back to the name of the account, and without one to the name already
        // shown.
        member->nom = name.isEmpty() ? member->nomCompte.value_or(member->nom) : name;
    });
}

Task<void> removeTeamMember(Providers providers, qint64 shop, TeamMember member) {
    // Removal goes to /membres/, whereas adding and updating use /equipe.
    const QString path = QString{"/boutiques/%1/membres/%2"}.arg(shop).arg(member.id);
    co_await changing(providers, changeOnce(providers, {"DELETE", path}));
    showTeamChange(providers, [&member](std::vector<TeamMember>& members) {
        std::erase_if(members, [&member](const TeamMember& each) { return each.id == member.id; });
    });
}
