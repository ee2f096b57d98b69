#pragma once

#include "app/records/account.h"
#include "app/records/parties.h"
#include "engine/tasks.h"

// What keeps debts from being forgotten: a message to the client, and a notification on the morning of the due date.

QString buildReminderMessage(const DetteModel& debt, const QString& sender);

// Who the message comes from: the shop that is worked in, or else the user.
QString reminderSender(const SessionModel& session, std::optional<qint64> activeSpace);

// Schedules the notifications of open debts for 9 o'clock in Dakar and withdraws all others.
Task<void> syncDueDateReminders(std::vector<DetteModel> debts);
void remindOf(std::vector<DetteModel> debts);  // the same, without waiting for the system
