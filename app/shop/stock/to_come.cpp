#include "app/shop/stock/intake_form.h"

// Each goes as soon as its own file has it; the last one takes this file along.
Task<bool> openStockIntakeForm(Context, IntakeStart) { co_return false; }
Task<bool> openArticleEntryForm(Context, qint64, Rayon) { co_return false; }
Task<bool> openNewStockForm(Context) { co_return false; }
