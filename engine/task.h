#pragma once

#include <coroutine>
#include <exception>
#include <memory>
#include <optional>

// Anything that waits returns a Task. It runs at once up to its first wait, and goes on by itself even when nobody
// keeps the Task. Its value or failure goes to the one who waits for it. The object whose member it is, a screen's
// state say, is kept until it has ended. Arguments are taken by value: a reference may be gone after the first wait.
template <class T = void>
class [[nodiscard]] Task {
public:
    using value_type = T;
    struct promise_type;

    Task(Task&&) = default;
    Task& operator=(Task&&) = default;

    bool isReady() const { return outcome_->value || outcome_->failure; }

    // --- for co_await
    bool await_ready() const { return isReady(); }
    void await_suspend(std::coroutine_handle<> waiter) const { outcome_->waiter = waiter; }
    T await_resume() const {
        if (outcome_->failure) std::rethrow_exception(outcome_->failure);
        if constexpr (!std::is_void_v<T>) return std::move(*outcome_->value);
    }

private:
    struct Outcome {
        std::optional<std::conditional_t<std::is_void_v<T>, std::monostate, T>> value;
        std::exception_ptr failure;
        std::coroutine_handle<> waiter;
    };
    struct Running;
    explicit Task(std::shared_ptr<Outcome> outcome) : outcome_{std::move(outcome)} {}

    std::shared_ptr<Outcome> outcome_;
};

// --- the life of its coroutine

template <class T>
struct Task<T>::Running {
    Running() = default;
    template <class Owner, class... Arguments>
    explicit Running(Owner& owner, Arguments&...) {
        if constexpr (requires { owner.weak_from_this(); }) keptOwner = owner.weak_from_this().lock();
    }

    Task get_return_object() const { return Task{outcome}; }
    std::suspend_never initial_suspend() const { return {}; }
    std::suspend_never final_suspend() const noexcept {
        if (outcome->waiter) outcome->waiter.resume();
        return {};
    }
    void unhandled_exception() const { outcome->failure = std::current_exception(); }

    const std::shared_ptr<Outcome> outcome = std::make_shared<Outcome>();
    std::shared_ptr<const void> keptOwner;
};

template <class T>
struct Task<T>::promise_type : Running {
    using Running::Running;
    void return_value(T value) const { this->outcome->value.emplace(std::move(value)); }
};

template <>
struct Task<void>::promise_type : Running {
    using Running::Running;
    void return_void() const { outcome->value.emplace(); }
};
