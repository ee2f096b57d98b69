/*
 * Tells the time and runs delayed calls, either by the computer's clock and QTimer or, while a
 * ManualClock exists, by a time that moves only in advance. schedule serves after, every and delay
 * in both modes. The timer's connection and the manual queue hold calls weakly, so a call that
 * nobody owns any more doesn't run.
 */
#include "engine/clock.h"

#include <atomic>
#include <map>
#include <QCoreApplication>
#include <QElapsedTimer>
#include <QTimer>

struct Timer::Call {
    std::function<void()> run;
    std::optional<Millis> period;
    // Deleted later, because the call may be dropped while this very timer is emitting its
    // timeout.
    std::unique_ptr<QTimer, QScopedPointerDeleteLater> timer;  // none under a manual clock
    bool isOver = false;
};

namespace {

struct ManualTime {
    DateTime start = DateTime::local(2026, 1, 1);
    Millis passed{0};
    std::multimap<Millis, std::weak_ptr<Timer::Call>> due;
};

ManualTime* manualTime = nullptr;

qint64 microsecondsByComputer() {
    const auto sinceEpoch = std::chrono::system_clock::now().time_since_epoch();
    return std::chrono::duration_cast<std::chrono::microseconds>(sinceEpoch).count();
}
// How far the computer's clock is behind. It is atomic because now() is also called outside the event loop.
std::atomic<std::chrono::microseconds> behind{0us};
std::atomic<bool> isTimeTold = false;

// Runs the call with itself kept alive: it may stop or replace its own Timer.
void runCall(std::shared_ptr<Timer::Call> call) {
    if (call->isOver) return;
    // A single call is over before it runs, so isRunning already answers false inside it.
    call->isOver = !call->period;
    callSafely(call->run);
}

std::shared_ptr<Timer::Call> schedule(Millis wait, std::function<void()> run, std::optional<Millis> period) {
    auto call = std::make_shared<Timer::Call>(Timer::Call{std::move(run), period, {}, false});
    if (manualTime) {
        manualTime->due.emplace(manualTime->passed + wait, call);
        return call;
    }
    call->timer.reset(new QTimer);
    call->timer->setTimerType(wait < 1s ? Qt::PreciseTimer : Qt::CoarseTimer);
    call->timer->setSingleShot(!period);
    // A strong pointer would close a circle: the call owns the timer, which owns this connection.
    QObject::connect(call->timer.get(), &QTimer::timeout, [weak = std::weak_ptr{call}] {
        if (auto call = weak.lock()) runCall(std::move(call));
    });
    call->timer->start(wait);
    return call;
}

}  // namespace

DateTime now() {
    if (manualTime) return manualTime->start.addMilliseconds(manualTime->passed.count());
    return DateTime::fromMicroseconds(microsecondsByComputer() + behind.load().count());
}

void correctClock(const DateTime& real) {
    constexpr std::chrono::microseconds onTheWay = 2min;  // what tells the time may have taken as long
    const std::chrono::microseconds told{real.microseconds() - microsecondsByComputer()};
    // Small differences are put down to the way. Told 10 minutes behind, the clock takes that
    // over; 9.5 minutes next changes nothing; 1 minute then resets it to 0, as it is far from 10
    // but within the tolerance. A computer that is ahead gives negative values.
    if (std::chrono::abs(told - behind.load()) > onTheWay) behind = std::chrono::abs(told) > onTheWay ? told : 0us;
    isTimeTold = true;
}

std::optional<Millis> clockDelay() {
    if (!isTimeTold) return std::nullopt;
    return std::chrono::duration_cast<Millis>(behind.load());
}

double uptime() {
    if (manualTime) return double(manualTime->passed.count());
    // Counting starts with the first call, so only differences between two results mean something.
    static const QElapsedTimer timer = [] {
        QElapsedTimer started;
        started.start();
        return started;
    }();
    return timer.nsecsElapsed() / 1e6;
}

bool Timer::isRunning() const { return call_ && !call_->isOver; }

Timer after(Millis wait, std::function<void()> call) { return Timer{schedule(wait, std::move(call), std::nullopt)}; }

Timer every(Millis period, std::function<void()> call) { return Timer{schedule(period, std::move(call), period)}; }

Task<void> delay(Millis wait) {
    const Promise<Nothing> over;
    // The timer is a local of the coroutine and so stays alive until the wait is over.
    const Timer timer = after(wait, [over] { over.resolve({}); });
    co_await over;
}

ManualClock::ManualClock(DateTime start) {
    manualTime = new ManualTime{start};
    isTimeTold = false;
}

ManualClock::~ManualClock() { delete std::exchange(manualTime, nullptr); }

void ManualClock::advance(Millis step) {
    const Millis end = manualTime->passed + step;
    QCoreApplication::processEvents();
    while (!manualTime->due.empty() && manualTime->due.begin()->first <= end) {
        // Copied out, since the entry is erased before its call runs and that call may add others
        // to the queue.
        const auto [moment, weak] = *manualTime->due.begin();
        manualTime->due.erase(manualTime->due.begin());
        // A call queued with a negative wait lies in the past; time must not run backwards for it.
        manualTime->passed = std::max(manualTime->passed, moment);
        if (auto call = weak.lock()) {
            // The next round counts from the planned moment: from 0, a period of 400 ms and a step
            // of 1 s run at 400 and 800 and leave 1200 queued. At least 1 ms is added, or a period
            // of zero would never let the loop end.
            if (call->period) manualTime->due.emplace(moment + std::max(*call->period, 1ms), call);
            runCall(std::move(call));
            QCoreApplication::processEvents();
        }
    }
    manualTime->passed = end;
    QCoreApplication::processEvents();
}
