#pragma once

#include "app/admin/services/tips.h"

class Context;

// To write a tip, to change it or to delete it.
Task<void> openTipForm(Context from, std::optional<WrittenTip> tip);
