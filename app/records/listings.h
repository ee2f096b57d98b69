#pragma once

#include "app/records/account.h"
#include "app/records/enumerations.h"

// Listings that shops publish to each other, shop pages, and what the network knows of the market.

// The state of the device on offer.
struct AppareilAnnonceModel {
    std::optional<qint64> batterie;
    std::optional<QString> typeSim, origineSim, icloud;
    QStringList defauts;
    bool toutOrigine = false;

    Fields fields() const;
};

struct MarqueAnnonceModel {
    std::optional<qint64> id;
    std::optional<QString> nom, logo;

    Fields fields() const;
};

struct ProduitAnnonceModel {
    std::optional<qint64> id;
    std::optional<QString> nom, modele;
    std::optional<qint64> stockage;
    std::optional<QString> uniteStockage, couleur, etat, image;

    Fields fields() const;
};

struct BoutiqueAnnonceModel {
    std::optional<qint64> id;
    std::optional<QString> nom, logo, ville;
    bool estVerifiee = false;

    Fields fields() const;
};

struct EngagementModel {
    std::optional<qint64> vues, contacts;
    qint64 reactions = 0, commentaires = 0;

    Fields fields() const;
};

struct MediaModel {
    qint64 id = 0;
    QString url, type = "image";
    qint64 ordre = 0;

    Fields fields() const;
};

// A line of a batch that has just arrived.
struct LigneArrivageModel {
    std::optional<qint64> id;
    QString designation;
    std::optional<qint64> stockage;
    std::optional<QString> couleur;
    std::optional<qint64> prix;
    qint64 quantite = 1;
    bool disponible = true;

    Fields fields() const;
};

struct PublicationModel {
    qint64 id = 0;
    QString type, titre;
    std::optional<QString> contenu;
    std::optional<qint64> prix, prixFinal;
    bool negociable = false;
    std::optional<qint64> promotion;
    bool venteFlash = false;
    qint64 quantite = 0, quantiteDisponible = 0;
    bool epuisee = false;
    QString statut;
    std::optional<QString> ville;
    bool echangePossible = false, livraison = false;
    std::optional<qint64> garantieJours;
    std::optional<AppareilAnnonceModel> appareil;
    std::optional<MarqueAnnonceModel> marque;
    std::optional<ProduitAnnonceModel> produit;
    std::optional<BoutiqueAnnonceModel> boutique;
    std::optional<AuteurModel> auteur;
    bool boutiqueAPlusieursMembres = false;
    std::optional<EngagementModel> engagement;
    bool enFavori = false, aReagi = false;
    std::vector<MediaModel> medias;
    std::vector<LigneArrivageModel> lignes;
    std::optional<QString> datePublication, creeLe;

    Fields fields() const;
};

// The feed's filters and its order.
struct FeedFilter {
    std::optional<qint64> prixMin, prixMax;
    std::optional<QString> ville, etat, typeSim, icloud;
    std::optional<qint64> batterieMin, stockage, marqueId;
    std::optional<QString> marqueNom;  // shown with the filter, never sent
    TriFil tri = TriFil::recent;

    bool operator==(const FeedFilter&) const = default;
};

// --- Shops

struct ProprietaireModel {
    qint64 id = 0;
    QString nom;
    std::optional<QString> telephone, description;

    Fields fields() const;
};

// A shop's page.
struct VitrineModel {
    BoutiqueModel boutique;
    std::vector<PublicationModel> publications;
    bool suivie = false;
    std::optional<ProprietaireModel> proprietaire;

    Fields fields() const;
};

// A shop that holds the model looked for.
struct StockHolderRow {
    BoutiqueModel boutique;
    QStringList modeles;

    Fields fields() const;
};

// --- The market

struct DemandeMarche {
    QString modele;
    qint64 recherchesAujourdhui = 0, recherches7Jours = 0, sansResultat = 0;

    Fields fields() const;
};

struct PrixMarche {
    QString modele;
    qint64 prixMin = 0, prixMax = 0, prixMoyen = 0, annonces = 0, boutiques = 0;

    Fields fields() const;
};

struct TendanceMarche {
    QString modele;
    qint64 recherchesSemaine = 0, recherchesSemainePrecedente = 0, variationPct = 0;

    Fields fields() const;
};

struct OpportuniteMarche {
    qint64 publicationId = 0;
    QString titre;
    qint64 prix = 0, prixMoyen = 0, ecartPct = 0;
    std::optional<QString> boutique;

    Fields fields() const;
};

struct ClientsRecherchent {
    QString modele;
    qint64 personnes = 0;

    Fields fields() const;
};

struct ActiviteBoutique {
    qint64 vues7Jours = 0, contacts7Jours = 0;

    Fields fields() const;
};

struct AlerteMarche {
    QString niveau = "orange", texte;
    std::optional<qint64> publicationId;
    std::optional<QString> modele;

    Fields fields() const;
};

struct MarcheModel {
    std::vector<DemandeMarche> demandesDuMarche;
    std::vector<PrixMarche> prixDuMarche;
    std::vector<TendanceMarche> tendances;
    qint64 nouveauxArrivagesAujourdhui = 0;
    std::vector<OpportuniteMarche> opportunites;
    std::vector<ClientsRecherchent> clientsRecherchent;
    std::optional<ActiviteBoutique> activiteBoutique;
    std::vector<AlerteMarche> alertes;

    Fields fields() const;
};

struct ModelePlusRecherche {
    QString modele;
    qint64 recherches = 0;

    bool operator==(const ModelePlusRecherche&) const = default;
};

struct ModelePlusVendu {
    QString nom;
    qint64 unites = 0, prixMoyen = 0;

    bool operator==(const ModelePlusVendu&) const = default;
};

struct TendancesReseau {
    std::vector<PublicationModel> demandesOuvertes;
    std::vector<ModelePlusRecherche> plusRecherches;
    std::vector<ModelePlusVendu> plusVendus;

    bool operator==(const TendancesReseau&) const = default;
};
TendancesReseau readTendances(const Json& data);  // the first few of each

// A brand of the catalogue.
struct MarqueCatalogue {
    qint64 id = 0;
    QString nom;
    std::optional<qint64> nombreAnnonces;

    Fields fields() const;
};

// --- A listing that is being written; texts are kept as typed

struct BrandChoice {
    std::optional<qint64> id;
    std::optional<QString> nom;  // typed by hand when the catalogue lacks it

    bool operator==(const BrandChoice&) const = default;
};

struct ListingPhoto {
    QString nom;
    QByteArray bytes;

    bool operator==(const ListingPhoto&) const = default;
};

struct ListingLotLine {
    QString designation, prix;

    bool isBlank() const { return designation.trimmed().isEmpty() && prix.trimmed().isEmpty(); }
    Fields fields() const;
};

// Its table is the format of the draft file, beside the photos, which are files of their own. The editor also takes one
// to begin with: it then asks for the kind, the title and the photos that this one has.
struct ListingDraft {
    QString type = "vente", titre, description, prix, quantite = "1", ville, batterie, promotion;
    bool venteFlash = false, negociable = false, echangePossible = false, livraison = false;
    QStringList defauts;
    std::vector<ListingLotLine> lignes;
    std::optional<QString> typeSim, icloud;
    BrandChoice marque;
    std::vector<ListingPhoto> photos;

    TypeAnnonce kind() const { return memberNamed<TypeAnnonce>(type).value_or(TypeAnnonce::vente); }
    bool isEmpty() const;                            // nothing worth keeping
    bool isSameAs(const ListingDraft& other) const;  // photos included
    Fields fields() const;
};
