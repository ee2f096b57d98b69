#include "engine/views/stage.h"

#include <QAbstractButton>
#include <QApplication>
#include <QKeyEvent>
#include <QPainter>
#include <QPaintEvent>
#include <QTimer>
#include <QWindow>

#include "engine/views/awaited.h"
#include "engine/views/layout.h"
#include "engine/views/scroll.h"
#include "engine/views/spoken.h"
#include "engine/views/surface.h"
#include "engine/views/tab_stops.h"
#include "engine/views/typed_run.h"

namespace {

const QEvent::Type frameEvent = QEvent::Type(QEvent::registerEventType());

bool takesInput(const Part& part) {
    const QWidget* widget = part.widget();
    return !widget || !(widget->isHidden() || widget->testAttribute(Qt::WA_TransparentForMouseEvents));
}

bool isWithinLocked(const QWidget& widget) {
    const Part* part = partShowing(widget);
    while (part && takesInput(*part)) part = part->parent();
    return part != nullptr;
}

// The topmost part that keeps the focus to itself.
Part* focusScope(Part& part) {
    if (!takesInput(part)) return nullptr;
    for (auto child = part.children().rbegin(); child != part.children().rend(); ++child)
        if (Part* area = focusScope(**child)) return area;
    return part.blocksKeysBelow() ? &part : nullptr;
}

bool interceptsWithin(const Part& around, QWidget& receiver, QEvent& event) {
    return std::ranges::any_of(around.children(), [&](Part* child) {
        return takesInput(*child) && (child->intercepts(receiver, event) || interceptsWithin(*child, receiver, event));
    });
}

// Key watches hear keys from the outermost inwards. Where a page or dialog has the focus and nothing within, that is
// everybody there.
bool interceptsKey(Part& root, QWidget& receiver, QEvent& event) {
    Part* focused = partShowing(receiver);
    Part* area = focusScope(root);
    if (!area) area = &root;
    const auto isWithin = [](const Part* part, const Part* around) {
        while (part && part != around) part = part->parent();
        return part != nullptr;
    };
    const bool hasNobody = isWithin(area, focused);
    std::vector<Part*> around;
    for (Part* part = hasNobody ? area : focused; part; part = part->parent()) around.push_back(part);
    return std::ranges::any_of(around | std::views::reverse,
                               [&](Part* part) { return part->intercepts(receiver, event); }) ||
           (hasNobody && interceptsWithin(*area, receiver, event));
}

Part* findWithin(Part& part, const std::function<bool(Part&)>& isMeant) {
    if (!takesInput(part)) return nullptr;
    if (isMeant(part)) return &part;
    std::vector<Part*> children = part.children();
    if (part.shows(typeid(Stack))) std::ranges::reverse(children);
    for (Part* child : children)
        if (Part* found = findWithin(*child, isMeant)) return found;
    return nullptr;
}

std::vector<QPointer<QWidget>> withThoseAround(QWidget* innermost) {
    std::vector<QPointer<QWidget>> widgets;
    for (QWidget* each = innermost; each; each = each->parentWidget()) widgets.push_back(each);
    return widgets;
}

// The line around a button is for the keyboard. A press of the mouse ends it, as if that had given the button the
// focus.
void hideFocusLine(QWidget* focused) {
    if (!qobject_cast<QAbstractButton*>(focused)) return;
    QFocusEvent byMouse{QEvent::FocusIn, Qt::MouseFocusReason};
    QCoreApplication::sendEvent(focused, &byMouse);
}

enum class KeyAnswer { Unheard, Taken, Blocked };

// The uppermost parts hear a key first, and inner parts before outer ones. A menu beside the page scrolls only for
// whoever is in it.
KeyAnswer offerKey(Part& part, QKeyCombination key) {
    if (!takesInput(part)) return KeyAnswer::Unheard;
    const QWidget* now = part.stage().focusWidget();
    if (part.shows(typeid(TabGroup)) && !(now && part.holds(*now))) return KeyAnswer::Unheard;
    for (auto child = part.children().rbegin(); child != part.children().rend(); ++child)
        if (const KeyAnswer answer = offerKey(**child, key); answer != KeyAnswer::Unheard) return answer;
    if (part.takesKey(key)) return KeyAnswer::Taken;
    return part.blocksKeysBelow() ? KeyAnswer::Blocked : KeyAnswer::Unheard;
}

}  // namespace

class Stage::Root final : public Part {
public:
    Root(Stage& stage) { openAsRoot(stage); }
    void takeBlueprint(const Blueprint*) override {}
    View view;

private:
    void buildAgain() override { show(view); }
    QSizeF arrange(const Constraints& constraints) override {
        for (Part* child : children()) child->fit(constraints);
        return {constraints.maxWidth, constraints.maxHeight};
    }
};

Stage::Stage(Providers providers, QWidget* parent)
    : QWidget{parent}, providers_{std::move(providers)}, root_{std::make_unique<Root>(*this)} {
    speakToScreenReaders();
    qApp->installEventFilter(this);
}

Stage::~Stage() = default;

Part& Stage::root() const { return *root_; }

void Stage::show(View root) {
    root_->view = std::move(root);
    root_->buildLater();
}

void Stage::requestFrame() {
    if (!std::exchange(isFrameDue_, true)) postFrame();
}

void Stage::postFrame() { QCoreApplication::postEvent(this, new QEvent{frameEvent}, Qt::HighEventPriority); }

void Stage::frame() {
    if (ScreenCode::isRunning())
        return ScreenCode::afterwards([self = QPointer{this}] {
            if (self && self->isFrameDue_) self->frame();
        });
    const ScreenCode running;
    rememberFocus();
    // Laying out may show new parts that ask for another build at once. What never comes to rest leaves time for
    // others.
    bool isAtRest = false;
    for (int round = 0; round < 8 && !isAtRest; ++round) {
        isFrameDue_ = true;  // no further event for what this frame handles itself
        providers_.flush();
        buildMarked();
        root_->fit(Constraints::exactly(size()));
        root_->applyLayout({0, 0});
        isAtRest = marked_.empty() && !root_->isLayoutDue() && providers_.isFlushed();
    }
    isFrameDue_ = !isAtRest;
    if (std::exchange(hasMoved_, false)) updateHover();
    noteOthersUnderPointer();
    if (!isAtRest) QTimer::singleShot(16ms, this, &Stage::postFrame);
    restoreFocus();
    for (const auto& action : std::exchange(afterFrame_, {})) callSafely(action);
}

void Stage::buildMarked() {
    // Building an outer part may already update or remove the inner ones. Each is built once: what marks itself again
    // as it builds waits for the next round.
    std::pair<int, Part*> last{-1, nullptr};
    for (auto next = marked_.begin(); next != marked_.end(); next = marked_.upper_bound(last)) {
        last = *next;
        Part& part = *last.second;
        if (part.isAsleep()) {
            asleep_.insert(marked_.extract(next));
            continue;
        }
        marked_.erase(next);
        part.buildDue_ = false;
        attempt([&part] { part.buildAgain(); });
    }
}

void Stage::wakeParts() {
    marked_.merge(asleep_);
    requestFrame();
}

void Stage::buildLater(Part& part) {
    if (std::exchange(part.buildDue_, true)) return;
    marked_.emplace(part.depth_, &part);
    requestFrame();
}

void Stage::unmark(Part& part) {
    if (!marked_.erase({part.depth_, &part})) asleep_.erase({part.depth_, &part});
}

void Stage::afterFrame(std::function<void()> action) {
    afterFrame_.push_back(std::move(action));
    requestFrame();
}

Part* Stage::findInFront(const std::function<bool(Part&)>& isMeant) const {
    Part* area = focusScope(*root_);
    return findWithin(area ? *area : *root_, isMeant);
}

// Qt looks what lies under the pointer when that moves, and when a widget comes or goes, but not when one moves.
void Stage::updateHover() {
    if (!window()->underMouse() || QGuiApplication::mouseButtons() != Qt::NoButton) return;
    const QPointF at = window()->mapFromGlobal(pointer_);
    // Once the window is smaller, the system tells that the pointer has left. A move outside of it would lose that.
    if (!window()->rect().contains(at.toPoint())) return;
    const QWidget* pointed = window()->childAt(at.toPoint());
    if (!pointed) pointed = window();
    const auto isHovered = [](const QObject* each) {
        return each->isWidgetType() && static_cast<const QWidget*>(each)->underMouse();
    };
    if (isHovered(pointed) && std::ranges::none_of(pointed->children(), isHovered)) return;
    QCoreApplication::postEvent(window()->windowHandle(),
                                new QMouseEvent{QEvent::MouseMove, at, pointer_, Qt::NoButton, {}, {}});
}

bool Stage::event(QEvent* event) {
    if (event->type() != frameEvent) return QWidget::event(event);
    if (isFrameDue_) frame();
    return true;
}

// Input on its way to a widget within.
bool Stage::eventFilter(QObject* receiver, QEvent* event) {
    const QEvent::Type type = event->type();
    if (type == QEvent::Move || type == QEvent::Resize) {
        hasMoved_ = true;
        requestFrame();
        return false;
    }
    if (type == QEvent::FocusIn) showFocused(receiver, static_cast<QFocusEvent*>(event)->reason());
    const bool isOfWindow = receiver == window()->windowHandle();  // it comes there before any widget
    if (isOfWindow && (type == QEvent::Enter || type == QEvent::MouseMove))
        pointerMoved(static_cast<QSinglePointEvent*>(event)->globalPosition());
    const bool isPress = type == QEvent::MouseButtonPress || type == QEvent::MouseButtonDblClick;
    const bool isTyping = type == QEvent::KeyPress || type == QEvent::InputMethod;
    if (isPress || isTyping) isUsedByKeys_ = isTyping;
    if (type == QEvent::Wheel || isTyping) lastClick_.reset();
    if (!isPress && !isTyping && type != QEvent::MouseMove && type != QEvent::MouseButtonRelease &&
        type != QEvent::KeyRelease && type != QEvent::ToolTip)
        return false;
    if (isOfWindow) {
        if (isPress) hideFocusLine(window()->focusWidget());
        if (type != QEvent::MouseMove && isFrameDue_) frame();  // or it would meet what the last input has changed
        if (!isPress) return false;
        const auto& press = *static_cast<QMouseEvent*>(event);
        if (isLateClick(press)) return true;
        notePress(childAt(mapFromGlobal(press.globalPosition().toPoint())));
        return false;
    }
    auto* widget = qobject_cast<QWidget*>(receiver);
    const bool isKey = isTyping || type == QEvent::KeyRelease;
    if (isKey && widget && widget->hasFocus() && (widget == this || isAncestorOf(widget)) && keepsForLater(*event))
        return true;
    if (type == QEvent::KeyRelease) return false;
    if (type == QEvent::ToolTip) {
        const Part* pointed = widget && (widget == this || isAncestorOf(widget)) ? partOn(widget) : nullptr;
        return pointed && interceptsWithin(*pointed, *widget, *event);
    }
    // A key nobody takes is sent again to each widget above.
    if (!widget || !isAncestorOf(widget) || (type == QEvent::KeyPress && !widget->hasFocus())) return false;
    if (type == QEvent::KeyPress && interceptsKey(*root_, *widget, *event)) return true;
    if (isTyping) return isWithinLocked(*widget) && divertTyping(*event);
    for (Part* part = partShowing(*widget); part; part = part->parent())
        if (part->intercepts(*widget, *event)) return true;
    return false;
}

// Whatever a key leads to comes into sight.
void Stage::showFocused(QObject* receiver, Qt::FocusReason reason) const {
    const auto* widget = qobject_cast<QWidget*>(receiver);
    const bool isLedByKey = reason == Qt::TabFocusReason || reason == Qt::BacktabFocusReason;
    if (isLedByKey && widget && isAncestorOf(widget)) reveal(*partShowing(*widget));
}

// Parts that take no input hear no keys: those are for the parts around them, and Tab leads out.
bool Stage::divertTyping(QEvent& typing) {
    if (typing.type() != QEvent::KeyPress) return true;
    auto& key = static_cast<QKeyEvent&>(typing);
    if (key.key() == Qt::Key_Tab || key.key() == Qt::Key_Backtab) return false;
    keyPressEvent(&key);
    return true;
}

// Impatient fingers go on clicking where a first click has opened or closed something. What lies there now isn't meant,
// nor is what has come there so lately that nobody can have read it, or while what the first click led to is awaited.
bool Stage::isLateClick(const QMouseEvent& press) {
    const QPoint at = press.globalPosition().toPoint();
    QWidget* meant = childAt(mapFromGlobal(at));
    const bool isRepeated =
        lastClick_ && (lastClick_->rest.isRunning() || lastClick_->reading.isRunning() || isPressedTooEarly(meant)) &&
        (at - lastClick_->at).manhattanLength() < QApplication::startDragDistance();
    const bool isLate = isRepeated && meant != lastClick_->meant;
    if (!isLate) lastClick_ = {at, meant, meant};
    lastClick_->rest = after(Millis{QApplication::doubleClickInterval()}, [] {});
    return isLate;
}

void Stage::pointerMoved(QPointF to) {
    pointer_ = to;
    if (lastClick_ && (to.toPoint() - lastClick_->at).manhattanLength() >= QApplication::startDragDistance())
        lastClick_.reset();
}

void Stage::noteOthersUnderPointer() {
    constexpr Millis reading = 1s;
    if (!lastClick_) return;
    QWidget* now = childAt(mapFromGlobal(lastClick_->at));
    if (std::exchange(lastClick_->seen, now) != now) lastClick_->reading = after(reading, [] {});
}

void Stage::paintEvent(QPaintEvent* event) {
    QPainter painter{this};
    painter.setRenderHint(QPainter::Antialiasing);
    root_->paintTree(painter, event->rect());
}

void Stage::resizeEvent(QResizeEvent*) {
    root_->layoutChanged();
    frame();
}

// Held down, Enter and Escape do nothing more. Enter may have taken away the button that it was pressed on, as that of
// a line in a form: pressed again, it isn't for the form, but leads to what is nearest, as Tab does.
void Stage::keyPressEvent(QKeyEvent* event) {
    const bool isEnter = ::isEnter(*event);
    if ((isEnter || event->key() == Qt::Key_Escape) && event->isAutoRepeat()) return;
    if (isEnter && hasFocus() && !lastFocus_.widget && lastFocus_.wasButton) {
        const Part* area = focusScope(*root_);
        if (QWidget* next = besideLostFocus(tabStopsWithin(area ? *area : *root_)))
            return next->setFocus(Qt::TabFocusReason);
    }
    if (offerKey(*root_, event->keyCombination()) != KeyAnswer::Taken) QWidget::keyPressEvent(event);
}

// A click that nobody wanted takes the focus from whoever has it, and the next Tab goes on from there. One on a
// button leaves it where it is.
void Stage::mousePressEvent(QMouseEvent* event) {
    const QPoint at = event->position().toPoint();
    QWidget* around = childAt(at);
    lostFocus_ = nullptr;
    lastFocus_ = {nullptr, withThoseAround(around), {at, QSize{1, 1}}};
    tabsBegin_ = {};
    setFocus(Qt::MouseFocusReason);
}

void Stage::giveFocus(QWidget& widget) {
    widget.setFocus(Qt::PopupFocusReason);
    if (widget.isEnabled()) return rememberFocus();  // it may be gone before the next frame stands
    setFocus(Qt::OtherFocusReason);
    lostFocus_ = &widget;
}

QWidget* Stage::focusOwner() const {
    QWidget* current = window()->focusWidget();
    return lostFocus_ && (!current || current == this) ? lostFocus_.data() : current;
}

void Stage::beginTabsIn(const Context& part) {
    if (QWidget* now = focusWidget()) now->clearFocus();
    setFocus(Qt::PopupFocusReason);
    lastFocus_ = {};
    tabsBegin_ = part;
}

bool Stage::isUsedByKeys() const { return isUsedByKeys_; }

void Stage::rememberFocus() {
    QWidget* current = window()->focusWidget();
    if (!current || current == this || !isAncestorOf(current)) return;
    lastFocus_ = placeOf(current);
}

FocusPlace Stage::placeOf(QWidget* control) const {
    if (!control || control == this || !isAncestorOf(control)) return lastFocus_;
    return {control,
            withThoseAround(control->parentWidget()),
            {control->mapTo(this, QPoint{}), control->size()},
            qobject_cast<QAbstractButton*>(control) != nullptr};
}

void Stage::returnFocus(const FocusPlace& place) {
    if (place.widget && place.widget->isVisible()) return giveFocus(*place.widget);
    setFocus(Qt::PopupFocusReason);
    lastFocus_ = place;
}

// A widget that lost the focus gets it back when it can be used again, unless it went elsewhere. With nobody, the stage
// has it, so that shortcuts work.
void Stage::restoreFocus() {
    QWidget* current = window()->focusWidget();
    if (!current) setFocus(Qt::OtherFocusReason);
    if (!lostFocus_ || (current && current != this)) return lostFocus_.clear();
    if (!lostFocus_->isVisibleTo(this) || !lostFocus_->isEnabled()) return;
    std::exchange(lostFocus_, nullptr)->setFocus(Qt::OtherFocusReason);
}

bool Stage::focusNextPrevChild(bool next) {
    // Qt also asks when the widget with the focus is hidden or switched off: no other takes over unasked.
    QWidget* current = focusWidget();
    if (current && current != this && !(current->isVisibleTo(this) && current->isEnabled())) {
        lostFocus_ = current;
        setFocus(Qt::OtherFocusReason);
        return true;
    }
    const Part* area = focusScope(*root_);
    const QWidget* owner = focusOwner();
    const std::vector<QWidget*> focusable = tabStopsWithin(area ? *area : *root_, owner);
    if (focusable.empty()) return false;
    const auto at = std::ranges::find(focusable, owner);
    QWidget* target = next ? focusable.front() : focusable.back();
    if (at != focusable.end()) {
        const size_t count = focusable.size(), now = at - focusable.begin();
        target = focusable[(now + (next ? 1 : count - 1)) % count];
    } else if (QWidget* neighbour = besideLostFocus(focusable)) {
        target = neighbour;
    } else if (const auto first = std::ranges::find(focusable, firstWhereTabsBegin()); first != focusable.end()) {
        target = next ? *first : first == focusable.begin() ? focusable.back() : *std::prev(first);
    }
    target->setFocus(next ? Qt::TabFocusReason : Qt::BacktabFocusReason);
    return true;
}

// When a button went away under the focus, as that of a debt just settled, the next Tab leads to what is nearest:
// its row, or what stands there instead.
QWidget* Stage::besideLostFocus(const std::vector<QWidget*>& focusable) const {
    const auto& [widget, surroundings, at, wasButton] = lastFocus_;
    if (widget) return nullptr;
    const QPoint start{at.left(), at.center().y()};  // whatever unfolds there is read from its beginning
    const auto distance = [this, start](const QWidget* other) {
        const QRect bounds{other->mapTo(this, QPoint{}), other->size()};
        const QPoint closest{std::clamp(start.x(), bounds.left(), bounds.right()),
                             std::clamp(start.y(), bounds.top(), bounds.bottom())};
        return std::pair{(start - closest).manhattanLength(), bounds.width() * bounds.height()};
    };
    for (const QWidget* around : surroundings) {
        std::vector<QWidget*> near = focusable;
        std::erase_if(
            near, [around](const QWidget* each) { return !around || (each != around && !around->isAncestorOf(each)); });
        if (!near.empty()) return *std::ranges::min_element(near, {}, distance);
    }
    return nullptr;
}

QWidget* Stage::firstWhereTabsBegin() const {
    const auto there = tabsBegin_.isShown() ? tabStopsWithin(*tabsBegin_.part()) : std::vector<QWidget*>{};
    return there.empty() ? nullptr : there.front();
}

// Searches the parts that stand on one widget.
static Part* partWithWidget(const QWidget& widget, const Part& within) {
    for (Part* child : within.children()) {
        if (child->widget() == &widget) return child;
        if (child->widget()) continue;
        if (Part* found = partWithWidget(widget, *child)) return found;
    }
    return nullptr;
}

Part* partOn(const QObject* widget) {
    if (const auto* stage = dynamic_cast<const Stage*>(widget)) return &stage->root();
    const auto* own = dynamic_cast<const PartWidget*>(widget);
    return own ? &own->part() : nullptr;
}

Part* partShowing(const QWidget& widget) {
    if (Part* own = partOn(&widget)) return own;
    Part* around = widget.parentWidget() ? partShowing(*widget.parentWidget()) : nullptr;
    Part* own = around ? partWithWidget(widget, *around) : nullptr;
    return own ? own : around;
}
