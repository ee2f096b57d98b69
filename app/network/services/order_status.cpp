/*
 * Turns the status text of an order into what the application shows and allows: label,
 * explanation, phase, and the steps open to each side. statusOf matches the text against a fixed
 * table, and nearly everything else starts from its answer, with a fallback for a status that the
 * table doesn't hold. roleIn tells on which side the user stands, and its result is meant to be
 * handed to stepsFor and statusExplanation. Nothing here calls the service or changes an order.
 */
#include "app/network/services/order_status.h"

namespace {

struct Status {
    QString code, label, explanation;
    PhaseCommande phase;
};

// The details stand in the order of the enumeration.
const Status& detailsOf(StatutCommande status) {
    using enum PhaseCommande;
    static const Status all[]{{"en_attente", "En attente", "Le vendeur n’a pas encore répondu.", attente},
                              {"acceptee", "Acceptée", "Acceptée : elle reste en cours jusqu’au paiement.", enCours},
                              {"payee", "Payée", "Payée : il reste à l’expédier.", enCours},
                              {"expediee", "Expédiée", "Expédiée : il reste à la marquer livrée.", enCours},
                              {"livree", "Livrée", "Livrée : la commande est terminée.", aboutie},
                              {"refusee", "Refusée", "Refusée par le vendeur.", close},
                              {"annulee", "Annulée", "Annulée par l’acheteur.", close}};
    // The value of the status is the index, so a status added to the enumeration needs its row at
    // the same place in the table.
    return all[int(status)];
}

}  // namespace

QString codeOf(StatutCommande status) { return detailsOf(status).code; }
QString labelOf(StatutCommande status) { return detailsOf(status).label; }

// The text must equal a code exactly; any other text gives none, which the callers below have to
// handle.
std::optional<StatutCommande> statusOf(const CommandeModel& order) {
    for (const StatutCommande status : membersOf<StatutCommande>())
        if (codeOf(status) == order.statut) return status;
    return std::nullopt;
}

QString statusLabel(const CommandeModel& order) {
    const auto status = statusOf(order);
    // An unknown status is shown as the service wrote it.
    return status ? labelOf(*status) : order.statut;
}

QString statusExplanation(const CommandeModel& order, std::optional<RoleCommande> role) {
    const auto status = statusOf(order);
    // Only the seller can answer a waiting order. The buyer, or somebody without a role, gets the
    // text of the table.
    if (status == StatutCommande::enAttente && role == RoleCommande::vendeur) return "À vous de répondre.";
    return status ? detailsOf(*status).explanation : "Statut inconnu de l’application : " + order.statut + ".";
}

PhaseCommande phaseOf(const CommandeModel& order) {
    const auto status = statusOf(order);
    // An unknown status counts as in progress, so such an order stays in the sums of figuresOf.
    return status ? detailsOf(*status).phase : PhaseCommande::enCours;
}

bool hasReached(const CommandeModel& order, StatutCommande wanted) {
    const auto status = statusOf(order);
    // The comparison relies on refusee and annulee standing last. A delivered order has reached
    // acceptee, but a cancelled one hasn't, though annulee comes later: it has reached annulee
    // alone. An unknown status has reached nothing.
    return status == wanted || (status && wanted < *status && phaseOf(order) != PhaseCommande::close);
}

// An order names two people. Members of a shop's team are neither, and some work for a shop that buys from their own: so
// the shop where they work decides on which side they stand.
std::optional<RoleCommande> roleIn(const CommandeModel& order, const SessionModel& session,
                                   std::optional<qint64> shop) {
    const auto isUser = [&session](const std::optional<AuteurModel>& person) {
        return person && person->id == session.utilisateur.id;
    };
    // 0 stands for an order without a selling shop, and the tests below check for it before they
    // compare.
    const qint64 seller = order.boutiqueVendeur ? order.boutiqueVendeur->id : 0;
    // With several shops, the one worked in comes before the names: a user named as the seller is
    // still the buyer while working in another shop.
    if (seller && shop && session.espaces.size() > 1)
        return shop == seller ? RoleCommande::vendeur : RoleCommande::acheteur;
    if ((seller && shop == seller) || isUser(order.vendeur)) return RoleCommande::vendeur;
    if (isUser(order.acheteur)) return RoleCommande::acheteur;
    if (!seller) return std::nullopt;
    // The user isn't named here, so membership decides: whoever belongs to the selling shop is on
    // its side, anybody else on the buyer's.
    const bool worksThere =
        std::ranges::find(session.espaces, seller, &EspaceCompte::boutiqueId) != session.espaces.end();
    return worksThere ? RoleCommande::vendeur : RoleCommande::acheteur;
}

std::vector<SuiteCommande> stepsFor(const CommandeModel& order, std::optional<RoleCommande> role) {
    using enum SuiteCommande;
    const auto status = statusOf(order);
    // Without a known role and a known status no step is offered.
    if (!role || !status) return {};
    const bool isSeller = role == RoleCommande::vendeur;
    switch (*status) {
        case StatutCommande::enAttente: return isSeller ? std::vector{refuser, accepter} : std::vector{annuler};
        // The buyer can cancel until the order is shipped; the seller moves it on one state at a
        // time.
        case StatutCommande::acceptee: return {isSeller ? payee : annuler};
        case StatutCommande::payee: return {isSeller ? expediee : annuler};
        case StatutCommande::expediee: return isSeller ? std::vector{livree} : std::vector<SuiteCommande>{};
        default: return {};
    }
}

// The details stand in the order of the enumeration.
const OrderStep& detailsOf(SuiteCommande step) {
    static const OrderStep all[]{
        {"Accepter", "check", "Commande acceptée.", StatutCommande::acceptee},
        {"Refuser", "x", "Commande refusée.", StatutCommande::refusee},
        {"Marquer payée", "banknote", "Commande marquée payée.", StatutCommande::payee},
        {"Marquer expédiée", "truck", "Commande marquée expédiée.", StatutCommande::expediee},
        {"Marquer livrée", "package-check", "Commande marquée livrée.", StatutCommande::livree},
        {"Annuler", "ban", "Commande annulée.", StatutCommande::annulee}};
    // The status in the row is the one the step leads to. takeStep sends it or checks for it, so a
    // row in the wrong place would change what is done, not just its label.
    return all[int(step)];
}

bool isDeliveredTo(const CommandeModel& order, qint64 user) {
    const auto isUser = [user](const std::optional<AuteurModel>& person) { return person && person->id == user; };
    // Both people named in the order qualify, but not the other members of their teams.
    return statusOf(order) == StatutCommande::livree && (isUser(order.acheteur) || isUser(order.vendeur));
}

qint64 pieceCount(const CommandeModel& order) {
    qint64 pieces = 0;
    // Counts pieces, not lines: lines of 2 and 3 pieces give 5.
    for (const LigneCommande& line : order.articles) pieces += line.quantite;
    return pieces;
}
