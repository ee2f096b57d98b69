#pragma once

#include <chrono>
#include <functional>

#include "engine/date_time.h"
#include "engine/tasks.h"

// The program's only source of time. A test holds a ManualClock and moves it; nothing sleeps.
using namespace std::chrono_literals;
using Millis = std::chrono::milliseconds;

DateTime now();  // local time

// A computer's clock may be wrong by hours or days. From here on now() tells the real time.
void correctClock(const DateTime& real);
std::optional<Millis> clockDelay();  // how far the computer's clock is behind; none until the time was told

double uptime();  // milliseconds since the process began to count, for motion and measuring

// A call that is yet to come, once or again and again. It is dropped with its Timer.
class Timer {
public:
    Timer() = default;
    void stop() { call_.reset(); }
    bool isRunning() const;

    struct Call;

private:
    explicit Timer(std::shared_ptr<Call> call) : call_{std::move(call)} {}
    friend Timer after(Millis, std::function<void()>);
    friend Timer every(Millis, std::function<void()>);
    std::shared_ptr<Call> call_;
};

[[nodiscard]] Timer after(Millis wait, std::function<void()> call);
[[nodiscard]] Timer every(Millis period, std::function<void()> call);

Task<void> delay(Millis wait);

// While one lives, time stands still until it is advanced. Everything that falls due runs in order, and what it
// posts to the event loop runs before the next.
class ManualClock {
public:
    explicit ManualClock(DateTime start = DateTime::local(2026, 3, 2, 9, 30));
    ~ManualClock();
    void advance(Millis step);
};
