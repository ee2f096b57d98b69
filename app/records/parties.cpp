/*
 * Gives clients, debts and payments their tables of fields, and words a debt's state for display.
 * Sums read with looseWholeNumber are added to the tables by hand, since they need a reader of
 * their own.
 */
#include "app/records/parties.h"

Fields ClientModel::fields() const {
    return FIELDS(ClientModel, required(id), required(nom), telephone, email, ville, adresse)
        .with({{"total_achete", totalAchete, looseWholeNumber}});
}

Fields DetteModel::fields() const {
    return FIELDS(DetteModel, required(id), required(type), montant, montantPaye, resteAPayer, required(statut), echue,
                  dateDette, dateEcheance, tiers, clientId, telephone, notes, venteId, achatId);
}

// The order decides: a settled debt still marked echue reads "Soldée", and a late one reads "En
// retard" even when partly paid. Otherwise a montantPaye of 0 gives "À régler" and 1 or more gives
// "Partielle".
QString DetteModel::statusLabel() const {
    if (isCancelled()) return "Annulée";
    if (isSettled()) return "Soldée";
    if (echue) return "En retard";
    return montantPaye < 1 ? "À régler" : "Partielle";
}

Fields SoldesDettes::fields() const { return FIELDS(SoldesDettes, creances, nombreCreances, dettes, nombreDettes); }

Fields DebtPaymentLine::fields() const {
    return {
        "DebtPaymentLine",
        {{"id", id}, {"montant", montant}, {"date_paiement", datePaiement, looseLocalDate}, {"mode", mode, jsonText}}};
}

Fields ClientDetail::fields() const {
    return FIELDS(ClientDetail, required(client), ventes, dettes).with({{"total_du", totalDu, looseWholeNumber}});
}

Fields ClientPaiement::fields() const { return FIELDS(ClientPaiement, required(id), required(nom)); }

Fields PaiementModel::fields() const {
    return FIELDS(PaiementModel, required(id), required(sens), montant, required(mode), statut, reference, datePaiement,
                  notes, client, venteId, achatId, detteId, commandeId);
}
