#include "app/records/parties.h"

Fields ClientModel::fields() const {
    return {"ClientModel",
            {{"id", id, required},
             {"nom", nom, required},
             {"telephone", telephone},
             {"email", email},
             {"ville", ville},
             {"adresse", adresse},
             {"total_achete", totalAchete, looseWholeNumber}}};
}

Fields DetteModel::fields() const {
    return {"DetteModel",
            {{"id", id, required},
             {"type", type, required},
             {"montant", montant},
             {"montant_paye", montantPaye},
             {"reste_a_payer", resteAPayer},
             {"statut", statut, required},
             {"echue", echue},
             {"date_dette", dateDette},
             {"date_echeance", dateEcheance},
             {"tiers", tiers},
             {"client_id", clientId},
             {"telephone", telephone},
             {"notes", notes},
             {"vente_id", venteId},
             {"achat_id", achatId}}};
}

QString DetteModel::statusLabel() const {
    if (isCancelled()) return "Annulée";
    if (isSettled()) return "Soldée";
    if (echue) return "En retard";
    return montantPaye < 1 ? "À régler" : "Partielle";
}

Fields SoldesDettes::fields() const {
    return {"SoldesDettes",
            {{"creances", creances},
             {"nombre_creances", nombreCreances},
             {"dettes", dettes},
             {"nombre_dettes", nombreDettes}}};
}

Fields DebtPaymentLine::fields() const {
    return {
        "DebtPaymentLine",
        {{"id", id}, {"montant", montant}, {"date_paiement", datePaiement, looseLocalDate}, {"mode", mode, jsonText}}};
}

Fields ClientDetail::fields() const {
    return {"ClientDetail",
            {{"client", client, required},
             {"ventes", ventes},
             {"dettes", dettes},
             {"total_du", totalDu, looseWholeNumber}}};
}

Fields ClientPaiement::fields() const { return {"ClientPaiement", {{"id", id, required}, {"nom", nom, required}}}; }

Fields PaiementModel::fields() const {
    return {"PaiementModel",
            {{"id", id, required},
             {"sens", sens, required},
             {"montant", montant},
             {"mode", mode, required},
             {"statut", statut},
             {"reference", reference},
             {"date_paiement", datePaiement},
             {"notes", notes},
             {"client", client},
             {"vente_id", venteId},
             {"achat_id", achatId},
             {"dette_id", detteId},
             {"commande_id", commandeId}}};
}
