/*
 * Gives the order, its lines and its review their tables of fields.
 */
#include "app/records/orders.h"

Fields LigneCommande::fields() const {
    return FIELDS(LigneCommande, required(id), designation, quantite, prixUnitaire, total, publicationId);
}

Fields AvisCommande::fields() const {
    return FIELDS(AvisCommande, required(note), commentaire, pointsForts, problemes, produitConforme, communication,
                  engagement, etatTelephone, prix);
}

// The lines and the review have tables of their own above; a member added to one of these structs
// stays out of its table until it is named there.
Fields CommandeModel::fields() const {
    return FIELDS(CommandeModel, required(id), required(numero), required(statut), sousTotal, taxe, total, montantPaye,
                  resteAPayer, dateCommande, dateValidation, notes, acheteur, vendeur, boutiqueVendeur, articles,
                  monAvis);
}
