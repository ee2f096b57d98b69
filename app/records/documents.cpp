/*
 * Reads receipts, invoices and proformas from JSON and words their type and recipient.
 * FactureModel::fields() is the root: articles and parties have tables of their own, and the shop
 * passes through issuingShop, which mends its rating first.
 */
#include "app/records/documents.h"

// Some servers send the shop's rating as a text.
static BoutiqueModel issuingShop(const Json& shop) {
    const Json& rating = jsonAt(shop, "note_moyenne");
    if (!rating.is_string()) return readRecord<BoutiqueModel>(shop);
    bool isNumber = false;
    const double number = rating.get<QString>().toDouble(&isNumber);
    // The answer is const, so a copy is mended: "4.5" becomes the number 4.5, and a text that is
    // no number becomes null.
    Json repaired = shop;
    repaired["note_moyenne"] = isNumber ? Json(number) : Json();
    return readRecord<BoutiqueModel>(repaired);
}

Fields ClientFacture::fields() const { return FIELDS(ClientFacture, required(id), nom, telephone); }

Fields UtilisateurFacture::fields() const { return FIELDS(UtilisateurFacture, required(id), nom, telephone); }

Fields ProduitFacture::fields() const { return FIELDS(ProduitFacture, required(id), nom); }

Fields ArticleFacture::fields() const {
    return FIELDS(ArticleFacture, required(id), description, imei, couleur, quantite, prixUnitaire, total, produit);
}

Fields FactureModel::fields() const {
    return FIELDS(FactureModel, required(id), required(numero), type, statut, sousTotal, remise, taxe, total,
                  montantPaye, resteAPayer, dateEmission, dateEcheance, notes, client, acheteur, articles)
        .with({{"boutique", boutique, issuingShop}, {"utilisateur", emetteur, named{"emetteur"}}});
}

QString FactureModel::recipientName() const {
    // The client goes before the buyer even when it has no name: the buyer's name isn't tried
    // then, and the result is "Client de passage".
    const auto& recipient = client ? client : acheteur;
    return recipient && recipient->nom ? *recipient->nom : "Client de passage";
}

QString documentTypeLabel(const std::optional<QString>& type) {
    if (!type) return "Document";
    if (*type == "recu") return "Reçu";
    if (*type == "facture") return "Facture";
    // A type without a label of its own is shown as the service wrote it.
    return *type == "proforma" ? "Proforma" : *type;
}
