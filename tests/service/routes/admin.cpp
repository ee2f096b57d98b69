/*
 * Lets administrators look after accounts, send messages, read figures, manage tips and preview
 * invoice templates. Handlers for one account go through professionalNamed, which hides
 * administrators, while shopOf links an account to the shop it owns and feeds the figures per
 * seller. Nearly all figures are counted afresh from the world at each request; the usage by day
 * is computed from account ids and dates instead, and the download numbers are fixed. Changes act
 * directly on the shared world, after the form has passed.
 */
#include "engine/clock.h"
#include "tests/service/route.h"
#include "tests/service/wire.h"

// What the administrators of the service see and do.
namespace server {

namespace {

// Every role but the administrator's counts as professional, so a new role would be included
// without a change here.
bool isProfessional(const Account& account) { return account.role != "administrateur"; }

// An administrator's id gets the same 404 as an unknown one, so these routes can neither suspend
// an administrator nor reset his code.
Account& professionalNamed(Call& call) {
    Account& account = named(call, call.world.accounts);
    if (!isProfessional(account)) throw Refusal{404, "Ce compte n’existe pas ou plus."};
    return account;
}

// Follows the first membership held as owner; an account that merely works in a shop yields null.
// The pointer leads into world.shops, which lets listTemplates compare addresses.
const Shop* shopOf(const World& world, const Account& account) {
    for (const Membership& membership : account.memberships)
        if (membership.role == "proprietaire") return find(world.shops, membership.shop);
    return nullptr;
}

// Null stands for an account that has not been seen yet.
Json lastSeen(const Account& account) { return account.lastSeen ? moment(*account.lastSeen) : Json(); }
const char* stateOf(const Account& account) { return account.isSuspended ? "suspendu" : "actif"; }

int piecesIn(const Shop& shop) {
    int pieces = 0;
    for (const StockItem& item : shop.stock) pieces += shop.quantity(item);
    return pieces;
}

// --- accounts

Answer listProfessionals(Call& call) {
    // Pointers avoid copying whole accounts; they hold because the account list does not change
    // before the answer is built.
    std::vector<const Account*> found;
    for (const Account& account : call.world.accounts)
        if (isProfessional(account) && isFound(call.query("q"), {account.name, account.phone}))
            found.push_back(&account);
    const auto told = [](const Account* account) -> Json {
        return {{"id", account->id},
                {"nom", account->name},
                {"telephone", account->phone},
                {"statut", stateOf(*account)},
                {"derniere_activite_a", lastSeen(*account)},
                {"derniere_connexion_a", nullptr}};
    };
    return data(pageOf(call, found, told, 30).flat());
}

Answer showProfessional(Call& call) {
    const Account& account = professionalNamed(call);
    Json user = accountJson(call.world, account), habits = Json::array();
    user["statut"] = stateOf(account);
    user["inscrit_le"] = moment(account.joined);
    for (const QString& screen : account.screenViews.keys()) {
        const int views = account.screenViews[screen];
        // Days are not recorded, so the openings stand in for them, capped at 30: 12 openings give
        // 12 days, 45 give 30 days and still 45 openings.
        habits.push_back({{"ecran", screen}, {"jours", std::min(views, 30)}, {"ouvertures", views}});
    }
    const Shop* shop = shopOf(call.world, account);
    // Without a shop of its own the account gets an empty object rather than zeros.
    const Json counts = !shop ? Json::object()
                              : Json{{"ventes", shop->sales.size()},
                                     {"appareils_en_stock", piecesIn(*shop)},
                                     {"clients", shop->clients.size()},
                                     {"factures", shop->documents.size()}};
    return data({{"utilisateur", user},
                 {"compteurs", counts},
                 {"habitudes", habits},
                 {"derniere_activite_a", lastSeen(account)}});
}

Answer changeState(Call& call) {
    Account& account = professionalNamed(call);
    Form form{call};
    const QString state = form.choice("statut", {"actif", "suspendu"});
    form.finish();
    account.isSuspended = state == "suspendu";
    // Suspension also ends the sessions already open. Reactivation only clears the flag, so the
    // person has to sign in again.
    if (account.isSuspended) call.world.endSessions(account);
    return done(account.isSuspended ? "Compte suspendu." : "Compte réactivé.");
}

Answer verify(Call& call) {
    professionalNamed(call).isVerified = true;
    return done("Compte vérifié.");
}

Answer makeCode(Call& call) {
    Account& account = professionalNamed(call);
    // The product is taken modulo 9000 before 1000 is added, which keeps the code at four digits,
    // from 1000 to 9999. With id 10: 12370 % 9000 = 3370, so the code is 4370.
    account.secret = QString::number(1000 + call.world.newId() * 1237 % 9000);
    account.mustChangeSecret = true;
    // Sessions opened with the former secret end here; the new one is marked as having to be
    // changed.
    call.world.endSessions(account);
    return data({{"code", account.secret}});
}

// --- messages

void deliver(World& world, const Account& account, const QString& text) {
    // Delivery means adding a notification that carries the account's id; each reader gets an
    // entry of his own.
    world.notifications.push_back({world.newId(), account.id, "Support Tolvi", text, "message", {}, {}, now()});
}

Answer writeToOne(Call& call) {
    const Account& account = professionalNamed(call);
    Form form{call};
    const QString text = form.requiredText("contenu", 2000);
    form.finish();
    deliver(call.world, account, text);
    return done("Message envoyé.");
}

Answer writeToAll(Call& call) {
    Form form{call};
    const QString text = form.requiredText("contenu", 2000);
    // The result is not needed: the call is there to refuse a target other than "tous".
    form.choice("cible", {"tous"});
    form.finish();
    int readers = 0;
    for (const Account& account : call.world.accounts) {
        // Administrators are passed over, but suspended accounts still receive the message and are
        // counted as readers.
        if (!isProfessional(account)) continue;
        deliver(call.world, account, text);
        ++readers;
    }
    return {{{"message", QString("Message envoyé à %1 vendeurs.").arg(readers)}}};
}

// --- figures

bool wasActive(const Account& account, const DateTime& since) {
    // An account never seen is not active, and one last seen exactly at `since` is not either.
    return account.lastSeen && since.isBefore(*account.lastSeen);
}

Answer showPlatform(Call& call) {
    // Both spans slide back from this moment and do not follow a period chosen in the request,
    // unlike showUsage and listSellers.
    const DateTime week = now().addDays(-7), month = now().addDays(-30);
    int accounts = 0, fresh = 0, lastWeek = 0, lastMonth = 0, suspended = 0;
    for (const Account& account : call.world.accounts) {
        if (!isProfessional(account)) continue;
        ++accounts;
        // The comparisons are added as 0 or 1. An account seen three days ago counts in both the
        // week and the month.
        fresh += month.isBefore(account.joined);
        lastWeek += wasActive(account, week);
        lastMonth += wasActive(account, month);
        suspended += account.isSuspended;
    }
    Francs sold = 0;
    size_t sales = 0, documents = 0;
    int pieces = 0;
    for (const Shop& shop : call.world.shops) {
        // The stock is what is there now, whereas sales and documents are limited to the last 30
        // days.
        pieces += piecesIn(shop);
        for (const Document& document : shop.documents) documents += month.isBefore(document.date);
        for (const Sale& sale : shop.sales) {
            // Cancelled sales count neither in number nor in amount.
            if (sale.isCancelled || !month.isBefore(sale.date)) continue;
            ++sales;
            sold += sale.total();
        }
    }
    // The downloads are constants, with 61 + 35 making the 96 of the period; change these
    // together. The other values are counted above.
    return data({{"comptes",
                  {{"total", accounts},
                   {"nouveaux_periode", fresh},
                   {"actifs_7j", lastWeek},
                   {"actifs_30j", lastMonth},
                   {"suspendus", suspended}}},
                 {"activite",
                  {{"ventes_periode", sales},
                   {"montant_ventes_periode", sold},
                   {"factures_periode", documents},
                   {"appareils_en_stock", pieces}}},
                 {"telechargements",
                  {{"total", 1284},
                   {"periode", 96},
                   {"par_plateforme", Json::array({{{"plateforme", "Android"}, {"nombre", 61}},
                                                   {{"plateforme", "Windows"}, {"nombre", 35}}})}}}});
}

// Nobody notes who was there on which day: it is made up, each time in the same way.
bool wasThere(const Account& account, const QDate& day) {
    // The day's factor is 1, 2 or 3, none of which shares a divisor with 7, so seven days in a row
    // give each remainder once. An account is therefore there on id % 6 of them: id 8 on two days,
    // id 5 on five, id 12 on none.
    return (account.id * 5 + day.toJulianDay() * (account.id % 3 + 1)) % 7 < account.id % 6;
}

Answer showUsage(Call& call) {
    const char* screens[]{"/ventes", "/tableau-de-bord", "/stock", "/stock/:produitId", "/dettes", "/factures/:id"};
    const Period period = periodOf(call);
    std::map<QDate, int> accountsOn;
    std::map<int, std::pair<int, int>> usageOf;  // openings and accounts, by screen
    std::vector<Json> regulars;
    int openings = 0;
    for (const Account& account : call.world.accounts) {
        if (!isProfessional(account)) continue;
        int days = 0, opened = 0;
        for (QDate day = period.first; day <= period.last; day = day.addDays(1)) {
            const bool isThere = wasThere(account, day);
            // Adding even a zero creates the day's entry, so days on which nobody came still
            // appear in the answer.
            accountsOn[day] += isThere;
            days += isThere;
        }
        // Whoever was there on no day is neither an active account nor a user of a screen.
        if (days == 0) continue;
        for (int i = 0; i < int(std::size(screens)); ++i) {
            // Screen i is opened by accounts whose id is divisible by i + 1, with 7 - i openings a
            // day. Id 4 over seven days is there on four and uses screens 0, 1 and 3: 28 + 24 + 16
            // = 68 openings.
            if (account.id % (i + 1) != 0) continue;
            usageOf[i].first += days * (7 - i);
            ++usageOf[i].second;
            opened += days * (7 - i);
        }
        openings += opened;
        regulars.push_back(
            {{"utilisateur_id", account.id}, {"nom", account.name}, {"jours", days}, {"ouvertures", opened}});
    }
    // Most days first; accounts with as many days keep the order of the account list.
    std::stable_sort(regulars.begin(), regulars.end(),
                     [](const Json& a, const Json& b) { return a["jours"].get<int>() > b["jours"].get<int>(); });
    // Taken before the list is cut to ten, so that the number of active accounts covers everyone.
    const size_t active = regulars.size();
    regulars.resize(std::min<size_t>(active, 10));
    Json days = Json::array(), usage = Json::array();
    for (const auto& [day, accounts] : accountsOn) days.push_back({{"jour", isoDate(day)}, {"comptes", accounts}});
    // The keys are positions in `screens`, so the rows follow the order of that array.
    for (const auto& [i, known] : usageOf)
        usage.push_back({{"ecran", screens[i]}, {"ouvertures", known.first}, {"comptes", known.second}});
    return data({{"ouvertures", openings},
                 {"comptes_actifs", active},
                 {"actifs_par_jour", days},
                 {"ecrans", usage},
                 {"assidus", regulars}});
}

Answer listSellers(Call& call) {
    const Period period = periodOf(call);
    Francs turnoverInAll = 0, profitInAll = 0, worthInAll = 0;
    int salesInAll = 0, piecesInAll = 0, active = 0;
    Json sellers = Json::array();
    for (const Account& account : call.world.accounts) {
        const Shop* shop = shopOf(call.world, account);
        // Owning a shop is the test here, not the role. An owner without sales in the period stays
        // in the list, with zeros.
        if (!shop) continue;
        Francs turnover = 0, profit = 0;
        int sales = 0;
        for (const Sale& sale : shop->sales) {
            if (sale.isCancelled || !period.holds(sale.date)) continue;
            ++sales;
            turnover += sale.total();
            profit += sale.margin();
        }
        sellers.push_back({{"id", account.id},
                           {"boutique", shop->name},
                           {"nom", account.name},
                           {"ca_periode", turnover},
                           {"ventes_periode", sales},
                           {"marge_periode", profit},
                           {"valeur_stock", shop->stockValue()},
                           {"derniere_activite_a", lastSeen(account)}});
        // The totals are summed in the same loop as the rows, so the two agree. Turnover, profit
        // and sales belong to the period; stock value and pieces are those of the moment.
        turnoverInAll += turnover;
        profitInAll += profit;
        worthInAll += shop->stockValue();
        salesInAll += sales;
        piecesInAll += piecesIn(*shop);
        // Counts sellers with at least one valid sale in the period, whatever their last visit
        // was.
        active += sales > 0;
    }
    return data({{"totaux",
                  {{"ca_periode", turnoverInAll},
                   {"ventes_periode", salesInAll},
                   {"marge_periode", profitInAll},
                   {"valeur_stock", worthInAll},
                   {"unites_stock", piecesInAll},
                   {"actifs_periode", active},
                   {"vendeurs", sellers.size()}}},
                 {"vendeurs", sellers}});
}

// --- tips

Json tipJson(const Tip& tip) {
    return {{"id", tip.id}, {"titre", tip.title}, {"texte", tip.text}, {"active", tip.isShown}};
}

Answer listTips(Call& call) {
    Json tips = Json::array();
    for (const Tip& tip : call.world.tips) tips.push_back(tipJson(tip));
    return data(tips);
}

// Serves both adding and changing. The tip is overwritten after finish(), so a refused form leaves
// it as it was, and its id is carried over. A form without "active" shows the tip, even one that
// was hidden before.
void readTip(const Call& call, Tip& tip) {
    Form form{call};
    const QString title = form.requiredText("titre", 60), text = form.requiredText("texte", 200);
    const bool isShown = form.truth("active").value_or(true);
    form.finish();
    tip = {tip.id, title, text, isShown};
}

Answer addTip(Call& call) {
    Tip tip{call.world.newId(), {}, {}};
    // Read before the tip joins the list, so a refused form adds nothing.
    readTip(call, tip);
    call.world.tips.push_back(tip);
    return created("Fiche créée.", tipJson(tip));
}

Answer changeTip(Call& call) {
    // A reference into the list, so readTip changes the stored tip itself.
    Tip& tip = named(call, call.world.tips);
    readTip(call, tip);
    return data(tipJson(tip));
}

Answer deleteTip(Call& call) {
    // The id is copied because erase_if moves elements while it works; a reference to the tip
    // could then show another one.
    const Id id = named(call, call.world.tips).id;
    std::erase_if(call.world.tips, [id](const Tip& tip) { return tip.id == id; });
    return done("Fiche supprimée.");
}

// --- documents

Answer listTemplates(Call& call) {
    Json templates = Json::array();
    int usual = 0;
    for (const Shop& shop : call.world.shops) {
        const QString layout = jsonText(jsonAt(shop.invoiceTemplate, "disposition"));
        // A shop that has not chosen a layout is only counted, not listed.
        if (layout.isEmpty()) {
            ++usual;
            continue;
        }
        // Stays null if no account owns the shop. The owner is recognised by the address that
        // shopOf returns, so both loops must run over the world's own lists, not over copies.
        Json owner;
        for (const Account& account : call.world.accounts)
            if (shopOf(call.world, account) == &shop) owner = {{"nom", account.name}, {"telephone", account.phone}};
        // The last document in the list gives the latest date, which relies on documents being
        // added in order of date.
        templates.push_back(
            {{"boutique_id", shop.id},
             {"boutique", shop.name},
             {"logo", orNull(shop.logo)},
             {"proprietaire", owner},
             {"disposition", layout},
             {"factures", shop.documents.size()},
             {"derniere_facture_a", shop.documents.empty() ? Json() : moment(shop.documents.back().date)}});
    }
    return data({{"modeles", templates}, {"boutiques_modele_tolvi", usual}});
}

Answer showTemplate(Call& call) {
    // An administrator's request names the shop in its path, so it is set here before
    // sampleDocument, which receives nothing but the call.
    call.shop = &named(call, call.world.shops);
    return sampleDocument(call);
}

}  // namespace

// Each route requires an administrator; the handlers do not test the caller's role themselves, so
// a new entry must say so too.
const Routes adminRoutes{
    {"GET /admin/professionnels", listProfessionals, Access::Administrator},
    {"GET /admin/professionnels/:id", showProfessional, Access::Administrator},
    {"POST /admin/professionnels/:id/statut", changeState, Access::Administrator},
    {"POST /admin/professionnels/:id/verifier", verify, Access::Administrator},
    {"POST /admin/professionnels/:id/mot-de-passe", makeCode, Access::Administrator},
    {"POST /admin/professionnels/:id/message", writeToOne, Access::Administrator},
    {"POST /admin/messages", writeToAll, Access::Administrator},
    {"GET /admin/analyse", showPlatform, Access::Administrator},
    {"GET /admin/usage", showUsage, Access::Administrator},
    {"GET /admin/vendeurs", listSellers, Access::Administrator},
    {"GET /admin/astuces", listTips, Access::Administrator},
    {"POST /admin/astuces", addTip, Access::Administrator},
    {"PUT /admin/astuces/:id", changeTip, Access::Administrator},
    {"DELETE /admin/astuces/:id", deleteTip, Access::Administrator},
    {"GET /admin/modeles-facture", listTemplates, Access::Administrator},
    {"GET /admin/boutiques/:id/modele-facture/apercu", showTemplate, Access::Administrator},
};

}  // namespace server
