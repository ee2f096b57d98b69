#include "app/records/account.h"

Fields StatistiquesBoutique::fields() const {
    return {"StatistiquesBoutique",
            {{"note_moyenne", noteMoyenne},
             {"nombre_avis", nombreAvis},
             {"nombre_ventes", nombreVentes},
             {"nombre_abonnes", nombreAbonnes},
             {"nombre_publications", nombrePublications},
             {"nombre_transactions", nombreTransactions},
             {"nombre_avis_verifies", nombreAvisVerifies},
             {"pct_produits_conformes", pctProduitsConformes},
             {"pct_engagements_respectes", pctEngagementsRespectes},
             {"pct_reponses_rapides", pctReponsesRapides}}};
}

Fields BoutiqueModel::fields() const {
    return {"BoutiqueModel",
            {{"id", id, required},
             {"nom", nom, required},
             {"ville", ville},
             {"quartier", quartier},
             {"adresse", adresse},
             {"telephone", telephone},
             {"logo", logo},
             {"couverture", couverture},
             {"couleur_marque", couleurMarque},
             {"modele_facture", modeleFacture},
             {"est_verifiee", estVerifiee},
             {"stock_visible", stockVisible},
             {"statistiques", statistiques},
             {"note_moyenne", noteMoyennePlate, named{"noteMoyennePlate"}},
             {"nombre_avis", nombreAvisPlat, named{"nombreAvisPlat"}},
             {"nombre_ventes", nombreVentesPlat, named{"nombreVentesPlat"}}}};
}

Fields ReputationModel::fields() const {
    return {"ReputationModel",
            {{"note_moyenne", noteMoyenne},
             {"nombre_avis", nombreAvis},
             {"nombre_ventes", nombreVentes},
             {"volume_ventes", volumeVentes}}};
}

Fields UtilisateurModel::fields() const {
    return {"UtilisateurModel",
            {{"id", id, required},
             {"nom", nom, required},
             {"telephone", telephone, required},
             {"email", email},
             {"photo", photo},
             {"ville", ville},
             {"quartier", quartier},
             {"description", description},
             {"est_verifie", estVerifie},
             {"role", role},
             {"mot_de_passe_provisoire", motDePasseProvisoire},
             {"connexion_sociale", connexionSociale},
             {"boutiques", boutiques},
             {"reputation", reputation},
             {"vues_profil", vuesProfil},
             {"afficher_vues", afficherVues},
             {"badges", badges}}};
}

Fields EspaceCompte::fields() const {
    return {"EspaceCompte",
            {{"boutique_id", boutiqueId, required}, {"nom", nom, required}, {"logo", logo}, {"role", role}}};
}

Fields SessionModel::fields() const {
    return {"SessionModel",
            {{"utilisateur", utilisateur, required},
             {"token", token, required, secret},
             {"acces", acces},
             {"role_equipe", roleEquipe},
             {"espaces", espaces},
             {"boutique_active", boutiqueActive}}};
}

Fields BadgeModel::fields() const { return {"BadgeModel", {{"code", code, required}, {"libelle", libelle, required}}}; }

Fields AuteurModel::fields() const {
    return {"AuteurModel",
            {{"id", id, required},
             {"nom", nom, required},
             {"telephone", telephone},
             {"ville", ville},
             {"photo", photo},
             {"est_verifie", estVerifie},
             {"badges", badges}}};
}

Fields ActiviteModel::fields() const {
    return {"ActiviteModel",
            {{"id", id, required},
             {"action", action, required},
             {"libelle", libelle, required},
             {"auteur", auteur},
             {"sujet_type", sujetType},
             {"sujet_id", sujetId},
             {"details", details},
             {"date", date}}};
}
