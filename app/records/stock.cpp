/*
 * Ties the goods, device and stock movement records to their JSON, and holds the rules that read
 * meaning from them: product labels, kinds, usual prices and who holds a device. Most records need
 * only a fields() table, with local converters where a nested object shrinks to a name or may be
 * missing. The answer about an IMEI's model is read step by step instead, since its variants
 * borrow values from the answer around them.
 */
#include "app/records/stock.h"

namespace {

// Anything but an object, null included, means no guarantee. An object is read as a full record.
std::optional<ImeiGuarantee> guaranteeIn(const Json& value) {
    return value.is_object() ? std::optional{readRecord<ImeiGuarantee>(value)} : std::nullopt;
}

std::optional<QString> brandNameIn(const Json& product) { return nameIn(jsonAt(product, "marque")); }

// Reserved devices and those away for repair still belong to a stock. This doesn't tell whose
// stock it is, which the callers find out from detenteur. A missing status matches none of the
// three.
bool isInAStock(const VerificationImeiModel& device) {
    return device.statut == u"en_stock" || device.statut == u"reserve" || device.statut == u"sav";
}

// Trims each text and drops the blank ones, keeping order and duplicates: " Noir ", "" and "Bleu"
// give Noir and Bleu.
QStringList coloursIn(const Json& list) {
    QStringList colours;
    for (const QString& text : textsIn(list))
        if (const QString colour = text.trimmed(); !colour.isEmpty()) colours.append(colour);
    return colours;
}

}  // namespace

Fields MarqueProduitModel::fields() const { return FIELDS(MarqueProduitModel, required(id), required(nom), logo); }

Fields CategorieProduitModel::fields() const {
    return FIELDS(CategorieProduitModel, required(id), required(nom), slug);
}

Fields ProduitModel::fields() const {
    return FIELDS(ProduitModel, required(id), required(nom), modele, stockage, uniteStockage, couleur, couleurs,
                  suiviImei, marque, categorie);
}

QString formatProductLabel(const ProduitModel& product) {
    QString label = product.nom;
    const QString model = product.modele.value_or("").trimmed();
    // Adds the model only when the name doesn't have it yet, in whatever case. A missing model is
    // an empty text, which every text contains, so no stray space is added either.
    if (!product.nom.contains(model, Qt::CaseInsensitive)) label += " " + model;
    if (product.stockage) label += QString{" %1 %2"}.arg(*product.stockage).arg(product.uniteStockage.value_or("Go"));
    return label;
}

// The slug must match the name of a Rayon member. No category, no slug and an unknown slug all end
// as telephone.
Rayon kindOf(const ProduitModel& product) {
    const auto slug = product.categorie ? product.categorie->slug : std::nullopt;
    return memberNamed<Rayon>(slug.value_or(QString{})).value_or(Rayon::telephone);
}

// The name is checked too because a product without a usable category counts as a phone in kindOf.
bool isTablet(const ProduitModel& product) {
    return kindOf(product) == Rayon::tablette || product.nom.contains(u"ipad", Qt::CaseInsensitive);
}

Fields StockModel::fields() const {
    return FIELDS(StockModel, required(id), required(nom), emplacement, parDefaut)
        .with({{"articles_count", nombreArticles, named{"nombreArticles"}}});
}

// The quantities feed the header's small rules: 5 pieces with 2 reserved leave 3 available, and a
// minimum of 3 already warns at 3 pieces, while a minimum of 0 turns the warning off.
Fields ArticleStockModel::fields() const {
    return FIELDS(ArticleStockModel, required(id), required(stockId), required(produitId), quantite, quantiteReservee,
                  quantiteMinimale, coutMoyen, prixVenteConseille, prixVente, photos, produit);
}

// With prixVente 900 and prixVenteConseille 850, an untracked product gives 900 and a tracked one
// 850. An article without its product counts as untracked, and the result is empty when the chosen
// price is.
std::optional<qint64> ArticleStockModel::usualPrice() const {
    const bool isTracked = produit && produit->suiviImei;  // each of its devices may have a price of its own
    return prixVente && !isTracked ? prixVente : prixVenteConseille;
}

QString stockArticleLabel(const ArticleStockModel& article) {
    return article.produit ? formatProductLabel(*article.produit) : "Modèle inconnu";
}

Fields AppareilModel::fields() const {
    return FIELDS(AppareilModel, couleur, typeSim, required(id), numeroImei, imeiSecondaire, etat, batterie, defauts,
                  photo, statut, prixAchat, prixVente, dateEntree, notes);
}

Fields LotModel::fields() const {
    return FIELDS(LotModel, prixAchat, prixVente, dateEntree, nombre, sansImei, appareils);
}

Fields ResumeArticleModel::fields() const {
    return FIELDS(ResumeArticleModel, quantite, quantiteReservee, quantiteMinimale, coutMoyen, valeur, appareils,
                  sansImei);
}

Fields DetailArticleModel::fields() const {
    return FIELDS(DetailArticleModel, required(produit), required(resume), lots);
}

Fields MouvementStockModel::fields() const {
    return FIELDS(MouvementStockModel, required(id), required(type), quantite, quantiteAvant, quantiteApres,
                  prixUnitaire, motif, reference, tiersType, tiersNom, clientId, dateMouvement, produit);
}

Fields ImeiGuarantee::fields() const {
    return {"ImeiGuarantee",
            {{"libelle", libelle},
             {"fin", fin, looseDate},
             {"en_cours", enCours, isTrue},
             {"jours_restants", joursRestants}}};
}

Fields ImeiSaleSummary::fields() const {
    return {"ImeiSaleSummary",
            {{"garantie", garantie, guaranteeIn, unwritten},
             {"date", date},
             {"prix", prix},
             {"vente_id", venteId},
             {"numero_vente", numeroVente},
             {"client.nom", clientNom, named{"clientNom"}},
             {"client.telephone", clientTelephone, named{"clientTelephone"}},
             {"toujours_chez_le_client", toujoursChezLeClient, isTrue}}};
}

Fields ImeiPurchaseSummary::fields() const {
    return FIELDS(ImeiPurchaseSummary, date, fournisseur, prix).with({{"hors_stock", horsStock, isTrue}});
}

Fields VerificationImeiModel::fields() const {
    return FIELDS(VerificationImeiModel, connu, statut, produit, marque, premiereEntree, nombreTransactions, detenteur,
                  maVente, monAchat);
}

// Only its holder is told who holds a device.
bool VerificationImeiModel::isHeldByAnotherSeller() const { return !detenteur && isInAStock(*this); }
// The same status gives opposite answers depending on detenteur: en_stock with a holder is the
// shop's own, without one it is another seller's. For a device that is vendu both methods are
// false.
bool VerificationImeiModel::isInOwnStock() const { return detenteur && isInAStock(*this); }

// Either match is enough. When no model was recognised the name can't match, and only the ids of
// the variants count.
bool TacRecognition::includes(qint64 product, const QString& name) const {
    return name == modele || std::ranges::count(variantes, product, &ProduitModel::id) > 0;
}

// Model and colours are read before the variants, which fall back on them, so this order must
// stay.
TacRecognition readTacRecognition(const Json& data) {
    TacRecognition read;
    read.marque = readValue<QString>(jsonAt(data, "marque"), "nom");
    read.modele = readValue<QString>(data, "modele");
    // An empty model text becomes no model, since callers take the absence of a model as an
    // unknown number.
    if (read.modele && read.modele->isEmpty()) read.modele.reset();
    read.couleurs = coloursIn(jsonAt(data, "couleurs"));
    for (const Json& row : objectsIn(jsonAt(data, "variantes"))) {
        // ProduitModel requires a name, so a row without one takes the recognised model's. Only
        // these four keys are passed on; brand and category stay empty.
        auto variant =
            readRecord<ProduitModel>({{"id", jsonAt(row, "id")},
                                      {"nom", readValue<QString>(row, "nom").value_or(read.modele.value_or(""))},
                                      {"stockage", jsonAt(row, "stockage")},
                                      {"unite_stockage", jsonAt(row, "unite_stockage")}});
        // Found through an IMEI, a variant counts as tracked unless its row says otherwise,
        // although the record's own default is false.
        variant.suiviImei = readValue<bool>(row, "suivi_imei").value_or(true);
        // A list of its own wins even when it is empty; only a row without a list takes the common
        // colours.
        variant.couleurs = jsonAt(row, "couleurs").is_array() ? coloursIn(jsonAt(row, "couleurs")) : read.couleurs;
        read.variantes.push_back(std::move(variant));
    }
    // Capacities without a numeric size are skipped, and a missing unit becomes Go.
    for (const Json& row : objectsIn(jsonAt(data, "capacites")))
        if (jsonAt(row, "stockage").is_number())
            read.capacites.push_back(
                {*readValue<qint64>(row, "stockage"), readValue<QString>(row, "unite_stockage").value_or("Go")});
    return read;
}

// The key produit appears twice on purpose: one entry takes the product's name, the other the name
// of its brand.
Fields ParkDevice::fields() const {
    return {"ParkDevice",
            {{"numero_imei", numeroImei},
             {"statut", statut},
             {"etat", etat},
             {"prix_achat", prixAchat, looseWholeNumber},
             {"date_entree", dateEntree, looseDate},
             {"produit", produitNom, nameIn},
             {"produit", marqueNom, brandNameIn}}};
}

Fields StockDeviceMatch::fields() const {
    return {"StockDeviceMatch",
            {{"numero_imei", numeroImei, required},
             {"produit", produit, required},
             {"prix_vente", prixVente, looseWholeNumber}}};
}

Fields DeclaredDevice::fields() const { return FIELDS(DeclaredDevice, required(numero), prixAchat, etat); }

Fields DeviceCondition::fields() const { return FIELDS(DeviceCondition, etat, batterie, defauts, photo, typeSim); }

// The condition's members are written out beside the others, so the body stays flat.
// DeviceCondition::fields() isn't used here: a member added there must be added to this table as
// well.
Fields StockMovement::fields() const {
    return {"StockMovement",
            {{"produit_id", produitId, required},
             {"quantite", quantite, required},
             {"prix_unitaire", prixUnitaire},
             {"prix_vente", prixVente},
             {"motif", motif},
             {"imeis", imeis},
             {"tiers_nom", tiersNom},
             {"couleur", couleur},
             {"client_id", clientId},
             {"photos", photos},
             {"etat", condition.etat},
             {"batterie", condition.batterie},
             {"defauts", condition.defauts},
             {"photo", condition.photo},
             {"type_sim", condition.typeSim}}};
}

Fields TransferDestination::fields() const { return FIELDS(TransferDestination, required(stockId), boutique); }

// These keys are the format on disk, and several differ from their members, such as corps for
// body. Renaming one would cut off entries that are already waiting. An entry without a shop or
// user id is accepted by isOf() and isBy() for anyone.
Fields PendingStockEntry::fields() const {
    return {"PendingStockEntry",
            {{"id", localKey, required},
             {"stock_id", stockId, required},
             {"corps", body, required},
             {"date", createdAt, required},
             {"libelle", label, jsonText},
             {"utilisateur_id", userId},
             {"utilisateur_nom", userName},
             {"boutique_id", shopId},
             {"refus", refusal, jsonText},
             {"essai", attempt}}};
}

Fields StockEntryAttempt::fields() const {
    return {"StockEntryAttempt", {{"apres", latestBefore, required}, {"date", date, required}}};
}
