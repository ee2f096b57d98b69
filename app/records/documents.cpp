#include "app/records/documents.h"

namespace {

// Some servers send the shop's rating as a text.
BoutiqueModel issuingShop(const Json& shop) {
    const Json& rating = jsonAt(shop, "note_moyenne");
    if (!rating.is_string()) return readRecord<BoutiqueModel>(shop);
    bool isNumber = false;
    const double number = rating.get<QString>().toDouble(&isNumber);
    Json repaired = shop;
    repaired["note_moyenne"] = isNumber ? Json(number) : Json();
    return readRecord<BoutiqueModel>(repaired);
}

}  // namespace

Fields ClientFacture::fields() const {
    return {"ClientFacture", {{"id", id, required}, {"nom", nom}, {"telephone", telephone}}};
}

Fields UtilisateurFacture::fields() const {
    return {"UtilisateurFacture", {{"id", id, required}, {"nom", nom}, {"telephone", telephone}}};
}

Fields ProduitFacture::fields() const { return {"ProduitFacture", {{"id", id, required}, {"nom", nom}}}; }

Fields ArticleFacture::fields() const {
    return {"ArticleFacture",
            {{"id", id, required},
             {"description", description},
             {"imei", imei},
             {"couleur", couleur},
             {"quantite", quantite},
             {"prix_unitaire", prixUnitaire},
             {"total", total},
             {"produit", produit}}};
}

Fields FactureModel::fields() const {
    return {"FactureModel",
            {{"id", id, required},
             {"numero", numero, required},
             {"type", type},
             {"statut", statut},
             {"sous_total", sousTotal},
             {"remise", remise},
             {"taxe", taxe},
             {"total", total},
             {"montant_paye", montantPaye},
             {"reste_a_payer", resteAPayer},
             {"date_emission", dateEmission},
             {"date_echeance", dateEcheance},
             {"notes", notes},
             {"client", client},
             {"acheteur", acheteur},
             {"articles", articles},
             {"boutique", boutique, issuingShop},
             {"utilisateur", emetteur, named{"emetteur"}}}};
}

QString FactureModel::recipientName() const {
    const auto& recipient = client ? client : acheteur;
    return recipient && recipient->nom ? *recipient->nom : "Client de passage";
}

QString documentTypeLabel(const std::optional<QString>& type) {
    if (!type) return "Document";
    if (*type == "recu") return "Reçu";
    if (*type == "facture") return "Facture";
    return *type == "proforma" ? "Proforma" : *type;
}
