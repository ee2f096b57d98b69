#pragma once

#include <QColor>
#include <QSizeF>

#include "engine/views/layer.h"

// Animations in the program's own time. Users who asked the system for less motion see every change at once.

// The easing of a motion: a curve from (0, 0) to (1, 1) with two control points.
struct Curve {
    double x1, y1, x2, y2;

    double at(double time) const;
    bool operator==(const Curve&) const = default;

    static const Curve easeIn, easeOut, easeInOut, easeOutCubic, easeInOutCubic, easeOutQuart, easeOutQuint,
        easeOutExpo, overshoot;
};

// A value that eases to its new one when it changes: a number, colour, size or position, or any type with a `mix` of
// its own. Only what it builds is built again on the way.
template <class T>
struct Eased {
    T value;
    std::function<View(const T& now)> build;
    Millis time = 200ms;
    Curve curve = Curve::easeOut;
    class State;
};
template <class T>
T mix(const T& from, const T& to, double share) {
    return from + (to - from) * share;
}
QColor mix(const QColor& from, const QColor& to, double share);

// A block whose height follows its content; what doesn't fit yet is cut off.
struct AnimatedHeight {
    Millis time = 220ms;
    View child;
    static OpenedPart open();
};

// Fades in and rises a little when it is first shown.
struct Entrance {
    Millis delay = 0ms;
    Millis time = 260ms;
    View child;
    View build(Context& context) const;
};

// Runs a position between 0 and 1 for a state that holds it and reads it as it builds:
//     Motion pulse_{[this] { rebuild(); }};
class Motion {
public:
    explicit Motion(std::function<void()> onTick) : onTick_{std::move(onTick)} {}
    Motion(const Motion&) = delete;

    double position() const { return position_; }
    bool isRunning() const { return timer_.isRunning(); }

    // From where it stands, so that it may turn round midway. `time` is for the whole way.
    void run(Millis time) { runTo(1, time); }
    void runBack(Millis time) { runTo(0, time); }

    // Until it is stopped, even for those who want less motion: it says that something goes on.
    void swing(Millis time) { go(Course::Swings, 1, time); }  // 0 to 1 and back

    void set(double position);  // by hand, and stays there
    void stop() { timer_.stop(); }

private:
    enum class Course { Ends, Swings };
    void runTo(double target, Millis time);
    void go(Course course, double target, Millis time);
    void tick();

    std::function<void()> onTick_;
    Course course_ = Course::Ends;
    Millis time_{0};
    double position_ = 0, target_ = 0, tickedAt_ = 0;
    Timer timer_;
};

bool isMotionReduced();
void reduceMotion(std::optional<bool> isReduced);  // instead of what the system says

// --- coming and going

// The way a part comes and goes. `look` gives its look at each step from 0, away, to 1, there.
struct Transition {
    Millis in = 0ms, out = 0ms;
    Layer (*look)(double step) = nullptr;
    bool operator==(const Transition&) const = default;

    static const Transition none, fade, dialog, sheet, popover, notice, page;
};

// Comes when it is first shown, and goes once `isLeaving`.
struct Appearing {
    Transition transition;
    Millis delay = 0ms;
    bool startsThere = false;
    bool isLeaving = false;
    std::function<void()> onRest = {};  // is there, or gone
    View child;
    std::function<View(double step, View child)> around = {};  // built around it at each step
    class State;
    static OpenedPart open();
};

// ---

template <class T>
class Eased<T>::State final : public ViewState<Eased<T>> {
    void updated(const Eased<T>& previous) override {
        if (previous.value == this->view().value) return;
        from_ = now(previous.value);
        motion_.set(0);
        motion_.run(this->view().time);
    }
    View build(Context&) override { return this->view().build(now(this->view().value)); }

    T now(const T& target) const {
        return from_ && motion_.position() < 1 ? mix(*from_, target, this->view().curve.at(motion_.position()))
                                               : target;
    }

    std::optional<T> from_;
    Motion motion_{[this] { this->rebuild(); }};
};
