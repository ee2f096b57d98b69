#pragma once

#include "app/records/value.h"

// Users and the shops they work in: the stored session, the user, shops, the team and its journal.

struct StatistiquesBoutique {
    double noteMoyenne = 0;
    qint64 nombreAvis = 0, nombreVentes = 0, nombreAbonnes = 0;
    qint64 nombrePublications = 0, nombreTransactions = 0, nombreAvisVerifies = 0;
    std::optional<qint64> pctProduitsConformes, pctEngagementsRespectes, pctReponsesRapides;

    Fields fields() const;
};

struct BoutiqueModel {
    qint64 id = 0;
    QString nom;
    std::optional<QString> ville, quartier, adresse, telephone;
    std::optional<QString> logo, couverture, couleurMarque;
    Json modeleFacture;  // settings of the invoice template
    bool estVerifiee = false, stockVisible = true;
    std::optional<StatistiquesBoutique> statistiques;
    // Some answers give these on the shop itself instead of under its statistics.
    std::optional<double> noteMoyennePlate;
    std::optional<qint64> nombreAvisPlat, nombreVentesPlat;

    Fields fields() const;
};

struct ReputationModel {
    double noteMoyenne = 0;
    qint64 nombreAvis = 0, nombreVentes = 0, volumeVentes = 0;

    Fields fields() const;
};

struct UtilisateurModel {
    qint64 id = 0;
    QString nom, telephone;
    std::optional<QString> email, photo, ville, quartier, description;
    bool estVerifie = false;
    std::optional<QString> role;
    bool motDePasseProvisoire = false;
    std::optional<QString> connexionSociale;  // the identity provider of an account without a secret code
    std::vector<BoutiqueModel> boutiques;
    std::optional<ReputationModel> reputation;
    std::optional<qint64> vuesProfil;
    bool afficherVues = false;
    std::vector<Json> badges;

    bool isAdministrator() const { return role == u"administrateur"; }
    Fields fields() const;
};

// A shop the account can work in.
struct EspaceCompte {
    qint64 boutiqueId = 0;
    QString nom;
    std::optional<QString> logo;
    QString role = "proprietaire";

    Fields fields() const;
};

struct SessionModel {
    UtilisateurModel utilisateur;
    QString token;
    std::optional<QStringList> acces;  // the modules a team member may use; absent for the owner, who may use all
    std::optional<QString> roleEquipe;
    std::vector<EspaceCompte> espaces;
    std::optional<qint64> boutiqueActive;

    // The service gives no list to an employee whom no shop employs any more: nothing is open to them.
    bool hasAccessList() const { return acces || (utilisateur.role == u"employe" && espaces.empty()); }
    bool hasModuleAccess(const QString& module) const { return acces ? acces->contains(module) : !hasAccessList(); }
    Fields fields() const;
};

struct BadgeModel {
    QString code, libelle;

    Fields fields() const;
};

// The badges the program can draw, with the service's wording. Others are left out.
enum class CodeBadge { novice, valeurSure, meilleurVendeur, monFournisseur, vendeurFiable, tresActif };
std::optional<CodeBadge> parseBadgeCode(const QString& code);
std::vector<std::pair<CodeBadge, QString>> parseBadgeList(const std::vector<BadgeModel>& badges);
std::vector<std::pair<CodeBadge, QString>> parseBadgeList(const std::vector<Json>& badges);

// The short profile on listings, orders and journal entries.
struct AuteurModel {
    qint64 id = 0;
    QString nom;
    std::optional<QString> telephone, ville, photo;
    bool estVerifie = false;
    std::vector<BadgeModel> badges;

    Fields fields() const;
};

// An entry of the team's journal.
struct ActiviteModel {
    qint64 id = 0;
    QString action, libelle;
    std::optional<AuteurModel> auteur;
    std::optional<QString> sujetType;
    std::optional<qint64> sujetId;
    Json details;
    std::optional<QString> date;

    Fields fields() const;
};

struct TeamMember {
    qint64 id = 0;
    QString nom, telephone, role = "employe";
    QStringList acces;
    bool proprietaire = false;
    std::optional<QString> photo, nomCompte;

    Fields fields() const;
};

struct Team {
    qint64 shop = 0;  // whose it is
    std::vector<TeamMember> members;
    std::vector<std::pair<QString, QString>> accessLabels;  // what a member may be given: key and label

    bool operator==(const Team&) const = default;
};
Team readTeam(const Json& data);

// Someone who joined with the user's code.
struct Filleul {
    QString nom = "Professionnel";
    std::optional<QString> ville;
    std::optional<DateTime> createdAt;

    Fields fields() const;
};

struct ReferralData {
    QString code;
    std::vector<Filleul> filleuls;
    std::optional<QString> parrainNom;

    Fields fields() const;
};

// Signing in with a code that a phone scans.
struct QrLoginTicket {
    QString jeton;
    DateTime expireA;

    Fields fields() const;
};

struct QrLoginStatus {
    enum State { Pending, Validated, Expired } state = Expired;
    std::optional<SessionModel> session;  // once validated
};
QrLoginStatus readQrLoginStatus(const Json& data);

// Thrown when a social identity has no account yet.
struct SocialSignUpRequired : std::exception {
    QString identifiantSocial;
    std::optional<QString> email, nom;

    Fields fields() const;
};
