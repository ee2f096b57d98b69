#pragma once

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

// Does the work, asks the user for patience when it takes long, and says how it ended: a failure also to a user who has
// left the page meanwhile.
Task<void> tellOutcome(Context from, Task<void> work, QString success);

// Waits for something that a tap needs to go on, as `awaited` does. When it fails, the user is told why.
template <class T>
Task<std::optional<T>> awaitForTap(Context from, Task<T> work);
Task<void> tellFailure(Context from, Task<void> work);

extern const Provider<Context> windowProvider;  // the part around all pages
Context orWindow(const Context& from);          // that part once `from` is gone, for what has to be heard

void copyWithConfirmation(const Context& from, const QString& text, const QString& message);

// ---

Task<bool> isStillWanted(Context from, Task<void> work);  // once the work is done

template <class T>
Task<std::optional<T>> awaitForTap(Context from, Task<T> work) {
    const auto result = std::make_shared<std::optional<T>>();
    if (!co_await isStillWanted(from, keepResult(std::move(work), result))) co_return std::nullopt;
    co_return *result;
}
