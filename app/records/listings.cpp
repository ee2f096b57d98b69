/*
 * Pairs the members of listings, shop pages, market figures and drafts with their JSON keys, and
 * reads the network's trends. The functions in the unnamed namespace are readers that the tables
 * name for entries needing more care. Listings mark some entries as required, whereas the draft's
 * table requires none and gives each entry a tolerant reader, because a draft comes from a file
 * that may be damaged. readTendances has no table of its own: it picks, cleans and limits the rows
 * itself. ListingDraft also tells whether anything was entered and whether two drafts are alike.
 */
#include "app/records/listings.h"

namespace {

// Only a person with an identifier can be met.
std::optional<ProprietaireModel> ownerIn(const Json& owner) {
    // The identifier is looked for first because ProprietaireModel requires one; an owner without
    // it becomes no owner at all.
    return jsonAt(owner, "id").is_null() ? std::nullopt : std::optional{readRecord<ProprietaireModel>(owner)};
}

QString trimmedText(const Json& text) { return jsonText(text).trimmed(); }

QStringList filledTexts(const Json& list) {
    QStringList texts = textsOf(list);
    // An empty name would otherwise count as a model in the list.
    texts.removeAll("");
    return texts;
}

// A draft file may be damaged: what cannot be used is left out.
std::vector<ListingLotLine> lotLines(const Json& list) {
    std::vector<ListingLotLine> lines;
    for (const Json& line : objectsIn(list)) lines.push_back(readRecord<ListingLotLine>(line));
    return lines;
}

// Stricter than the other number readers used here: the text "12" and the fraction 12.0 give
// nothing, only a JSON integer such as 12 is passed on.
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

Fields MarqueAnnonceModel::fields() const { return FIELDS(MarqueAnnonceModel, id, nom, logo); }

Fields ProduitAnnonceModel::fields() const {
    return FIELDS(ProduitAnnonceModel, id, nom, modele, stockage, uniteStockage, couleur, etat, image);
}

Fields BoutiqueAnnonceModel::fields() const { return FIELDS(BoutiqueAnnonceModel, id, nom, logo, ville, estVerifiee); }

Fields EngagementModel::fields() const { return FIELDS(EngagementModel, vues, contacts, reactions, commentaires); }

Fields MediaModel::fields() const { return FIELDS(MediaModel, required(id), required(url), type, ordre); }

Fields LigneArrivageModel::fields() const {
    return FIELDS(LigneArrivageModel, id, required(designation), stockage, couleur, prix, quantite, disponible);
}

// A listing needs its id, type, titre and statut. created_at is added by hand because its member,
// creeLe, isn't called like the key.
Fields PublicationModel::fields() const {
    return FIELDS(PublicationModel, required(id), required(type), required(titre), contenu, prix, prixFinal, negociable,
                  promotion, venteFlash, quantite, quantiteDisponible, epuisee, required(statut), ville,
                  echangePossible, livraison, garantieJours, appareil, marque, produit, boutique, auteur,
                  boutiqueAPlusieursMembres, engagement, enFavori, aReagi, medias, lignes, datePublication)
        .with({{"created_at", creeLe, named{"creeLe"}}});
}

Fields ProprietaireModel::fields() const {
    return FIELDS(ProprietaireModel, required(id), nom, telephone).with({{"description", description, trimmedText}});
}

// The dotted keys reach into the object that also fills boutique: whether the shop is followed and
// who owns it are kept beside the shop, not in it.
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
    return FIELDS(DemandeMarche, required(modele), recherchesAujourdhui, recherches7Jours, sansResultat);
}

Fields PrixMarche::fields() const {
    return FIELDS(PrixMarche, required(modele), prixMin, prixMax, prixMoyen, annonces, boutiques);
}

Fields TendanceMarche::fields() const {
    return FIELDS(TendanceMarche, required(modele), recherchesSemaine, recherchesSemainePrecedente, variationPct);
}

Fields OpportuniteMarche::fields() const {
    return FIELDS(OpportuniteMarche, required(publicationId), required(titre), prix, prixMoyen, ecartPct, boutique);
}

Fields ClientsRecherchent::fields() const { return FIELDS(ClientsRecherchent, required(modele), personnes); }

Fields ActiviteBoutique::fields() const { return FIELDS(ActiviteBoutique, vues7Jours, contacts7Jours); }

Fields AlerteMarche::fields() const { return FIELDS(AlerteMarche, niveau, required(texte), publicationId, modele); }

Fields MarcheModel::fields() const {
    return FIELDS(MarcheModel, demandesDuMarche, prixDuMarche, tendances, nouveauxArrivagesAujourdhui, opportunites,
                  clientsRecherchent, activiteBoutique, alertes);
}

// Each list keeps the order of the service and stops growing at its limit: 8 open requests, 8
// searched models, 6 sold ones. Missing lists leave theirs empty.
TendancesReseau readTendances(const Json& data) {
    TendancesReseau trends;
    for (const Json& row : objectsIn(jsonAt(data, "demandes_ouvertes")))
        if (trends.demandesOuvertes.size() < 8) trends.demandesOuvertes.push_back(readRecord<PublicationModel>(row));

    for (const Json& row : objectsIn(jsonAt(data, "plus_recherches"))) {
        const QString model = looseText(jsonAt(row, "modele")).value_or("");
        // Rows without a model are passed over before they take a place: of ten rows, two of them
        // without a model, the other eight are all kept. A count that can't be read becomes 0.
        if (!model.isEmpty() && trends.plusRecherches.size() < 8)
            trends.plusRecherches.push_back({model, looseInteger(jsonAt(row, "recherches")).value_or(0)});
    }

    for (const Json& row : objectsIn(jsonAt(data, "plus_vendus"))) {
        // Trimmed before the test, so a nom of nothing but spaces also gives way to modele. A row
        // with neither is left out, since there would be nothing to show for its figures.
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

// The price stays text, as in the draft itself, so that something half typed survives being
// stored.
Fields ListingLotLine::fields() const {
    return {"ListingLotLine", {{"designation", designation, looseText}, {"prix", prix, looseText}}};
}

// Tells whether there is anything worth keeping. The type and the town are not looked at, so a
// draft in which only these are set still counts as empty. A new member of the draft has to be
// added here too, or what is entered in it goes unnoticed.
bool ListingDraft::isEmpty() const {
    const auto isBlank = [](const QString& text) { return text.trimmed().isEmpty(); };
    // Gathered into one list so that a single test for blanks covers them all, the defects
    // included.
    const QStringList texts =
        defauts + QStringList{titre, description, prix, batterie, promotion, marque.nom.value_or("")};
    // A quantity of 1 counts as untouched, like a blank one, while "2" makes the draft worth
    // keeping. No lot lines at all pass as well as blank ones do. typeSim, icloud and the brand's
    // id are tested for being set, not for what they hold.
    return std::all_of(texts.begin(), texts.end(), isBlank) && (isBlank(quantite) || quantite.trimmed() == "1") &&
           std::all_of(lignes.begin(), lignes.end(), [](const ListingLotLine& line) { return line.isBlank(); }) &&
           !(venteFlash || negociable || echangePossible || livraison) && !(typeSim || icloud || marque.id) &&
           photos.empty();
}

// The pictures are compared on their own, beside operator==. They have no entry in fields()
// either, so whoever stores or restores a draft through that table has to carry them separately.
bool ListingDraft::isSameAs(const ListingDraft& other) const { return *this == other && photos == other.photos; }

// Price, quantity and battery are kept as the texts that were typed, not as numbers. The brand is
// flattened into marque_id and marque_nom, and a brand may have a name without an id.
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
