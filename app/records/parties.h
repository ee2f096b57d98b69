/*
 * Holds clients, debts in both directions and payments, with their states kept as the codes
 * received. The small methods compare those codes or parse the date texts at each call, so they
 * follow a changed member at once.
 */
#pragma once

#include "app/records/sales.h"

// Clients, debts either way, and payments.

struct ClientModel {
    qint64 id = 0;
    QString nom;
    std::optional<QString> telephone, email, ville, adresse;
    qint64 totalAchete = 0;

    Fields fields() const;
};

// Money owed to the shop, or by it.
struct DetteModel {
    qint64 id = 0;
    QString type;
    qint64 montant = 0, montantPaye = 0, resteAPayer = 0;
    QString statut;
    // A flag of its own, not worked out from dateEcheance; changing the date doesn't change it.
    bool echue = false;
    std::optional<QString> dateDette, dateEcheance, tiers;
    std::optional<qint64> clientId;
    std::optional<QString> telephone, notes;
    std::optional<qint64> venteId, achatId;

    bool isReceivable() const { return type == u"creance"; }
    bool isSettled() const { return statut == u"soldee"; }
    bool isCancelled() const { return statut == u"annulee"; }
    // Open is whatever is neither settled nor cancelled, so an unknown code, or the empty one of a
    // fresh record, counts as open.
    bool isOpen() const { return !isSettled() && !isCancelled(); }
    std::optional<DateTime> dueDate() const { return dateIn(dateEcheance); }
    QString statusLabel() const;
    Fields fields() const;
};

// Each sum is followed by its count: creances with nombreCreances, dettes with nombreDettes.
struct SoldesDettes {
    qint64 creances = 0, nombreCreances = 0, dettes = 0, nombreDettes = 0;

    Fields fields() const;
};

// One payment on a debt.
struct DebtPaymentLine {
    qint64 id = 0, montant = 0;
    std::optional<DateTime> datePaiement;
    std::optional<QString> mode;

    Fields fields() const;
};

// A client's file.
struct ClientDetail {
    ClientModel client;
    std::vector<VenteModel> ventes;
    std::vector<DetteModel> dettes;
    qint64 totalDu = 0;

    Fields fields() const;
};

struct ClientPaiement {
    qint64 id = 0;
    QString nom;

    Fields fields() const;
};

struct PaiementModel {
    qint64 id = 0;
    QString sens;
    qint64 montant = 0;
    QString mode;
    std::optional<QString> statut, reference, datePaiement, notes;
    std::optional<ClientPaiement> client;
    // Each link is optional by itself, and nothing here requires one of them or rules out several.
    std::optional<qint64> venteId, achatId, detteId, commandeId;

    // An optional without a value equals no text, so a payment without a status isn't cancelled.
    bool isCancelled() const { return statut == u"annule"; }
    bool isIncoming() const { return sens == u"entrant"; }
    std::optional<DateTime> date() const { return dateIn(datePaiement); }
    Fields fields() const;
};
