#pragma once

#include "app/core/navigation.h"
#include "app/kit/adaptive_sheet.h"
#include "app/kit/page_layout.h"
#include "app/kit/theme.h"
#include "app/records/sales.h"

// One purchase. Until it is validated, its goods are checked and paid for there; later it can be read again.
Task<void> openPurchase(Context from, AchatModel purchase);

Task<bool> confirmCancellation(Context from, AchatModel purchase);  // only asks

// --- where purchases are typed and read: in a dialog, or on a page of its own in a narrow window

template <class T>
Task<std::optional<T>> showPurchasePage(Context from, View page) {
    if (isWideLayout(from)) return showAdaptiveSheet<T>(from, std::move(page), {.dialogWidth = 640});
    return pushPage<T>(from, UnsavedInputGuard{std::move(page)});
}

template <class T>
void closePurchasePage(const Context& within, T value) {
    if (within.find<PageFrame>().isInDialog)
        closeOverlay(within, std::move(value));
    else
        popPage(within, std::move(value));
}

// A failure stays in sight below the part that scrolls.
struct PurchaseBody {
    std::vector<View> sections;
    QString error;
    bool isSaving = false;
    View build(Context& context) const;
};
