#include "app/records/stock.h"

namespace {

std::optional<ImeiGuarantee> guaranteeIn(const Json& value) {
    return value.is_object() ? std::optional{readRecord<ImeiGuarantee>(value)} : std::nullopt;
}

std::optional<QString> brandNameIn(const Json& product) { return nameIn(jsonAt(product, "marque")); }

bool isInAStock(const VerificationImeiModel& device) {
    return device.statut == u"en_stock" || device.statut == u"reserve" || device.statut == u"sav";
}

QStringList coloursIn(const Json& list) {
    QStringList colours;
    for (const QString& text : textsIn(list))
        if (const QString colour = text.trimmed(); !colour.isEmpty()) colours.append(colour);
    return colours;
}

}  // namespace

Fields MarqueProduitModel::fields() const {
    return {"MarqueProduitModel", {{"id", id, required}, {"nom", nom, required}, {"logo", logo}}};
}

Fields CategorieProduitModel::fields() const {
    return {"CategorieProduitModel", {{"id", id, required}, {"nom", nom, required}, {"slug", slug}}};
}

Fields ProduitModel::fields() const {
    return {"ProduitModel",
            {{"id", id, required},
             {"nom", nom, required},
             {"modele", modele},
             {"stockage", stockage},
             {"unite_stockage", uniteStockage},
             {"couleur", couleur},
             {"couleurs", couleurs},
             {"suivi_imei", suiviImei},
             {"marque", marque},
             {"categorie", categorie}}};
}

QString formatProductLabel(const ProduitModel& product) {
    QString label = product.nom;
    const QString model = product.modele.value_or("").trimmed();
    if (!product.nom.contains(model, Qt::CaseInsensitive)) label += " " + model;
    if (product.stockage) label += QString{" %1 %2"}.arg(*product.stockage).arg(product.uniteStockage.value_or("Go"));
    return label;
}

Rayon kindOf(const ProduitModel& product) {
    const auto slug = product.categorie ? product.categorie->slug : std::nullopt;
    return memberNamed<Rayon>(slug.value_or(QString{})).value_or(Rayon::telephone);
}

bool isTablet(const ProduitModel& product) {
    return kindOf(product) == Rayon::tablette || product.nom.contains(u"ipad", Qt::CaseInsensitive);
}

Fields StockModel::fields() const {
    return {"StockModel",
            {{"id", id, required},
             {"nom", nom, required},
             {"emplacement", emplacement},
             {"par_defaut", parDefaut},
             {"articles_count", nombreArticles, named{"nombreArticles"}}}};
}

Fields ArticleStockModel::fields() const {
    return {"ArticleStockModel",
            {{"id", id, required},
             {"stock_id", stockId, required},
             {"produit_id", produitId, required},
             {"quantite", quantite},
             {"quantite_reservee", quantiteReservee},
             {"quantite_minimale", quantiteMinimale},
             {"cout_moyen", coutMoyen},
             {"prix_vente_conseille", prixVenteConseille},
             {"prix_vente", prixVente},
             {"photos", photos},
             {"produit", produit}}};
}

std::optional<qint64> ArticleStockModel::usualPrice() const {
    const bool isTracked = produit && produit->suiviImei;  // each of its devices may have a price of its own
    return prixVente && !isTracked ? prixVente : prixVenteConseille;
}

QString stockArticleLabel(const ArticleStockModel& article) {
    return article.produit ? formatProductLabel(*article.produit) : "Modèle inconnu";
}

Fields AppareilModel::fields() const {
    return {"AppareilModel",
            {{"couleur", couleur},
             {"type_sim", typeSim},
             {"id", id, required},
             {"numero_imei", numeroImei},
             {"imei_secondaire", imeiSecondaire},
             {"etat", etat},
             {"batterie", batterie},
             {"defauts", defauts},
             {"photo", photo},
             {"statut", statut},
             {"prix_achat", prixAchat},
             {"prix_vente", prixVente},
             {"date_entree", dateEntree},
             {"notes", notes}}};
}

Fields LotModel::fields() const {
    return {"LotModel",
            {{"prix_achat", prixAchat},
             {"prix_vente", prixVente},
             {"date_entree", dateEntree},
             {"nombre", nombre},
             {"sans_imei", sansImei},
             {"appareils", appareils}}};
}

Fields ResumeArticleModel::fields() const {
    return {"ResumeArticleModel",
            {{"quantite", quantite},
             {"quantite_reservee", quantiteReservee},
             {"quantite_minimale", quantiteMinimale},
             {"cout_moyen", coutMoyen},
             {"valeur", valeur},
             {"appareils", appareils},
             {"sans_imei", sansImei}}};
}

Fields DetailArticleModel::fields() const {
    return {"DetailArticleModel", {{"produit", produit, required}, {"resume", resume, required}, {"lots", lots}}};
}

Fields MouvementStockModel::fields() const {
    return {"MouvementStockModel",
            {{"id", id, required},
             {"type", type, required},
             {"quantite", quantite},
             {"quantite_avant", quantiteAvant},
             {"quantite_apres", quantiteApres},
             {"prix_unitaire", prixUnitaire},
             {"motif", motif},
             {"reference", reference},
             {"tiers_type", tiersType},
             {"tiers_nom", tiersNom},
             {"client_id", clientId},
             {"date_mouvement", dateMouvement},
             {"produit", produit}}};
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
    return {"ImeiPurchaseSummary",
            {{"date", date}, {"fournisseur", fournisseur}, {"prix", prix}, {"hors_stock", horsStock, isTrue}}};
}

Fields VerificationImeiModel::fields() const {
    return {"VerificationImeiModel",
            {{"connu", connu},
             {"statut", statut},
             {"produit", produit},
             {"marque", marque},
             {"premiere_entree", premiereEntree},
             {"nombre_transactions", nombreTransactions},
             {"detenteur", detenteur},
             {"ma_vente", maVente},
             {"mon_achat", monAchat}}};
}

// Who holds a device is told only to the holder.
bool VerificationImeiModel::isHeldByAnotherSeller() const { return !detenteur && isInAStock(*this); }
bool VerificationImeiModel::isInOwnStock() const { return detenteur && isInAStock(*this); }

TacRecognition readTacRecognition(const Json& data) {
    TacRecognition read;
    read.marque = readValue<QString>(jsonAt(data, "marque"), "nom");
    read.modele = readValue<QString>(data, "modele");
    read.couleurs = coloursIn(jsonAt(data, "couleurs"));
    for (const Json& row : objectsIn(jsonAt(data, "variantes"))) {
        auto variant =
            readRecord<ProduitModel>({{"id", jsonAt(row, "id")},
                                      {"nom", readValue<QString>(row, "nom").value_or(read.modele.value_or(""))},
                                      {"stockage", jsonAt(row, "stockage")},
                                      {"unite_stockage", jsonAt(row, "unite_stockage")}});
        variant.suiviImei = readValue<bool>(row, "suivi_imei").value_or(true);
        variant.couleurs = jsonAt(row, "couleurs").is_array() ? coloursIn(jsonAt(row, "couleurs")) : read.couleurs;
        read.variantes.push_back(std::move(variant));
    }
    for (const Json& row : objectsIn(jsonAt(data, "capacites")))
        if (jsonAt(row, "stockage").is_number())
            read.capacites.push_back(
                {*readValue<qint64>(row, "stockage"), readValue<QString>(row, "unite_stockage").value_or("Go")});
    return read;
}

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

Fields DeclaredDevice::fields() const {
    return {"DeclaredDevice", {{"numero", numero, required}, {"prix_achat", prixAchat}, {"etat", etat}}};
}

Fields DeviceCondition::fields() const {
    return {"DeviceCondition",
            {{"etat", etat}, {"batterie", batterie}, {"defauts", defauts}, {"photo", photo}, {"type_sim", typeSim}}};
}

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

Fields TransferDestination::fields() const {
    return {"TransferDestination", {{"stock_id", stockId, required}, {"boutique", boutique}}};
}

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
