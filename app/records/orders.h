/*
 * Holds an order between two shops as plain records, the order owning its lines, both parties and
 * the review by value.
 */
#pragma once

#include "app/records/account.h"

// Orders that shops place with each other.

struct LigneCommande {
    qint64 id = 0;
    QString designation;
    qint64 quantite = 1, prixUnitaire = 0, total = 0;
    std::optional<qint64> publicationId;

    Fields fields() const;
};

// The buyer's review.
struct AvisCommande {
    qint64 note = 0;
    std::optional<QString> commentaire;
    QStringList pointsForts, problemes;
    std::optional<qint64> produitConforme, communication, engagement, etatTelephone, prix;

    Fields fields() const;
};

struct CommandeModel {
    qint64 id = 0;
    QString numero, statut;
    // Amounts stand side by side and none is computed here: changing montantPaye leaves
    // resteAPayer as it was.
    qint64 sousTotal = 0, taxe = 0, total = 0, montantPaye = 0, resteAPayer = 0;
    std::optional<QString> dateCommande, dateValidation, notes;
    std::optional<AuteurModel> acheteur, vendeur;
    std::optional<BoutiqueModel> boutiqueVendeur;
    std::vector<LigneCommande> articles;
    // Empty means no review, which differs from a review whose note is 0.
    std::optional<AvisCommande> monAvis;

    Fields fields() const;
};
