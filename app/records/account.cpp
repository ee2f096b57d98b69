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

std::optional<CodeBadge> parseBadgeCode(const QString& code) {
    static constexpr std::pair<const char*, CodeBadge> codes[] = {
        {"novice", CodeBadge::novice},
        {"valeur_sure", CodeBadge::valeurSure},
        {"meilleur_vendeur", CodeBadge::meilleurVendeur},
        {"mon_fournisseur", CodeBadge::monFournisseur},
        {"vendeur_fiable", CodeBadge::vendeurFiable},
        {"tres_actif", CodeBadge::tresActif},
    };
    for (const auto& [text, badge] : codes)
        if (code == text) return badge;
    return std::nullopt;
}

std::vector<std::pair<CodeBadge, QString>> parseBadgeList(const std::vector<BadgeModel>& badges) {
    std::vector<std::pair<CodeBadge, QString>> known;
    for (const auto& [code, label] : badges)
        if (const auto badge = parseBadgeCode(code)) known.emplace_back(*badge, label);
    return known;
}

std::vector<std::pair<CodeBadge, QString>> parseBadgeList(const std::vector<Json>& badges) {
    std::vector<BadgeModel> read;
    for (const Json& badge : badges)
        read.push_back({jsonText(jsonAt(badge, "code")), jsonText(jsonAt(badge, "libelle"))});
    return parseBadgeList(read);
}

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

Fields TeamMember::fields() const {
    return {"TeamMember",
            {{"id", id},
             {"nom", nom, jsonText},
             {"telephone", telephone, jsonText},
             {"role", role, jsonText},
             {"acces", acces, textsOf},
             {"proprietaire", proprietaire, isTrue},
             {"photo", photo, jsonText},
             {"nom_compte", nomCompte, jsonText}}};
}

Team readTeam(const Json& data) {
    Team team;
    team.members = readValue<std::vector<TeamMember>>(data, "membres").value_or(team.members);
    for (const auto& [key, label] : jsonAt(data, "acces_possibles").items())
        if (key != "publications") team.accessLabels.emplace_back(QString::fromStdString(key), jsonText(label));
    return team;
}

Fields Filleul::fields() const {
    return {"Filleul", {{"nom", nom, jsonText}, {"ville", ville, jsonText}, {"created_at", createdAt, looseDate}}};
}

Fields ReferralData::fields() const {
    return {"ReferralData", {{"code", code, jsonText}, {"filleuls", filleuls}, {"parrain", parrainNom, nameIn}}};
}

Fields QrLoginTicket::fields() const {
    return {"QrLoginTicket", {{"jeton", jeton, required, secret}, {"expire_a", expireA, required}}};
}

QrLoginStatus readQrLoginStatus(const Json& data) {
    const QString status = jsonText(jsonAt(data, "statut"));
    if (status == "validee") return {QrLoginStatus::Validated, readRecord<SessionModel>(data)};
    return {status == "en_attente" ? QrLoginStatus::Pending : QrLoginStatus::Expired, std::nullopt};
}

Fields SocialSignUpRequired::fields() const {
    return {"SocialSignUpRequired",
            {{"identifiant_social", identifiantSocial, secret}, {"email", email}, {"nom", nom}}};
}
