/*
 * Holds one receipt, invoice or proforma with its parties and lines, and derives from it what is
 * still owed. The sums build on each other: amountDue() first asks whether the document is a
 * proforma or cancelled, and isFullyPaid() and exchanged() start from its result.
 */
#pragma once

#include "app/records/account.h"

// Receipts, invoices and proformas.

struct ClientFacture {
    qint64 id = 0;
    std::optional<QString> nom, telephone;

    Fields fields() const;
};

struct UtilisateurFacture {
    qint64 id = 0;
    std::optional<QString> nom, telephone;

    Fields fields() const;
};

struct ProduitFacture {
    qint64 id = 0;
    std::optional<QString> nom;

    Fields fields() const;
};

struct ArticleFacture {
    qint64 id = 0;
    QString description;
    std::optional<QString> imei, couleur;
    qint64 quantite = 1, prixUnitaire = 0, total = 0;
    std::optional<ProduitFacture> produit;

    Fields fields() const;
};

struct FactureModel {
    qint64 id = 0;
    QString numero;
    std::optional<QString> type, statut;
    qint64 sousTotal = 0, remise = 0, taxe = 0, total = 0, montantPaye = 0;
    // Absent isn't the same as 0: only when it is absent does amountDue() subtract what was paid
    // from the total.
    std::optional<qint64> resteAPayer;
    std::optional<QString> dateEmission, dateEcheance, notes;
    std::optional<ClientFacture> client, acheteur;
    std::vector<ArticleFacture> articles;
    std::optional<BoutiqueModel> boutique;
    std::optional<UtilisateurFacture> emetteur;

    QString recipientName() const;
    std::optional<DateTime> issueDate() const { return dateIn(dateEmission); }
    std::optional<DateTime> dueDate() const { return dateIn(dateEcheance); }
    bool isQuotation() const { return type == u"proforma"; }  // nobody pays or owes anything on it
    qint64 amountDue() const { return isQuotation() || isCancelled() ? 0 : resteAPayer.value_or(total - montantPaye); }
    // Also true of a proforma or a cancelled document, whose amount due is 0, and when more was
    // paid than the total.
    bool isFullyPaid() const { return amountDue() < 1; }
    bool isCancelled() const { return statut == u"annulee"; }
    // With a total of 100000, 60000 paid and a resteAPayer of 10000, the exchange covered 30000.
    // Without resteAPayer the result is 0, as the whole difference then counts as due.
    qint64 exchanged() const {  // what phones given in exchange have paid
        return isCancelled() || isQuotation() ? 0 : std::max<qint64>(total - montantPaye - amountDue(), 0);
    }
    Fields fields() const;
};

QString documentTypeLabel(const std::optional<QString>& type);
