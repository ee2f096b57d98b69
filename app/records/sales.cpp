/*
 * Ties each sale and purchase record to its JSON through a fields() table. The same table style
 * serves answers such as VenteModel and requests such as SaleRequest, and nested records bring in
 * their own tables. The two margin() methods share one rule that withholds a margin resting on an
 * unknown cost.
 */
#include "app/records/sales.h"

Fields ClientVente::fields() const { return FIELDS(ClientVente, required(id), required(nom), telephone); }

Fields ArticleVente::fields() const {
    return FIELDS(ArticleVente, required(id), quantite, prixAchatUnitaire, prixVenteUnitaire, margeUnitaire, total,
                  produit, horsStock, fournisseurNom, imeis);
}

static std::optional<qint64> knownMargin(const auto& sale) {
    // A purchase price below 1 counts as not recorded, so one such line is enough to withhold the
    // margin of the whole sale.
    const auto isUnknown = [](const ArticleVente& line) { return line.prixAchatUnitaire < 1; };
    // Without lines only the totals can tell: totalAchat 0 with marge 5000 gives none, while
    // totalAchat 0 with marge 0 gives 0.
    const bool isInvented =
        sale.articles.empty() ? sale.totalAchat < 1 && sale.marge > 0 : std::ranges::any_of(sale.articles, isUnknown);
    return isInvented ? std::nullopt : std::optional{sale.marge};
}
std::optional<qint64> VenteModel::margin() const { return knownMargin(*this); }
std::optional<qint64> StatementSale::margin() const { return knownMargin(*this); }

// resteAPayer is optional so that amountDue() can tell a missing rest from a rest of 0. With
// totalVente 300, montantPaye 100 and resteAPayer 50, exchanged() gives 150; without resteAPayer,
// 200 is due and exchanged() gives 0.
Fields VenteModel::fields() const {
    return FIELDS(VenteModel, required(id), required(numero), required(statut), totalAchat, totalVente, sousTotal,
                  remise, tauxTva, montantTva, marge, montantPaye, resteAPayer, dateVente, notes, client, acheteur,
                  articles);
}

Fields ProduitAchat::fields() const { return FIELDS(ProduitAchat, required(id), required(nom), modele, suiviImei); }

Fields LigneAchat::fields() const { return FIELDS(LigneAchat, required(id), quantite, prixUnitaire, produit); }

Fields AchatModel::fields() const {
    return FIELDS(AchatModel, required(id), required(numero), required(statut), total, montantPaye, resteAPayer,
                  fournisseur, dateAchat, notes, articles);
}

Fields SaleRequestLine::fields() const {
    return FIELDS(SaleRequestLine, required(produitId), required(quantite), prixVenteUnitaire, horsStock,
                  prixAchatUnitaire, fournisseurNom, imeis, garantieType, garantieJours);
}

Fields SaleRequestTradeIn::fields() const {
    return FIELDS(SaleRequestTradeIn, required(produitId), imei, required(etat), defauts);
}

Fields SaleRequest::fields() const {
    return FIELDS(SaleRequest, clientId, lignes, echanges, complementEchange, required(montantPaye),
                  required(modePaiement), notes, remise, tauxTva);
}

Fields StatementSale::fields() const {
    return {"StatementSale",
            {{"numero", numero},
             {"date_vente", dateVente, looseLocalDate},
             {"client", client, nameIn},
             {"total_achat", totalAchat},
             {"total_vente", totalVente},
             {"marge", marge},
             {"articles", articles}}};
}
