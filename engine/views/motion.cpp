#include "engine/views/motion.h"

#include <cmath>
#include <QApplication>
#include <QScreen>
#include <QStyle>

#include "engine/views/layout.h"
#include "engine/views/stage.h"
#include "engine/views/surface.h"

constexpr Curve Curve::easeIn{0.42, 0, 1, 1};
constexpr Curve Curve::easeOut{0, 0, 0.58, 1};
constexpr Curve Curve::easeInOut{0.42, 0, 0.58, 1};
constexpr Curve Curve::easeOutCubic{0.215, 0.61, 0.355, 1};
constexpr Curve Curve::easeInOutCubic{0.645, 0.045, 0.355, 1};
constexpr Curve Curve::easeOutQuart{0.165, 0.84, 0.44, 1};
constexpr Curve Curve::easeOutQuint{0.23, 1, 0.32, 1};
constexpr Curve Curve::easeOutExpo{0.19, 1, 0.22, 1};
constexpr Curve Curve::overshoot{0.175, 0.885, 0.32, 1.275};

double Curve::at(double time) const {
    if (time <= 0 || time >= 1) return std::clamp(time, 0.0, 1.0);
    const auto along = [](double first, double second, double s) {
        return ((1 + 3 * first - 3 * second) * s + 3 * second - 6 * first) * s * s + 3 * first * s;
    };
    // The curve is given by a parameter of its own; halving finds the one that stands for this time.
    double from = 0, to = 1;
    for (int i = 0; i < 20; ++i) {
        const double middle = (from + to) / 2;
        (along(x1, x2, middle) < time ? from : to) = middle;
    }
    return along(y1, y2, from);
}

QColor mix(const QColor& from, const QColor& to, double share) {
    // No colour at all is the other one, fully transparent.
    const auto clear = [](QColor color) { return color.setAlpha(0), color; };
    const QColor a = from.isValid() ? from : clear(to), b = to.isValid() ? to : clear(from);
    const auto part = [share](float a, float b) { return std::clamp(mix(a, b, share), 0.0f, 1.0f); };
    return QColor::fromRgbF(part(a.redF(), b.redF()), part(a.greenF(), b.greenF()), part(a.blueF(), b.blueF()),
                            part(a.alphaF(), b.alphaF()));
}

namespace {

std::optional<bool> reducedByHand;

Millis framePeriod() {
    const QScreen* screen = QGuiApplication::primaryScreen();
    const double rate = screen ? screen->refreshRate() : 60;
    return Millis{std::clamp(int(std::lround(1000 / std::max(1.0, rate))), 4, 33)};
}

}  // namespace

bool isMotionReduced() {
    if (reducedByHand) return *reducedByHand;
#ifdef Q_OS_WIN
    if (!QApplication::isEffectEnabled(Qt::UI_AnimateMenu)) return true;
#endif
    return qApp->style()->styleHint(QStyle::SH_Widget_Animation_Duration) == 0;
}

void reduceMotion(std::optional<bool> isReduced) { reducedByHand = isReduced; }

void Motion::set(double position) {
    stop();
    position_ = position;
}

void Motion::runTo(double target, Millis time) {
    if (time > 0ms && !isMotionReduced()) return go(Course::Ends, target, time);
    set(target);
    callSafely(onTick_);
}

void Motion::go(Course course, double target, Millis time) {
    course_ = course;
    target_ = target;
    time_ = time;
    if (isRunning()) return;
    tickedAt_ = -1;
    timer_ = every(framePeriod(), [this] { tick(); });
}

void Motion::tick() {
    // The first build may take long: the motion begins after it.
    const double now = uptime(), passed = tickedAt_ < 0 ? double(framePeriod().count()) : now - tickedAt_;
    tickedAt_ = now;
    const double step = passed / double(time_.count());
    position_ += target_ == 1 ? step : -step;
    const bool isOver = target_ == 1 ? position_ >= 1 : position_ <= 0;
    if (isOver && course_ == Course::Ends) set(target_);
    if (isOver && course_ == Course::Swings) {
        position_ = std::clamp(2 * target_ - position_, 0.0, 1.0);
        target_ = 1 - target_;
    }
    callSafely(onTick_);
}

// --- parts that move

class AnimatedHeightPart final : public WidgetPart<AnimatedHeight> {
    QSizeF arrange(const Constraints& constraints) override {
        const QSizeF size = child() ? child()->fit(constraints) : QSizeF{};
        wanted_ = size.height();
        // Another width makes other heights; they follow at once, as does a first height.
        follows_ = width_ != constraints.maxWidth || followsWithin_;
        width_ = constraints.maxWidth;
        return {size.width(), follows_ ? wanted_ : height()};
    }
    double height() const { return mix(from_, to_, Curve::easeOut.at(motion_.position())); }

    void layoutApplied() override {
        if (follows_) {
            from_ = to_ = wanted_;
            motion_.set(1);
        } else if (to_ != wanted_) {
            from_ = height();
            to_ = wanted_;
            motion_.set(0);
            motion_.run(view().time);
        }
        followsWithin_ = false;
    }

    // The part around it is growing by itself already.
    void heightChanged() {
        for (Part* above = parent(); above; above = above->parent())
            if (auto* growing = dynamic_cast<AnimatedHeightPart*>(above)) growing->followsWithin_ = true;
        layoutChanged();
    }

    double from_ = 0, to_ = 0, wanted_ = 0, width_ = -1;
    bool follows_ = true, followsWithin_ = false;
    Motion motion_{[this] { heightChanged(); }};
};

OpenedPart AnimatedHeight::open() { return std::make_unique<AnimatedHeightPart>(); }

class Appearing::State final : public ViewState<Appearing> {
    void opened() override {
        if (view().startsThere)
            motion_.set(1);
        else if (view().delay > 0ms && !isMotionReduced())
            wait_ = after(view().delay, [this] { motion_.run(view().transition.in); });
        else
            motion_.run(view().transition.in);
    }
    void updated(const Appearing& previous) override {
        if (previous.isLeaving == view().isLeaving) return;
        wait_.stop();
        if (view().isLeaving)
            motion_.runBack(view().transition.out);
        else
            motion_.run(view().transition.in);
    }
    View build(Context&) override {
        const double step = motion_.position();
        Layer layer = view().transition.look ? view().transition.look(step) : Layer{};
        layer.takesInput = !view().isLeaving;
        layer.child = view().child;
        return view().around ? view().around(step, layer) : View{layer};
    }
    void moved() {
        rebuild();
        if (!motion_.isRunning()) callSafely(view().onRest);
    }

    Motion motion_{[this] { moved(); }};
    Timer wait_;
};

View Entrance::build(Context&) const {
    constexpr auto rising = [](double step) {
        return Layer{.opacity = Curve::easeOut.at(step), .slide = {0, 0.04 * (1 - Curve::easeOutCubic.at(step))}};
    };
    return Appearing{.transition = {time, 0ms, rising}, .delay = delay, .child = child};
}

OpenedPart Appearing::open() { return openState<Appearing>(); }

// --- ready-made transitions

const Transition Transition::none{};
const Transition Transition::fade{180ms, 220ms, [](double step) { return Layer{.opacity = step}; }};
const Transition Transition::dialog{150ms, 150ms,
                                    [](double step) { return Layer{.opacity = step, .scale = 0.95 + 0.05 * step}; }};
const Transition Transition::sheet{260ms, 200ms, [](double step) {
                                       return Layer{.slide = {0, 1 - Curve::easeOutCubic.at(step)}};
                                   }};
const Transition Transition::popover{120ms, 80ms,
                                     [](double step) { return Layer{.opacity = step, .scale = 0.98 + 0.02 * step}; }};
const Transition Transition::notice{180ms, 150ms, [](double step) {
                                        return Layer{.opacity = step, .shift = {0, 12 * (1 - Curve::easeOut.at(step))}};
                                    }};
const Transition Transition::page{200ms, 150ms, [](double step) {
                                      const double eased = Curve::easeOutCubic.at(step);
                                      return Layer{.opacity = eased, .shift = {24 * (1 - eased), 0}};
                                  }};
