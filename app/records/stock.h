#pragma once

#include "app/records/value.h"

// What a shop holds: products of the catalogue, depots with their articles, devices told apart by their IMEI.

struct MarqueProduitModel {
    qint64 id = 0;
    QString nom;
    std::optional<QString> logo;

    Fields fields() const;
};

struct CategorieProduitModel {
    qint64 id = 0;
    QString nom;
    std::optional<QString> slug;

    Fields fields() const;
};

// A phone model or any other article.
struct ProduitModel {
    qint64 id = 0;
    QString nom;
    std::optional<QString> modele;
    std::optional<qint64> stockage;
    std::optional<QString> uniteStockage, couleur;
    QStringList couleurs;
    bool suiviImei = false;
    std::optional<MarqueProduitModel> marque;
    std::optional<CategorieProduitModel> categorie;

    Fields fields() const;
};

QString formatProductLabel(const ProduitModel& product);  // iPhone 12 A2403 128 Go

// A depot.
struct StockModel {
    qint64 id = 0;
    QString nom;
    std::optional<QString> emplacement;
    bool parDefaut = false;
    std::optional<qint64> nombreArticles;

    Fields fields() const;
};

// One product in one depot.
struct ArticleStockModel {
    qint64 id = 0, stockId = 0, produitId = 0, quantite = 0, quantiteReservee = 0, quantiteMinimale = 0, coutMoyen = 0;
    std::optional<qint64> prixVenteConseille, prixVente;
    QStringList photos;
    std::optional<ProduitModel> produit;

    Fields fields() const;
};

QString stockArticleLabel(const ArticleStockModel& article);

// One device in stock.
struct AppareilModel {
    std::optional<QString> couleur, typeSim;
    qint64 id = 0;
    std::optional<QString> numeroImei, imeiSecondaire, etat;
    std::optional<qint64> batterie;
    QStringList defauts;
    std::optional<QString> photo;
    QString statut = "en_stock";
    std::optional<qint64> prixAchat, prixVente;
    std::optional<DateTime> dateEntree;
    std::optional<QString> notes;

    bool hasImei() const { return numeroImei && !numeroImei->isEmpty(); }
    bool isInStockWithoutImei() const { return statut == u"en_stock" && !hasImei(); }
    Fields fields() const;
};

// Devices that came in together.
struct LotModel {
    std::optional<qint64> prixAchat, prixVente;
    std::optional<DateTime> dateEntree;
    qint64 nombre = 0, sansImei = 0;
    std::vector<AppareilModel> appareils;

    Fields fields() const;
};

struct ResumeArticleModel {
    qint64 quantite = 0, quantiteReservee = 0, quantiteMinimale = 0, coutMoyen = 0, valeur = 0, appareils = 0,
           sansImei = 0;

    Fields fields() const;
};

struct DetailArticleModel {
    ProduitModel produit;
    ResumeArticleModel resume;
    std::vector<LotModel> lots;

    Fields fields() const;
};

struct MouvementStockModel {
    qint64 id = 0;
    QString type;
    qint64 quantite = 0, quantiteAvant = 0, quantiteApres = 0;
    std::optional<qint64> prixUnitaire;
    std::optional<QString> motif, reference, tiersType, tiersNom;
    std::optional<qint64> clientId;
    std::optional<DateTime> dateMouvement;
    std::optional<ProduitModel> produit;

    Fields fields() const;
};
