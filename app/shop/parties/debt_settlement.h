#pragma once

#include "app/records/parties.h"
#include "engine/views/view.h"

// The actions on a debt, from any screen that shows one. Each asks the user first, and tells how it ended.

Task<void> recordPaymentFlow(Context from, DetteModel debt);
Task<void> changeDueDateFlow(Context from, DetteModel debt);
Task<void> confirmCancelDebt(Context from, DetteModel debt);
Task<void> sendReminder(Context from, DetteModel debt);  // to the client, on WhatsApp

QString settlingLabel(const DetteModel& debt);  // of the button that opens recordPaymentFlow
