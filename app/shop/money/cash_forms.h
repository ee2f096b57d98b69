#pragma once

#include "app/shop/services/cash.h"
#include "engine/views/view.h"

// The forms that move money. Each tells by itself how it ended.

Task<void> showExpenseForm(Context from);
Task<void> showCashMoveForm(Context from, CashGesture gesture, std::optional<qint64> box = {});
Task<void> showNewCashBoxForm(Context from);
Task<void> showRenameForm(Context from, CashBoxModel box);

QString iconOf(const CashBoxModel& box);
