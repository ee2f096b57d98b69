#pragma once

#include <functional>
#include <QString>
#include <vector>

#include "engine/channels/channels.h"
#include "engine/screen_code.h"
#include "engine/task.h"

class QThreadPool;

// Starts work that nobody waits for. A failure goes to the debug log behind `prefix`.
void start(Task<void> task, QString prefix = "Tâche interrompue : ");

// The message of a failure, for the debug log.
QString failureText(const std::exception_ptr& failure);

// A task that still waits when the program ends is no leak: it is kept where a leak checker finds it.
void noteWaiting(const void* answer);
void noteSettled(const void* answer);

// A value that arrives by a callback. Copies share it; any number of tasks may wait. The first answer counts.
template <class T>
class Promise {
public:
    void resolve(T value) const {
        if (isSettled()) return;
        state_->value = std::move(value);
        resume();
    }
    void reject(std::exception_ptr failure) const {
        if (isSettled()) return;
        state_->failure = std::move(failure);
        resume();
    }
    bool isSettled() const { return state_->value || state_->failure; }

    bool await_ready() const { return isSettled(); }
    void await_suspend(std::coroutine_handle<> waiter) const {
        state_->waiters.push_back(waiter);
        noteWaiting(state_.get());
    }
    T await_resume() const {
        if (state_->failure) std::rethrow_exception(state_->failure);
        return *state_->value;
    }

private:
    struct State {
        std::optional<T> value;
        std::exception_ptr failure;
        std::vector<std::coroutine_handle<>> waiters;
    };
    void resume() const {
        const auto state = state_;  // a waiter may drop the last Promise
        noteSettled(state.get());
        const ScreenCode running;
        for (auto waiter : std::exchange(state->waiters, {})) waiter.resume();
    }
    std::shared_ptr<State> state_ = std::make_shared<State>();
};

struct Nothing {
    bool operator==(const Nothing&) const = default;
};

// For what awaits any work, and has no use for its result.
template <class T>
Task<void> keepResult(Task<T> work, std::shared_ptr<std::optional<T>> result) {
    result->emplace(co_await std::move(work));
}

// Asks the platform. Fails with ChannelFailure.
Task<Json> askPlatform(QString channel, QString method, Json arguments = Json::object());

// Runs `work` on another thread and comes back to the event loop with its result or failure. A pool of one thread does
// one piece after another, in the order given.
template <class T>
Task<T> offLoop(std::function<T()> work, QThreadPool* pool = nullptr);
bool isWorkOffLoop();  // some of it isn't back yet

// --- how offLoop does it

void runOffLoop(QThreadPool* pool, std::function<void()> work, std::function<void()> backOnLoop);

template <class T>
Task<T> offLoop(std::function<T()> work, QThreadPool* pool) {
    struct Outcome {
        std::optional<T> value;
        std::exception_ptr failure;
    };
    const auto outcome = std::make_shared<Outcome>();
    const Promise<Nothing> done;
    runOffLoop(
        pool,
        [outcome, work = std::move(work)] {
            try {
                outcome->value = work();
            } catch (...) {
                outcome->failure = std::current_exception();
            }
        },
        [done] { done.resolve({}); });
    co_await done;
    if (outcome->failure) std::rethrow_exception(outcome->failure);
    co_return std::move(*outcome->value);
}
