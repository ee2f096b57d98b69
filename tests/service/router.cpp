/*
 * Finds the route for a request, checks who is asking and runs the route's function. The first
 * route that fits wins, so the order of the tables matters. The account and the shop are looked up
 * before the access check, which relies on both. A refusal at any step is thrown and becomes an
 * ordinary answer in answer().
 */
#include "tests/service/router.h"

#include <QDebug>

namespace server {

namespace {

const Routes& allRoutes() {
    // Joined at the first call rather than at the program's start, when the order in which tables
    // from different files are set up isn't fixed.
    static const Routes all = [] {
        Routes all;
        for (const Routes* family :
             {&sessionRoutes, &accountRoutes, &teamRoutes, &clientRoutes, &debtRoutes, &paymentRoutes, &saleRoutes,
              &purchaseRoutes, &stockRoutes, &documentRoutes, &cashRoutes, &statisticsRoutes, &stockEditRoutes,
              &messageRoutes, &assistantRoutes, &listingRoutes, &marketRoutes, &orderRoutes, &adminRoutes})
            all.insert(all.end(), family->begin(), family->end());
        return all;
    }();
    return all;
}

// The values of the names in the route's path; nothing when the request belongs to another route.
std::optional<QStringList> match(const Route& route, const QString& line) {
    // The method stays in the first piece, "GET " for "GET /dettes/:id", and is compared along
    // with the path. A slash at the end makes one more piece, and the route no longer fits.
    const QStringList wanted = QString(route.line).split('/'), given = line.split('/');
    if (wanted.size() != given.size()) return std::nullopt;
    QStringList parameters;
    for (int i = 0; i < wanted.size(); ++i) {
        if (!wanted[i].startsWith(':')) {
            if (wanted[i] != given[i]) return std::nullopt;
            continue;
        }
        bool isNumber = false;
        given[i].toLongLong(&isNumber);
        // This lets Call::id() count on digits for ":id". Any other name takes any text, so such a
        // route can also catch a path that a later one spells out.
        if (wanted[i] == ":id" && !isNumber) return std::nullopt;
        parameters.push_back(given[i]);
    }
    return parameters;
}

// A form with files can only be posted: it names the method it stands for.
QString lineMeant(const ReceivedRequest& request) {
    // A POST to "/dettes/7" with "_method" set to "PUT" is routed as "PUT /dettes/7". The recorded
    // requests and the troubles still go by the method that was sent.
    const QString method = jsonText(jsonAt(request.body, "_method"));
    return method.isEmpty() ? request.line() : method + ' ' + request.path;
}

void findWhoAsks(Call& call) {
    // An unknown token stands for account 0.
    call.account = find(call.world.accounts, call.world.tokens.value(call.token(), 0));
    if (!call.account) throw Refusal{401, "Non authentifié."};
    const QString chosen = call.request.header("X-Boutique");
    const auto& memberships = call.account->memberships;
    // The shop named in the header comes first, then the account's first membership. An account
    // without any is left without a shop, which checkAccess() judges.
    const Id shop = !chosen.isEmpty() ? chosen.toLongLong() : memberships.empty() ? 0 : memberships.front().shop;
    if (!chosen.isEmpty() && !call.world.membership(*call.account, shop))
        throw Refusal{403, "Vous ne faites pas partie de cette boutique."};
    call.shop = find(call.world.shops, shop);
}

void checkAccess(const Call& call, const Route& route) {
    // This and the administrator's case return before the shop is looked at, so they also serve
    // accounts that have none.
    if (route.access == Access::SignedIn) return;
    if (route.access == Access::Administrator) {
        if (call.account->role != "administrateur") throw Refusal{403, "Réservé à l’équipe de Tolvi."};
        return;
    }
    if (!call.shop) throw Refusal{403, "Ce compte n’a pas de boutique."};
    // There is a membership to find, as findWhoAsks() takes the shop from the account's own.
    const Membership& member = *call.world.membership(*call.account, call.shop->id);
    const QStringList opening = QString(route.areas).split(' ', Qt::SkipEmptyParts);
    // One of the route's areas is enough, and a member without a list of areas may enter them all.
    const bool hasArea = !member.access || opening.isEmpty() || std::ranges::any_of(opening, [&](const QString& area) {
        return member.access->contains(area);
    });
    if (!hasArea || (route.access == Access::Owner && member.role != "proprietaire"))
        throw Refusal{403, "Votre patron ne vous a pas ouvert cette partie."};
}

Answer answerOrRefuse(World& world, const ReceivedRequest& request) {
    const QString line = lineMeant(request);
    for (const Route& route : allRoutes()) {
        const auto parameters = match(route, line);
        if (!parameters) continue;
        // For a route open to anybody, account and shop stay null.
        Call call{request, world, *parameters};
        if (route.access != Access::Anybody) {
            findWhoAsks(call);
            checkAccess(call, route);
        }
        return route.handle(call);
    }
    qWarning().noquote() << "The local service has no answer to" << line;
    throw Refusal{404, "Cette adresse n’existe pas."};
}

}  // namespace

Answer answer(World& world, const ReceivedRequest& request) {
    try {
        return answerOrRefuse(world, request);
    } catch (const Refusal& refusal) {
        Json body = {{"message", refusal.message}};
        // A Refusal made without messages by field has null errors, and its body then holds the
        // message alone.
        if (!refusal.errors.is_null()) body["errors"] = refusal.errors;
        return {body, refusal.status};
    }
}

}  // namespace server
