#pragma once

#include "engine/clock.h"
#include "engine/views/view.h"

// Short notices that go away by themselves. Nothing is shown once the part that tells them is gone.
struct Toast {
    QString title, description = {};
    bool isFailure = false;
    QString actionLabel = {};
    std::function<void()> onAction = {};  // the notice goes first
    Millis time = 5s;
};
void showToast(const Context& from, Toast toast);

// Does the work, asks for patience when it takes long, and tells how it ended.
Task<void> tellOutcome(Context from, Task<void> work, QString success);

void copyWithConfirmation(const Context& from, const QString& text, const QString& message);
