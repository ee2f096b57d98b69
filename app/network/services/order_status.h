#pragma once

#include "app/records/enumerations.h"
#include "app/records/orders.h"

// The state of an order between two shops, and who may take it further.

std::optional<StatutCommande> statusOf(const CommandeModel& order);  // none for one that this version doesn't know
QString codeOf(StatutCommande status);                               // as the service has it
QString labelOf(StatutCommande status);
QString statusLabel(const CommandeModel& order);

enum class PhaseCommande { attente, enCours, aboutie, close };  // the last one ended without a delivery
PhaseCommande phaseOf(const CommandeModel& order);
bool hasReached(const CommandeModel& order, StatutCommande status);  // it is there, or went on from there

enum class RoleCommande { vendeur, acheteur };
std::optional<RoleCommande> roleIn(const CommandeModel& order, const SessionModel& session,
                                   std::optional<qint64> shop);  // the one worked in
QString statusExplanation(const CommandeModel& order, std::optional<RoleCommande> role);

enum class SuiteCommande { accepter, refuser, payee, expediee, livree, annuler };
std::vector<SuiteCommande> stepsFor(const CommandeModel& order, std::optional<RoleCommande> role);

struct OrderStep {
    QString label, icon;
    QString outcome;  // said once it is done
    StatutCommande status;
};
const OrderStep& detailsOf(SuiteCommande step);

bool isDeliveredTo(const CommandeModel& order, qint64 user);  // or by that user: who may then review it
qint64 pieceCount(const CommandeModel& order);
