#include "app/records/listings.h"

namespace {

// Only a person with an identifier can be met.
std::optional<ProprietaireModel> ownerIn(const Json& owner) {
    return jsonAt(owner, "id").is_null() ? std::nullopt : std::optional{readRecord<ProprietaireModel>(owner)};
}

QString trimmedText(const Json& text) { return jsonText(text).trimmed(); }

QStringList filledTexts(const Json& list) {
    QStringList texts = textsOf(list);
    texts.removeAll("");
    return texts;
}

// A draft file may be damaged: what cannot be used is left out.
std::vector<ListingLotLine> lotLines(const Json& list) {
    std::vector<ListingLotLine> lines;
    for (const Json& line : objectsIn(list)) lines.push_back(readRecord<ListingLotLine>(line));
    return lines;
}

std::optional<qint64> onlyInteger(const Json& value) {
    return value.is_number_integer() ? wholeNumber(value) : std::nullopt;
}

}  // namespace

Fields AppareilAnnonceModel::fields() const {
    return {"AppareilModel",
            {{"batterie", batterie},
             {"type_sim", typeSim},
             {"origine_sim", origineSim},
             {"icloud", icloud},
             {"defauts", defauts},
             {"tout_origine", toutOrigine}}};
}

Fields MarqueAnnonceModel::fields() const { return {"MarqueAnnonceModel", {{"id", id}, {"nom", nom}, {"logo", logo}}}; }

Fields ProduitAnnonceModel::fields() const {
    return {"ProduitAnnonceModel",
            {{"id", id},
             {"nom", nom},
             {"modele", modele},
             {"stockage", stockage},
             {"unite_stockage", uniteStockage},
             {"couleur", couleur},
             {"etat", etat},
             {"image", image}}};
}

Fields BoutiqueAnnonceModel::fields() const {
    return {"BoutiqueAnnonceModel",
            {{"id", id}, {"nom", nom}, {"logo", logo}, {"ville", ville}, {"est_verifiee", estVerifiee}}};
}

Fields EngagementModel::fields() const {
    return {"EngagementModel",
            {{"vues", vues}, {"contacts", contacts}, {"reactions", reactions}, {"commentaires", commentaires}}};
}

Fields MediaModel::fields() const {
    return {"MediaModel", {{"id", id, required}, {"url", url, required}, {"type", type}, {"ordre", ordre}}};
}

Fields LigneArrivageModel::fields() const {
    return {"LigneArrivageModel",
            {{"id", id},
             {"designation", designation, required},
             {"stockage", stockage},
             {"couleur", couleur},
             {"prix", prix},
             {"quantite", quantite},
             {"disponible", disponible}}};
}

Fields PublicationModel::fields() const {
    return {"PublicationModel",
            {{"id", id, required},
             {"type", type, required},
             {"titre", titre, required},
             {"contenu", contenu},
             {"prix", prix},
             {"prix_final", prixFinal},
             {"negociable", negociable},
             {"promotion", promotion},
             {"vente_flash", venteFlash},
             {"quantite", quantite},
             {"quantite_disponible", quantiteDisponible},
             {"epuisee", epuisee},
             {"statut", statut, required},
             {"ville", ville},
             {"echange_possible", echangePossible},
             {"livraison", livraison},
             {"garantie_jours", garantieJours},
             {"appareil", appareil},
             {"marque", marque},
             {"produit", produit},
             {"boutique", boutique},
             {"auteur", auteur},
             {"boutique_a_plusieurs_membres", boutiqueAPlusieursMembres},
             {"engagement", engagement},
             {"en_favori", enFavori},
             {"a_reagi", aReagi},
             {"medias", medias},
             {"lignes", lignes},
             {"date_publication", datePublication},
             {"created_at", creeLe, named{"creeLe"}}}};
}

Fields ProprietaireModel::fields() const {
    return {"ProprietaireModel",
            {{"id", id, required}, {"nom", nom}, {"telephone", telephone}, {"description", description, trimmedText}}};
}

Fields VitrineModel::fields() const {
    return {"VitrineModel",
            {{"boutique", boutique, required},
             {"publications", publications},
             {"boutique.suivie", suivie, isTrue},
             {"boutique.proprietaire", proprietaire, ownerIn}}};
}

Fields StockHolderRow::fields() const {
    return {"StockHolderRow", {{"boutique", boutique, required}, {"modeles", modeles, filledTexts}}};
}

Fields DemandeMarche::fields() const {
    return {"DemandeMarche",
            {{"modele", modele, required},
             {"recherches_aujourdhui", recherchesAujourdhui},
             {"recherches_7_jours", recherches7Jours},
             {"sans_resultat", sansResultat}}};
}

Fields PrixMarche::fields() const {
    return {"PrixMarche",
            {{"modele", modele, required},
             {"prix_min", prixMin},
             {"prix_max", prixMax},
             {"prix_moyen", prixMoyen},
             {"annonces", annonces},
             {"boutiques", boutiques}}};
}

Fields TendanceMarche::fields() const {
    return {"TendanceMarche",
            {{"modele", modele, required},
             {"recherches_semaine", recherchesSemaine},
             {"recherches_semaine_precedente", recherchesSemainePrecedente},
             {"variation_pct", variationPct}}};
}

Fields OpportuniteMarche::fields() const {
    return {"OpportuniteMarche",
            {{"publication_id", publicationId, required},
             {"titre", titre, required},
             {"prix", prix},
             {"prix_moyen", prixMoyen},
             {"ecart_pct", ecartPct},
             {"boutique", boutique}}};
}

Fields ClientsRecherchent::fields() const {
    return {"ClientsRecherchent", {{"modele", modele, required}, {"personnes", personnes}}};
}

Fields ActiviteBoutique::fields() const {
    return {"ActiviteBoutique", {{"vues_7_jours", vues7Jours}, {"contacts_7_jours", contacts7Jours}}};
}

Fields AlerteMarche::fields() const {
    return {"AlerteMarche",
            {{"niveau", niveau}, {"texte", texte, required}, {"publication_id", publicationId}, {"modele", modele}}};
}

Fields MarcheModel::fields() const {
    return {"MarcheModel",
            {{"demandes_du_marche", demandesDuMarche},
             {"prix_du_marche", prixDuMarche},
             {"tendances", tendances},
             {"nouveaux_arrivages_aujourdhui", nouveauxArrivagesAujourdhui},
             {"opportunites", opportunites},
             {"clients_recherchent", clientsRecherchent},
             {"activite_boutique", activiteBoutique},
             {"alertes", alertes}}};
}

TendancesReseau readTendances(const Json& data) {
    TendancesReseau trends;
    for (const Json& row : objectsIn(jsonAt(data, "demandes_ouvertes")))
        if (trends.demandesOuvertes.size() < 8) trends.demandesOuvertes.push_back(readRecord<PublicationModel>(row));

    for (const Json& row : objectsIn(jsonAt(data, "plus_recherches"))) {
        const QString model = looseText(jsonAt(row, "modele")).value_or("");
        if (!model.isEmpty() && trends.plusRecherches.size() < 8)
            trends.plusRecherches.push_back({model, looseInteger(jsonAt(row, "recherches")).value_or(0)});
    }

    for (const Json& row : objectsIn(jsonAt(data, "plus_vendus"))) {
        QString name = looseText(jsonAt(row, "nom")).value_or("").trimmed();
        if (name.isEmpty()) name = looseText(jsonAt(row, "modele")).value_or("").trimmed();
        if (!name.isEmpty() && trends.plusVendus.size() < 6)
            trends.plusVendus.push_back({name, looseInteger(jsonAt(row, "unites")).value_or(0),
                                         looseInteger(jsonAt(row, "prix_moyen")).value_or(0)});
    }
    return trends;
}

Fields MarqueCatalogue::fields() const {
    return {"MarqueCatalogue",
            {{"id", id, looseWholeNumber}, {"nom", nom}, {"nombre_annonces", nombreAnnonces, looseWholeNumber}}};
}

Fields ListingLotLine::fields() const {
    return {"ListingLotLine", {{"designation", designation, looseText}, {"prix", prix, looseText}}};
}

bool ListingDraft::isEmpty() const {
    const auto isBlank = [](const QString& text) { return text.trimmed().isEmpty(); };
    const QStringList texts =
        defauts + QStringList{titre, description, prix, batterie, promotion, marque.nom.value_or("")};
    return std::all_of(texts.begin(), texts.end(), isBlank) && (isBlank(quantite) || quantite.trimmed() == "1") &&
           std::all_of(lignes.begin(), lignes.end(), [](const ListingLotLine& line) { return line.isBlank(); }) &&
           !(venteFlash || negociable || echangePossible || livraison) && !(typeSim || icloud || marque.id) &&
           photos.empty();
}

bool ListingDraft::isSameAs(const ListingDraft& other) const { return *this == other && photos == other.photos; }

Fields ListingDraft::fields() const {
    return {"ListingDraft",
            {{"type", type, looseText},
             {"titre", titre, looseText},
             {"description", description, looseText},
             {"prix", prix, looseText},
             {"quantite", quantite, looseText},
             {"ville", ville, looseText},
             {"batterie", batterie, looseText},
             {"promotion", promotion, looseText},
             {"vente_flash", venteFlash, isTrue},
             {"negociable", negociable, isTrue},
             {"echange_possible", echangePossible, isTrue},
             {"livraison", livraison, isTrue},
             {"defauts", defauts, textsIn},
             {"lignes", lignes, lotLines},
             {"type_sim", typeSim, looseText},
             {"icloud", icloud, looseText},
             {"marque_id", marque.id, onlyInteger},
             {"marque_nom", marque.nom, looseText}}};
}
