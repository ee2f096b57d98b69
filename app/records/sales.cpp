#include "app/records/sales.h"

Fields ClientVente::fields() const {
    return {"ClientVente", {{"id", id, required}, {"nom", nom, required}, {"telephone", telephone}}};
}

Fields ArticleVente::fields() const {
    return {"ArticleVente",
            {{"id", id, required},
             {"quantite", quantite},
             {"prix_achat_unitaire", prixAchatUnitaire},
             {"prix_vente_unitaire", prixVenteUnitaire},
             {"marge_unitaire", margeUnitaire},
             {"total", total},
             {"produit", produit},
             {"hors_stock", horsStock},
             {"fournisseur_nom", fournisseurNom},
             {"imeis", imeis}}};
}

std::optional<qint64> VenteModel::margin() const {
    const auto isUnknown = [](const ArticleVente& line) { return line.prixAchatUnitaire < 1; };
    const bool isInvented = articles.empty() ? totalAchat < 1 && marge > 0 : std::ranges::any_of(articles, isUnknown);
    return isInvented ? std::nullopt : std::optional{marge};
}

Fields VenteModel::fields() const {
    return {"VenteModel",
            {{"id", id, required},
             {"numero", numero, required},
             {"statut", statut, required},
             {"total_achat", totalAchat},
             {"total_vente", totalVente},
             {"sous_total", sousTotal},
             {"remise", remise},
             {"taux_tva", tauxTva},
             {"montant_tva", montantTva},
             {"marge", marge},
             {"montant_paye", montantPaye},
             {"reste_a_payer", resteAPayer},
             {"date_vente", dateVente},
             {"notes", notes},
             {"client", client},
             {"acheteur", acheteur},
             {"articles", articles}}};
}

Fields ProduitAchat::fields() const {
    return {"ProduitAchat",
            {{"id", id, required}, {"nom", nom, required}, {"modele", modele}, {"suivi_imei", suiviImei}}};
}

Fields LigneAchat::fields() const {
    return {"LigneAchat",
            {{"id", id, required}, {"quantite", quantite}, {"prix_unitaire", prixUnitaire}, {"produit", produit}}};
}

Fields AchatModel::fields() const {
    return {"AchatModel",
            {{"id", id, required},
             {"numero", numero, required},
             {"statut", statut, required},
             {"total", total},
             {"montant_paye", montantPaye},
             {"reste_a_payer", resteAPayer},
             {"fournisseur", fournisseur},
             {"date_achat", dateAchat},
             {"notes", notes},
             {"articles", articles}}};
}

Fields SaleRequestLine::fields() const {
    return {"SaleRequestLine",
            {{"produit_id", produitId, required},
             {"quantite", quantite, required},
             {"prix_vente_unitaire", prixVenteUnitaire},
             {"hors_stock", horsStock},
             {"prix_achat_unitaire", prixAchatUnitaire},
             {"fournisseur_nom", fournisseurNom},
             {"imeis", imeis},
             {"garantie_type", garantieType},
             {"garantie_jours", garantieJours}}};
}

Fields SaleRequestTradeIn::fields() const {
    return {"SaleRequestTradeIn",
            {{"produit_id", produitId, required}, {"imei", imei}, {"etat", etat, required}, {"defauts", defauts}}};
}

Fields SaleRequest::fields() const {
    return {"SaleRequest",
            {{"client_id", clientId},
             {"lignes", lignes},
             {"echanges", echanges},
             {"complement_echange", complementEchange},
             {"montant_paye", montantPaye, required},
             {"mode_paiement", modePaiement, required},
             {"notes", notes},
             {"remise", remise},
             {"taux_tva", tauxTva}}};
}

Fields StatementSale::fields() const {
    return {"StatementSale",
            {{"numero", numero},
             {"date_vente", dateVente, looseLocalDate},
             {"client", client, nameIn},
             {"total_achat", totalAchat},
             {"total_vente", totalVente},
             {"marge", marge}}};
}
