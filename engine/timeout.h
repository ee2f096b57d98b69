#pragma once

#include "engine/clock.h"

// The task's value, or nothing when it takes longer than `limit`. The task itself goes on.
template <class T>
Task<std::optional<T>> withTimeout(Millis limit, Task<T> task) {
    const Promise<std::optional<T>> answer;
    start([](Task<T> task, Promise<std::optional<T>> answer) -> Task<void> {
        try {
            answer.resolve(co_await task);
        } catch (...) {
            answer.reject(std::current_exception());
        }
    }(std::move(task), answer));
    const Timer bound = after(limit, [answer] { answer.resolve(std::nullopt); });
    co_return co_await answer;
}
