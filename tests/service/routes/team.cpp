/*
 * Serves a shop's team: lists its members, adds, changes and removes them, and tells what was done
 * in the shop. An Account carries one Membership for each shop it belongs to, so there is no list
 * of members in the shop itself: the team is found by going through the accounts. The three
 * handlers that write leave an entry through note(), at the end of the journal that listActivity()
 * reads from the back.
 */
#include "engine/clock.h"
#include "tests/service/route.h"
#include "tests/service/wire.h"

// A shop's members, their rights, and the journal of what they did.
namespace server {

namespace {

const std::vector<std::pair<const char*, const char*>> areas{{"ventes", "Ventes"},       {"stock", "Stock"},
                                                             {"clients", "Clients"},     {"caisse", "Caisse"},
                                                             {"commandes", "Commandes"}, {"publications", "Annonces"}};

// Null means that the account is not in the shop. The pointer leads into the account's own list,
// so don't keep it past a membership added or removed.
Membership* membershipIn(Account& account, Id shop) {
    for (Membership& membership : account.memberships)
        if (membership.shop == shop) return &membership;
    return nullptr;
}

// The member the path names; the owner is none that can be changed.
std::pair<Account&, Membership&> memberNamed(Call& call, const Shop& shop) {
    Account& account = named(call, call.world.accounts, 1);
    Membership* membership = membershipIn(account, shop.id);
    if (!membership) throw Refusal{404, "Cette personne ne fait pas partie de l’équipe."};
    if (membership->role == "proprietaire") throw Refusal{422, "Le propriétaire reste dans son équipe."};
    return {account, *membership};
}

// The author is the signed-in account that acts; the member concerned appears by name alone, under
// titre.
void note(Call& call, Shop& shop, const char* action, const char* label, const QString& name) {
    shop.journal.push_back({shop.newId(), action, label, call.account->id, {}, {}, {{"titre", name}}, now()});
}

Answer showTeam(Call& call) {
    const Shop& shop = ownShop(call);
    Json members = Json::array(), labels = Json::object();
    for (Account& account : call.world.accounts) {
        const Membership* membership = membershipIn(account, shop.id);
        if (!membership) continue;
        // A missing access goes out as an empty list, just like that of an employee with no area,
        // so role is what tells them apart.
        members.push_back({{"id", account.id},
                           {"nom", membership->nickname.isEmpty() ? account.name : membership->nickname},
                           {"telephone", account.phone},
                           {"role", membership->role},
                           {"acces", membership->access.value_or(QStringList())},
                           {"proprietaire", membership->role == "proprietaire"},
                           {"photo", orNull(account.photo)},
                           {"nom_compte", account.name}});
    }
    for (const auto& [key, label] : areas) labels[key] = label;
    return data({{"membres", members}, {"acces_possibles", labels}});
}

void readRights(Form& form, const Json& body, Membership& membership) {
    membership.role = form.choice("role", {"gerant", "employe"});
    // Cleared first because changeMember() passes a copy that still holds the old areas. A gerant
    // ends without a list, an employe with one, even if it is empty.
    membership.access.reset();
    if (membership.role == "gerant") return;
    membership.access.emplace();
    for (const Json& area : jsonAt(body, "acces")) membership.access->push_back(jsonText(area));
}

// A number without an account gets one, with a code that is told once.
Answer addMember(Call& call) {
    Shop& shop = ownShop(call);
    Form form{call};
    const QString name = form.requiredText("nom", 100), phone = form.requiredText("telephone", 30);
    Membership membership{shop.id};
    readRights(form, call.request.body, membership);
    Account* account = call.world.accountCalled(phone);
    if (localDigits(phone).size() != 9)
        form.refuse("telephone", "Ce numéro n’est pas valide.");
    else if (account && membershipIn(*account, shop.id))
        form.refuse("telephone", "Cette personne est déjà dans l’équipe.");
    // Up to here the world is unchanged; the entry, the membership and the account are written
    // only past this point.
    form.finish();
    // Noted before the accounts can grow: push_back may move them all in memory, and note() reads
    // call.account.
    note(call, shop, "equipe.ajout", "Membre ajouté", name);
    if (account) {
        // An account that exists keeps its own name; the one typed becomes its nickname in this
        // shop.
        membership.nickname = name;
        account->memberships.push_back(membership);
        return created("Membre ajouté.", Json::object());
    }
    Account newcomer{call.world.newId(), name, phone, {}, {}, "employe"};
    // Reads as 4821 + (37 * id) % 4000, so it lies between 4821 and 8820 and has four digits. Id
    // 120 gives 4440 % 4000 = 440, hence 5261.
    newcomer.secret = QString::number(4821 + 37 * newcomer.id % 4000);
    newcomer.mustChangeSecret = true;
    newcomer.memberships = {membership};
    call.world.accounts.push_back(newcomer);
    return created("Compte créé.", {{"mot_de_passe_provisoire", newcomer.secret}});
}

Answer changeMember(Call& call) {
    Shop& shop = ownShop(call);
    auto [account, membership] = memberNamed(call, shop);
    Form form{call};
    // Worked on as a copy, so that the member stays as it was until finish() has been passed.
    Membership changed = membership;
    changed.nickname = form.text("nom", 100);  // none: the account's own name
    readRights(form, call.request.body, changed);
    form.finish();
    membership = changed;
    note(call, shop, "equipe.modification", "Accès modifiés", account.name);
    return done("Membre mis à jour.");
}

Answer removeMember(Call& call) {
    Shop& shop = ownShop(call);
    // Only the account is taken from the pair, as the membership beside it is erased by the next
    // statement.
    Account& account = memberNamed(call, shop).first;
    std::erase_if(account.memberships, [&](const Membership& membership) { return membership.shop == shop.id; });
    note(call, shop, "equipe.retrait", "Membre retiré", account.name);
    return done("Membre retiré.");
}

Answer listActivity(Call& call) {
    const QStringList families = call.query("action").split(',', Qt::SkipEmptyParts);
    // No member, or text that is no number, becomes 0, which stands for everyone.
    const Id member = call.query("membre_id").toLongLong();
    // A family is the part of an action before its first dot: "equipe" takes in "equipe.ajout" and
    // "equipe.retrait".
    std::vector<const Activity*> found;
    for (auto activity = call.shop->journal.rbegin(); activity != call.shop->journal.rend(); ++activity)
        if ((member == 0 || activity->author == member) &&
            (families.isEmpty() || families.contains(activity->action.section('.', 0, 0))))
            found.push_back(&*activity);
    const auto told = [&](const Activity* activity) -> Json {
        // Null when no account has that id any more; the author is then told as null.
        const Account* author = find(call.world.accounts, activity->author);
        return {{"id", activity->id},
                {"action", activity->action},
                {"libelle", activity->label},
                {"auteur",
                 author ? Json{{"id", author->id}, {"nom", author->name}, {"photo", orNull(author->photo)}} : Json()},
                {"sujet_type", orNull(activity->subjectType)},
                {"sujet_id", orNull(activity->subject)},
                {"details", activity->details},
                {"date", moment(activity->date)}};
    };
    return {pageOf(call, found, told, 30).flat()};
}

}  // namespace

// The last path names no shop, so its handler reads call.shop where the others call ownShop().
const Routes teamRoutes{
    {"GET /boutiques/:id/equipe", showTeam, Access::SignedIn},
    {"POST /boutiques/:id/equipe", addMember, Access::SignedIn},
    {"PUT /boutiques/:id/equipe/:id", changeMember, Access::SignedIn},
    {"DELETE /boutiques/:id/membres/:id", removeMember, Access::SignedIn},
    {"GET /equipe/activite", listActivity, Access::Owner},
};

}  // namespace server
