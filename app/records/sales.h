#pragma once

#include "app/records/stock.h"

// Sales to clients, and purchases from suppliers.

struct ClientVente {
    qint64 id = 0;
    QString nom;
    std::optional<QString> telephone;

    Fields fields() const;
};

struct ArticleVente {
    qint64 id = 0, quantite = 1, prixAchatUnitaire = 0, prixVenteUnitaire = 0, margeUnitaire = 0, total = 0;
    std::optional<ProduitModel> produit;
    bool horsStock = false;
    std::optional<QString> fournisseurNom;
    QStringList imeis;

    Fields fields() const;
};

struct VenteModel {
    qint64 id = 0;
    QString numero, statut;
    qint64 totalAchat = 0, totalVente = 0;
    std::optional<qint64> sousTotal;
    qint64 remise = 0;
    std::optional<double> tauxTva;
    qint64 montantTva = 0, marge = 0, montantPaye = 0;
    std::optional<qint64> resteAPayer;
    std::optional<QString> dateVente, notes;
    std::optional<ClientVente> client, acheteur;
    std::vector<ArticleVente> articles;

    bool isCancelled() const { return statut == u"annulee"; }
    std::optional<DateTime> saleDate() const { return dateIn(dateVente); }
    qint64 amountDue() const {  // a phone given in exchange pays, too, which only the rest tells
        return std::max<qint64>(resteAPayer.value_or(totalVente - montantPaye), 0);
    }
    std::optional<qint64> margin() const;  // none where a purchase price isn't known: nobody can tell what was earned
    // The part paid with phones given in exchange. The service doesn't tell which phones.
    qint64 exchanged() const { return std::max<qint64>(totalVente - montantPaye - amountDue(), 0); }
    Fields fields() const;
};

struct ProduitAchat {
    qint64 id = 0;
    QString nom;
    std::optional<QString> modele;
    bool suiviImei = false;

    Fields fields() const;
};

struct LigneAchat {
    qint64 id = 0, quantite = 1, prixUnitaire = 0;
    std::optional<ProduitAchat> produit;

    Fields fields() const;
};

struct AchatModel {
    qint64 id = 0;
    QString numero, statut;
    qint64 total = 0, montantPaye = 0, resteAPayer = 0;
    std::optional<QString> fournisseur, dateAchat, notes;
    std::vector<LigneAchat> articles;

    bool isValidated() const { return statut == u"valide"; }
    bool isPending() const { return !isValidated() && statut != u"annule"; }
    std::optional<DateTime> purchaseDate() const { return dateIn(dateAchat); }
    Fields fields() const;
};

// A completed sale on the printed statement.
struct StatementSale {
    QString numero;
    std::optional<DateTime> dateVente;
    std::optional<QString> client;
    qint64 totalAchat = 0, totalVente = 0, marge = 0;
    std::vector<ArticleVente> articles;

    std::optional<qint64> margin() const;  // as above
    Fields fields() const;
};

// --- The request that records a sale. Its body is `bodyOf(request)`.

struct SaleRequestLine {
    qint64 produitId = 0, quantite = 1;
    std::optional<qint64> prixVenteUnitaire;  // not in an exchange: it follows from the complement
    std::optional<bool> horsStock;            // true, or not told
    std::optional<qint64> prixAchatUnitaire;
    std::optional<QString> fournisseurNom;
    QStringList imeis;
    std::optional<QString> garantieType;
    std::optional<qint64> garantieJours;

    Fields fields() const;
};

struct SaleRequestTradeIn {  // what it is worth follows from the complement
    qint64 produitId = 0;
    std::optional<QString> imei;
    QString etat;
    QStringList defauts;

    Fields fields() const;
};

struct SaleRequest {
    std::optional<qint64> clientId;
    std::vector<SaleRequestLine> lignes;
    std::vector<SaleRequestTradeIn> echanges;
    std::optional<qint64> complementEchange;
    qint64 montantPaye = 0;
    QString modePaiement;
    std::optional<qint64> remise;
    std::optional<double> tauxTva;
    std::optional<QString> notes;

    Fields fields() const;
};

// --- A sale that is being typed

struct LineWarranty {
    QString type;
    qint64 days = 0;

    bool operator==(const LineWarranty&) const = default;
};

struct BasketLine {
    ProduitModel product;
    qint64 quantity = 1, unitPrice = 0;  // 0: not priced yet
    QStringList imeis;
    bool offStock = false;  // bought from another seller for this sale
    std::optional<qint64> purchaseUnitPrice;
    std::optional<QString> supplierName;
    bool imeiWaived = false;  // the units were recorded without an IMEI
    std::optional<LineWarranty> warranty;
    bool isPriceTyped = false;  // it holds for all the line's phones, whatever they cost by themselves
    quint64 key = 0;            // tells it from the others while the sale is typed

    bool operator==(const BasketLine&) const = default;
};

// A phone that the client hands over as part of the payment.
struct TradeInPhone {
    ProduitModel product;
    qint64 value = 0;
    std::optional<QString> imei;
    QString condition;
    QStringList defects;
    bool isInStock = false;  // since the sale that is corrected
    quint64 key = 0;         // as for a line

    bool operator==(const TradeInPhone&) const = default;
};

struct TradeInDeal {
    std::vector<TradeInPhone> phones;
    qint64 complement = 0;               // what the client adds in cash
    std::vector<BasketLine> goods = {};  // that it was agreed on for, with their prices

    bool operator==(const TradeInDeal&) const = default;
};
