#pragma once

#include "engine/views/view.h"

// Asks before something that can't be taken back. Closing the dialog otherwise means no.
struct Question {
    QString title, message;
    QString confirmLabel;
    bool isDestructive = false;
    QString refusalLabel = "Annuler";
};
Task<bool> showConfirmDialog(Context from, Question question);
