/*
 * Holds the figures that administrators see, in three groups with a Loader each. The screens watch
 * a Loader, with a number of days where it takes one, and read the record it gives. Counts start
 * at 0, so a record without answers can still be shown.
 */
#pragma once

#include "app/records/value.h"
#include "engine/providers.h"

// How the service is doing, as its administrators see it.

struct PlatformDownloads {
    QString plateforme;
    qint64 nombre = 0;

    Fields fields() const;
};

struct PlatformFigures {
    qint64 comptes = 0, nouveaux = 0, actifs7j = 0, actifs30j = 0, suspendus = 0;
    qint64 ventes = 0, montantVentes = 0, factures = 0, appareils = 0;
    qint64 telechargements = 0, telechargementsPeriode = 0;
    std::vector<PlatformDownloads> parPlateforme;

    Fields fields() const;
};
extern const Loader<PlatformFigures> platformFiguresProvider;  // of the last 30 days

// --- of as many days as asked for, today included

struct ActiveAccounts {
    // May be absent; the chart by day leaves such an entry out, but accountsPerDay() still counts
    // it.
    std::optional<DateTime> jour;
    qint64 comptes = 0;

    Fields fields() const;
};

struct ScreenUsage {
    QString ecran;
    qint64 ouvertures = 0, comptes = 0;

    Fields fields() const;
};

struct RegularUser {
    // Without it the row is shown but opens no account.
    std::optional<qint64> id;
    QString nom = "Compte";
    qint64 jours = 0, ouvertures = 0;

    Fields fields() const;
};

struct Usage {
    qint64 ouvertures = 0, comptesActifs = 0;
    std::vector<ActiveAccounts> parJour;
    std::vector<ScreenUsage> ecrans;
    std::vector<RegularUser> assidus;

    qint64 accountsPerDay() const;
    Fields fields() const;
};
extern const Loader<Usage, int> usageProvider;

struct Seller {
    qint64 id = 0;
    QString boutique, nom;
    qint64 ca = 0, ventes = 0, marge = 0, valeurStock = 0;
    std::optional<DateTime> vu;

    // Falls back from the shop to the person, then to a general word, so a row has a title even
    // when both are empty.
    QString name() const { return !boutique.isEmpty() ? boutique : !nom.isEmpty() ? nom : QString{"Vendeur"}; }
    Fields fields() const;
};

struct SellersFigures {
    qint64 ca = 0, ventes = 0, marge = 0, valeurStock = 0, unitesStock = 0, actifs = 0, nombre = 0;
    std::vector<Seller> vendeurs;

    Fields fields() const;
};
extern const Loader<SellersFigures, int> sellersFiguresProvider;
