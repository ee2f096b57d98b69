#include "engine/views/awaited.h"

#include <deque>
#include <QApplication>

#include "engine/views/stage.h"
#include "engine/views/typed_run.h"

struct Awaited::Wait {
    std::optional<Context> from;
    bool wasInFront = false;
    std::function<void()> onGivenUp;
    QPointer<QWidget> control;
    bool isWanted = true, hasLostKeys = false;
};

namespace {

QPointer<QWidget> pressedControl;

using ForgottenKeys = std::function<void(const std::vector<const QKeyEvent*>& keys)>;

const Part* dialogAround(const Part* part) {
    while (part && !part->blocksKeysBelow()) part = part->parent();
    return part;
}
const Part* dialogAround(const QWidget* widget) { return dialogAround(widget ? partShowing(*widget) : nullptr); }

// Which keys are for, though none of its controls may have the focus.
const Part* dialogInFront() {
    const QWidget* focused = QApplication::focusWidget();
    const Part* part = focused ? partShowing(*focused) : nullptr;
    return part ? dialogAround(part->stage().findInFront([](const Part&) { return true; })) : nullptr;
}

const QEvent::Type nextKeyEvent = QEvent::Type(QEvent::registerEventType());

// The keys that wait. They are given back one by one, each as soon as all that the one before has changed is on the
// screen.
class WaitingKeys final : public QObject {
public:
    static WaitingKeys& instance() {
        static auto* const keys = new WaitingKeys;  // as long as the program
        return *keys;
    }

    void begin(const std::shared_ptr<Awaited::Wait>& wait) {
        if (waits_.empty()) begunIn_ = dialogInFront(), answered_ = nullptr;
        waits_.push_back(wait);
        tell(wait->control);
    }

    void end(const std::shared_ptr<Awaited::Wait>& wait, bool isRefused) {
        if (std::erase(waits_, wait) == 0) return;
        tell(wait->control);
        isForgetting_ |= isRefused && !keys_.empty();
        if (isRefused) forget();
        goOn();
    }

    void giveUp() {
        const bool isTypedFor = !keys_.empty();
        forget();
        for (const auto& wait : std::exchange(waits_, {})) {
            wait->isWanted = false;
            wait->hasLostKeys = isTypedFor;
            tell(wait->control);
            callSafely(wait->onGivenUp);
        }
    }

    void forgetRest() {
        forget();
        isForgetting_ = true;
    }

    Subscription listen(ForgottenKeys call) {
        const int id = ++lastListener_;
        listeners_.emplace(id, std::move(call));
        return Subscription{[this, id] { listeners_.erase(id); }};
    }

    bool keeps(const QEvent& event) {
        if (&event == givenBack_) return false;
        const auto* key = event.type() == QEvent::KeyPress ? &static_cast<const QKeyEvent&>(event) : nullptr;
        if (key && isShift(*key)) return false;  // each other key tells it itself
        if (key && isRestOfForgotten(*key)) return keys_.emplace_back(event.clone()), forget(), true;
        if (answered_ && answered_ == questionIn(dialogInFront())) return false;
        if (key && key->key() == Qt::Key_Escape && !waits_.empty()) return callOff();
        if (key && isEnter(*key) && isSaveOnly() && keys_.empty()) return true;  // pressed again out of impatience
        const bool isHolding = event.type() != QEvent::KeyRelease && !waits_.empty();
        if (!isHolding && keys_.empty()) return false;
        keys_.emplace_back(event.clone());
        return true;
    }

    bool holdScan() const {
        constexpr qsizetype surely = 4;  // two keys may be pressed as one
        TypedRun run;
        for (const auto& each : keys_) {
            if (each->type() != QEvent::KeyPress) continue;
            const auto& key = static_cast<const QKeyEvent&>(*each);
            isLetter(key) ? run.add(key) : void(run = {});
            if (run.text.size() >= surely && !run.isByHand()) return true;
        }
        return false;
    }

    // A click on nothing, or once more on what is awaited, changes nobody's mind.
    void pressed(const QWidget* meant) {
        while (isNextDue() && (!isGunAwaited() || isGunsNext())) giveBack();  // they were typed before the click
        isForgetting_ = false;
        if (questionIn(dialogAround(meant))) return;
        while (meant && meant->focusPolicy() == Qt::NoFocus && !meant->isWindow()) meant = meant->parentWidget();
        if (meant && !meant->isWindow() && meant->isEnabled() && !isAwaitedBy(*meant)) giveUp();
    }

    // By itself, as at the end of a session: what waits isn't for that page.
    void pageCame() {
        const auto isElsewhere = [](const auto& wait) { return !wait->from || !isInFront(*wait->from); };
        if (std::ranges::any_of(waits_, isElsewhere)) giveUp();
    }

    bool isBefore(const QWidget* meant) const { return !waits_.empty() && !questionIn(dialogAround(meant)); }
    bool isAwaitedBy(const QWidget& control) const {
        return std::ranges::any_of(waits_, [&](const auto& wait) { return wait->control == &control; });
    }

private:
    static void tell(QWidget* control) {
        QEvent change{QEvent::ReadOnlyChange};
        if (control) QCoreApplication::sendEvent(control, &change);
    }

    // What was typed for something that was refused goes with it, to its end.
    bool isRestOfForgotten(const QKeyEvent& key) {
        const bool isSameHand = std::abs(timeOf(key) - std::exchange(lastKey_, timeOf(key))) < TypedRun::rest;
        if (!isSameHand) answered_ = questionIn(dialogInFront());
        return isForgetting_ = isForgetting_ && isSameHand && waits_.empty() && keys_.empty();
    }

    // A dialog that has come by itself on the way to what is awaited. It is answered once the hand has rested: what was
    // typed before isn't meant for it.
    const Part* questionIn(const Part* dialog) const { return waits_.empty() || dialog == begunIn_ ? nullptr : dialog; }

    bool isSaveOnly() const {
        return !waits_.empty() && std::ranges::none_of(waits_, [](const auto& wait) { return wait->from.has_value(); });
    }

    // A save goes on, and Escape is for the form.
    bool callOff() {
        const bool isForKeys = !isSaveOnly() || !keys_.empty();
        giveUp();
        return isForKeys;
    }

    // They are told together once the hand rests: a number that is still being scanned comes in whole.
    void forget() {
        if (keys_.empty()) return;
        std::ranges::move(std::exchange(keys_, {}), std::back_inserter(forgotten_));
        telling_ = after(Millis{TypedRun::rest}, [this] { tellForgotten(); });
    }
    void tellForgotten() {
        const auto forgotten = std::exchange(forgotten_, {});
        std::vector<const QKeyEvent*> keys;
        for (const auto& each : forgotten)
            if (each->type() == QEvent::KeyPress) keys.push_back(static_cast<const QKeyEvent*>(each.get()));
        for (const auto& [id, call] : std::map{listeners_}) callSafely(call, keys);
    }

    // --- giving back

    WaitingKeys() { connect(qApp, &QApplication::focusChanged, this, &WaitingKeys::goOn); }

    bool isHeld() const { return !waits_.empty() || keys_.empty(); }

    void goOn() {
        if (!isHeld() && !std::exchange(isGoingOn_, true))
            QCoreApplication::postEvent(this, new QEvent{nextKeyEvent}, Qt::LowEventPriority);
    }

    bool event(QEvent* event) override {
        if (event->type() != nextKeyEvent) return QObject::event(event);
        isGoingOn_ = false;
        if (!isNextDue()) return true;
        if (isGunAwaited() && !isGunsNext()) return again_ = after(5ms, [this] { goOn(); }), true;
        if (isSettled_ = !isSettled_; isSettled_) return goOn(), true;  // what the frame has led to comes first
        do giveBack();
        while (isNextDue() && isGunsNext());  // no click comes between the letters of a scan
        goOn();
        return true;
    }

    // With all on the screen that the last one has changed. They also wait for a window that somebody has left.
    bool isNextDue() const {
        const QWidget* focused = QApplication::focusWidget();
        const Part* part = focused && !isHeld() ? partShowing(*focused) : nullptr;
        if (part) part->stage().frame();
        return part && !isHeld() && QApplication::focusWidget();
    }

    void giveBack() {
        const std::unique_ptr<QEvent> key = std::move(keys_.front());
        keys_.pop_front();
        if (const auto* press = dynamic_cast<const QKeyEvent*>(key.get())) lastGivenBack_ = timeOf(*press);
        const auto outer = std::exchange(givenBack_, key.get());
        QCoreApplication::sendEvent(QApplication::focusWidget(), key.get());
        givenBack_ = outer;
    }

    // Whoever types by hand goes on where a whole number has led to by then.
    bool isGunsNext() const {
        const auto* key = dynamic_cast<const QKeyEvent*>(keys_.front().get());
        return key && timeOf(*key) - lastGivenBack_ <= TypedRun::pace;
    }

    std::vector<std::shared_ptr<Awaited::Wait>> waits_;
    std::deque<std::unique_ptr<QEvent>> keys_, forgotten_;
    std::map<int, ForgottenKeys> listeners_;
    int lastListener_ = 0;
    const QEvent* givenBack_ = nullptr;
    qint64 lastKey_ = 0, lastGivenBack_ = 0;
    const Part *begunIn_ = nullptr, *answered_ = nullptr;  // only to be compared
    bool isForgetting_ = false, isGoingOn_ = false, isSettled_ = false;
    Timer again_, telling_;
};

}  // namespace

Awaited::Awaited() : wait_{std::make_shared<Wait>()} {
    wait_->control = pressedControl;
    WaitingKeys::instance().begin(wait_);
}

Awaited::Awaited(const Context& from, std::function<void()> onGivenUp)
    : wait_{std::make_shared<Wait>(Wait{from, isInFront(from), std::move(onGivenUp), pressedControl})} {
    WaitingKeys::instance().begin(wait_);
    if (wait_->wasInFront || !from.isShown()) return;
    // The menu or the question that has led to it is about to close.
    from.part()->stage().afterFrame([wait = wait_] { wait->wasInFront = isInFront(*wait->from); });
}

Awaited::~Awaited() { WaitingKeys::instance().end(wait_, true); }

bool Awaited::isWanted() const {
    return wait_->isWanted &&
           (!wait_->from || (wait_->from->isShown() && (isInFront(*wait_->from) || !wait_->wasInFront)));
}

bool Awaited::hasLostKeys() const { return wait_->hasLostKeys; }

bool Awaited::arrives() {
    const bool isStillWanted = isWanted();
    WaitingKeys::instance().end(wait_, !isStillWanted);
    return isStillWanted;
}

bool isInFront(const Context& part) {
    return part.isShown() &&
           part.part()->stage().findInFront([&part](const Part& each) { return &each == part.part(); }) != nullptr;
}

void forgetRestOfHand() { WaitingKeys::instance().forgetRest(); }

bool isScanWaiting() { return WaitingKeys::instance().holdScan(); }

Subscription onKeysForgotten(ForgottenKeys call) { return WaitingKeys::instance().listen(std::move(call)); }

Pressing::Pressing(QWidget& control) : before_{std::exchange(pressedControl, &control)} {}
Pressing::~Pressing() { pressedControl = before_; }

bool isAwaitedBy(const QWidget& control) { return WaitingKeys::instance().isAwaitedBy(control); }
bool keepsForLater(const QEvent& typing) { return WaitingKeys::instance().keeps(typing); }
void notePress(const QWidget* meant) { WaitingKeys::instance().pressed(meant); }
void notePageCame() { WaitingKeys::instance().pageCame(); }
bool isPressedTooEarly(const QWidget* meant) { return WaitingKeys::instance().isBefore(meant); }
