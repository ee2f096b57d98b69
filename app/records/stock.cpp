#include "app/records/stock.h"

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
