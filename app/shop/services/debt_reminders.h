#pragma once

#include "app/records/account.h"
#include "app/records/parties.h"
#include "engine/providers.h"

// Reminders of debts: a message to the client, and a notification on the morning of the due date.

QString buildReminderMessage(const DetteModel& debt, const QString& sender);

// The sender of the message: the shop that is worked in, or else the user.
QString reminderSender(const SessionModel& session, std::optional<qint64> activeSpace);

// Schedules the notifications of open debts for 9 o'clock in Dakar and withdraws all others. They name the shop that
// they are about, where it has a name.
struct RemindingShop {
    std::optional<qint64> id;
    QString name;
};
Task<void> syncDueDateReminders(std::vector<DetteModel> debts, RemindingShop shop = {});

// The same without waiting for the system. It is made before the debts are asked for, and schedules nothing once
// somebody else is signed in.
using DebtReminder = std::function<void(std::vector<DetteModel> debts)>;
DebtReminder debtReminder(const Providers& providers);

// For a sale or purchase that is cancelled or replaced. Its debt ends with it, though no answer names that debt.
void forgetRemindersOfSale(qint64 id);
void forgetRemindersOfPurchase(qint64 id);
