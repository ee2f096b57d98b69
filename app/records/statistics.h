/*
 * Holds the figures of a period as plain records: the dashboard, the daily points, the rankings
 * and the result of each model. Those read from JSON have a fields() table, while the day
 * comparison and the date range are put together in the program. Default values stand until a
 * record is filled.
 */
#pragma once

#include "app/records/value.h"
#include "engine/clock.h"

// The results of a period.

struct TableauDeBord {
    qint64 chiffreAffaires = 0, coutAchat = 0, benefice = 0;
    double tauxMarge = 0;
    qint64 nombreVentes = 0, montantEncaisse = 0;
    qint64 creances = 0, dettes = 0, nombreCreances = 0, nombreDettes = 0;
    qint64 unitesEnStock = 0, valeurStock = 0, referencesSuivies = 0, unitesReservees = 0, unitesDisponibles = 0;
    qint64 referencesSousSeuil = 0, referencesEnRupture = 0;
    qint64 commandesATraiter = 0, montantATraiter = 0, commandesEnCours = 0, commandesLivrees = 0;
    qint64 commandesAnnulees = 0, commandesPeriode = 0, montantCommandesPeriode = 0;
    std::optional<QString> debutPeriode, finPeriode;

    Fields fields() const;
};

struct DailyStatsPoint {
    // Starts as the moment of construction, not as a date that means nothing is known.
    DateTime jour = now();
    qint64 ventes = 0, chiffreAffaires = 0, benefice = 0;

    Fields fields() const;
};

struct DaySalesComparison {
    DailyStatsPoint today, yesterday, weekAgo;

    bool operator==(const DaySalesComparison&) const = default;
};

// The most profitable models and the best clients.
struct TopModelRow {
    QString nom = "Produit";
    std::optional<QString> modele;
    qint64 unites = 0, chiffreAffaires = 0, benefice = 0;

    Fields fields() const;
};

struct TopClientRow {
    QString nom = "Client";
    std::optional<QString> telephone;
    qint64 achats = 0, total = 0;

    Fields fields() const;
};

// One model's earnings, costs and remaining pieces.
struct ModelResult {
    // Already formatted text, not an id.
    QString produit = "Modèle";  // its label
    qint64 vendus = 0, enStock = 0, appareilsPerdus = 0, gagne = 0, perdu = 0, net = 0;

    Fields fields() const;
};

struct ModelReport {
    qint64 vendus = 0, gagne = 0, perdu = 0;  // all models together
    // Empty when no best model is given, so check it before use.
    std::optional<ModelResult> meilleur;
    std::vector<ModelResult> modeles;

    Fields fields() const;
};

struct StatsDateRange {
    // Both ends count: from the 3rd to the 9th is seven days, one more than daysTo() gives.
    QDate from, to;  // the last one included

    bool operator==(const StatsDateRange&) const = default;
};
