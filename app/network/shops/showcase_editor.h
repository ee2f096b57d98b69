#pragma once

#include "app/records/account.h"
#include "engine/tasks.h"
#include "engine/views/view.h"

// What others read of a shop before they contact it: its names, its place, its pictures. Ends when the page is left.
Task<void> openShowcaseEditor(Context from, BoutiqueModel shop);

struct EditShowcaseButton {
    BoutiqueModel shop;
    View build(Context& context) const;
};
