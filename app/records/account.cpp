/*
 * Ties the members of the account records to the keys of the service's JSON, and reads by hand
 * what a table can't express. Each fields() pairs keys with members and adds marks such as
 * required or secret, or a reader function, where an entry needs one; readRecord and readValue are
 * then called with these types. The free functions build on that: badge codes become an
 * enumeration, the access labels of a team become pairs, and the state of a scanned sign-in
 * decides whether a session is read at all.
 */
#include "app/records/account.h"

Fields StatistiquesBoutique::fields() const {
    return FIELDS(StatistiquesBoutique, noteMoyenne, nombreAvis, nombreVentes, nombreAbonnes, nombrePublications,
                  nombreTransactions, nombreAvisVerifies, pctProduitsConformes, pctEngagementsRespectes,
                  pctReponsesRapides);
}

// The three added entries are spelled out because their members aren't called like their keys:
// note_moyenne on the shop itself fills noteMoyennePlate and leaves the noteMoyenne of its
// statistics alone.
Fields BoutiqueModel::fields() const {
    return FIELDS(BoutiqueModel, required(id), required(nom), ville, quartier, adresse, telephone, logo, couverture,
                  couleurMarque, modeleFacture, estVerifiee, stockVisible, statistiques)
        .with({{"note_moyenne", noteMoyennePlate, named{"noteMoyennePlate"}},
               {"nombre_avis", nombreAvisPlat, named{"nombreAvisPlat"}},
               {"nombre_ventes", nombreVentesPlat, named{"nombreVentesPlat"}}});
}

Fields ReputationModel::fields() const {
    return FIELDS(ReputationModel, noteMoyenne, nombreAvis, nombreVentes, volumeVentes);
}

Fields UtilisateurModel::fields() const {
    return FIELDS(UtilisateurModel, required(id), required(nom), required(telephone), email, photo, ville, quartier,
                  description, estVerifie, role, motDePasseProvisoire, connexionSociale, boutiques, reputation,
                  vuesProfil, afficherVues, badges);
}

Fields EspaceCompte::fields() const { return FIELDS(EspaceCompte, required(boutiqueId), required(nom), logo, role); }

// An absent acces must stay different from an empty list: hasModuleAccess opens all modules to an
// owner without a list, but none to a member whose list is empty.
Fields SessionModel::fields() const {
    return {"SessionModel",
            {{"utilisateur", utilisateur, required},
             {"token", token, required, secret},
             {"acces", acces},
             {"role_equipe", roleEquipe},
             {"espaces", espaces},
             {"boutique_active", boutiqueActive}}};
}

Fields BadgeModel::fields() const { return FIELDS(BadgeModel, required(code), required(libelle)); }

// The comparison is exact: "valeur_sure" gives valeurSure, "Valeur_Sure" gives nothing. A new
// badge needs a line here as well as a member in CodeBadge, or the lists below drop it.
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
    // The members are bound by position, so code has to stay before libelle in BadgeModel. Order
    // and duplicates are kept.
    for (const auto& [code, label] : badges)
        if (const auto badge = parseBadgeCode(code)) known.emplace_back(*badge, label);
    return known;
}

// For badges that are still raw JSON, as UtilisateurModel keeps them. They are built by hand
// instead of through BadgeModel::fields(), so its required marks play no part: an entry whose code
// isn't known is merely dropped by the other overload.
std::vector<std::pair<CodeBadge, QString>> parseBadgeList(const std::vector<Json>& badges) {
    std::vector<BadgeModel> read;
    for (const Json& badge : badges)
        read.push_back({jsonText(jsonAt(badge, "code")), jsonText(jsonAt(badge, "libelle"))});
    return parseBadgeList(read);
}

Fields AuteurModel::fields() const {
    return FIELDS(AuteurModel, required(id), required(nom), telephone, ville, photo, estVerifie, badges);
}

Fields ActiviteModel::fields() const {
    return FIELDS(ActiviteModel, required(id), required(action), required(libelle), auteur, sujetType, sujetId, details,
                  date);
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

// The shop of the team isn't read here and remains 0, so a caller that needs it has to set it.
Team readTeam(const Json& data) {
    Team team;
    // Without a readable list the team keeps its own, which is still empty.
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
    // The session's keys lie beside statut in the same object, so the whole answer is read as a
    // SessionModel, and only in this state.
    if (status == "validee") return {QrLoginStatus::Validated, readRecord<SessionModel>(data)};
    // Whatever is neither "validee" nor "en_attente" counts as expired, a state the program
    // doesn't know included, so nobody goes on waiting for it.
    return {status == "en_attente" ? QrLoginStatus::Pending : QrLoginStatus::Expired, std::nullopt};
}

Fields SocialSignUpRequired::fields() const {
    return {"SocialSignUpRequired",
            {{"identifiant_social", identifiantSocial, secret}, {"email", email}, {"nom", nom}}};
}
