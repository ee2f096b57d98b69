/*
 * Lets plain code, such as a test, wait for a coroutine. An inner coroutine awaits the task,
 * stores its value or exception in a local Outcome and quits the loop that the caller sits in.
 */
#pragma once

#include <optional>
#include <QEventLoop>

#include "engine/tasks.h"

// Runs the event loop until the task is over; gives its value or passes on its failure.
template <class T>
T resultOf(Task<T> task) {
    using Value = std::conditional_t<std::is_void_v<T>, Nothing, T>;
    struct Outcome {
        QEventLoop loop;
        std::optional<Value> value;
        std::exception_ptr failure;
    } outcome;
    // Task and outcome are parameters, not captures: parameters live in the coroutine's frame,
    // while captures would die with this temporary lambda at the first suspension.
    start([](Task<T> task, Outcome* outcome) -> Task<void> {
        try {
            if constexpr (std::is_void_v<T>) {
                co_await task;
                outcome->value = Nothing{};
            } else {
                outcome->value = co_await task;
            }
        } catch (...) {
            outcome->failure = std::current_exception();
        }
        outcome->loop.quit();
    }(std::move(task), &outcome));
    // A task that never had to wait is over already. Its quit() came before exec() and would be
    // lost, so the loop would run forever.
    if (!outcome.value && !outcome.failure) outcome.loop.exec();
    if (outcome.failure) std::rethrow_exception(outcome.failure);
    if constexpr (!std::is_void_v<T>) return *std::move(outcome.value);
}
