#include "app/records/orders.h"

Fields LigneCommande::fields() const {
    return {"LigneCommande",
            {{"id", id, required},
             {"designation", designation},
             {"quantite", quantite},
             {"prix_unitaire", prixUnitaire},
             {"total", total},
             {"publication_id", publicationId}}};
}

Fields AvisCommande::fields() const {
    return {"AvisCommande",
            {{"note", note, required},
             {"commentaire", commentaire},
             {"points_forts", pointsForts},
             {"problemes", problemes},
             {"produit_conforme", produitConforme},
             {"communication", communication},
             {"engagement", engagement},
             {"etat_telephone", etatTelephone},
             {"prix", prix}}};
}

Fields CommandeModel::fields() const {
    return {"CommandeModel",
            {{"id", id, required},
             {"numero", numero, required},
             {"statut", statut, required},
             {"sous_total", sousTotal},
             {"taxe", taxe},
             {"total", total},
             {"montant_paye", montantPaye},
             {"reste_a_payer", resteAPayer},
             {"date_commande", dateCommande},
             {"date_validation", dateValidation},
             {"notes", notes},
             {"acheteur", acheteur},
             {"vendeur", vendeur},
             {"boutique_vendeur", boutiqueVendeur},
             {"articles", articles},
             {"mon_avis", monAvis}}};
}
