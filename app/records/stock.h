#pragma once

#include "app/records/enumerations.h"
#include "app/records/value.h"

// A shop's goods: products of the catalogue, depots with their articles, devices told apart by their IMEI.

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

QString formatProductLabel(const ProduitModel& product);  // Oriva 12 OR-1202 128 Go
Rayon kindOf(const ProduitModel& product);                // by its category; a phone when that tells nothing
bool isTablet(const ProduitModel& product);               // such a device may have a serial number only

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

    qint64 available() const { return quantite - quantiteReservee; }
    bool isBelowThreshold() const { return quantiteMinimale > 0 && quantite <= quantiteMinimale; }
    std::optional<qint64> usualPrice() const;  // at which a unit is sold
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

// --- Facts about an IMEI

struct ImeiGuarantee {
    QString libelle = "Garantie";
    std::optional<DateTime> fin;
    bool enCours = false;
    qint64 joursRestants = 0;

    Fields fields() const;
};

// The shop's own sale and purchase of the device.
struct ImeiSaleSummary {
    std::optional<ImeiGuarantee> garantie;
    std::optional<QString> date;
    std::optional<qint64> prix, venteId;
    std::optional<QString> numeroVente, clientNom, clientTelephone;
    bool toujoursChezLeClient = false;

    Fields fields() const;
};

struct ImeiPurchaseSummary {
    std::optional<QString> date, fournisseur;
    std::optional<qint64> prix;
    bool horsStock = false;

    Fields fields() const;
};

struct VerificationImeiModel {
    bool connu = false;
    std::optional<QString> statut, produit, marque, premiereEntree;
    qint64 nombreTransactions = 0;
    std::optional<QString> detenteur;
    std::shared_ptr<const ImeiSaleSummary> maVente;
    std::shared_ptr<const ImeiPurchaseSummary> monAchat;

    bool isHeldByAnotherSeller() const;
    bool isInOwnStock() const;  // also reserved, or away for repair
    bool wasSoldHere() const { return detenteur && statut == u"vendu"; }
    Fields fields() const;
};

// The model behind an IMEI.
struct TacRecognition {
    struct Capacity {
        qint64 stockage = 0;
        QString unite;
        bool operator==(const Capacity&) const = default;
    };
    std::optional<QString> marque, modele;  // no model: the number is not known
    std::vector<ProduitModel> variantes;
    QStringList couleurs;
    std::vector<Capacity> capacites;

    bool includes(qint64 product, const QString& name) const;  // in whatever capacity
    bool operator==(const TacRecognition&) const = default;
};
TacRecognition readTacRecognition(const Json& data);

// A row of the register of all devices the shop ever held.
struct ParkDevice {
    QString numeroImei, statut = "en_stock";
    std::optional<QString> etat;
    std::optional<qint64> prixAchat;
    std::optional<DateTime> dateEntree;
    std::optional<QString> produitNom, marqueNom;

    Fields fields() const;
};

// The same row, for a device that is about to be sold.
struct StockDeviceMatch {
    QString numeroImei;
    ProduitModel produit;
    std::optional<qint64> prixVente;

    Fields fields() const;
};

// --- Requests to the service

struct DeclaredDevice {
    QString numero;
    std::optional<qint64> prixAchat;
    QString etat;

    Fields fields() const;
};

struct DeviceCondition {
    QString etat;
    std::optional<qint64> batterie;
    QStringList defauts;
    QString photo;
    std::optional<QString> typeSim;

    Fields fields() const;
};

// An entry, an exit or a count. Its body is `bodyOf(movement)`.
struct StockMovement {
    qint64 produitId = 0, quantite = 0;
    std::optional<qint64> prixUnitaire, prixVente;
    std::optional<QString> motif;
    std::vector<DeclaredDevice> imeis;
    std::optional<QString> tiersNom, couleur;
    std::optional<qint64> clientId;
    QStringList photos;
    DeviceCondition condition;

    Fields fields() const;
};

// A stock that can receive devices from this one.
struct TransferDestination {
    qint64 stockId = 0;
    QString boutique = "Boutique";

    Fields fields() const;
};

// Thrown when an entry could not be sent for lack of network.
struct EntreeNonEnvoyee : std::runtime_error {
    EntreeNonEnvoyee(qint64 stockId, Json body)
        : std::runtime_error{"EntreeNonEnvoyee(stock " + std::to_string(stockId) + ")"},
          stockId{stockId},
          body{std::move(body)} {}

    qint64 stockId;
    Json body;
};

// An entry was sent, and nobody has heard yet whether it arrived.
struct StockEntryAttempt {
    qint64 latestBefore = 0;  // the newest movement of its product until then
    DateTime date;

    Fields fields() const;
};

// The same entry as it waits on disk, written with `bodyOf`.
struct PendingStockEntry {
    QString localKey;
    qint64 stockId = 0;
    Json body;
    DateTime createdAt;  // in UTC
    QString label = "Entrée en stock";
    std::optional<qint64> userId, shopId;  // for whom it was typed
    std::optional<QString> userName;
    std::optional<QString> refusal;  // the service's reason
    std::optional<StockEntryAttempt> attempt;

    bool isPending() const { return !refusal; }
    bool isOf(std::optional<qint64> shop) const { return !shopId || shopId == shop; }
    bool isBy(qint64 user) const { return !userId || userId == user; }
    Fields fields() const;
};
