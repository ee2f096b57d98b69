#include "engine/views/tap.h"

#include <QAbstractButton>
#include <QApplication>
#include <QContextMenuEvent>

#include "engine/views/awaited.h"
#include "engine/views/stage.h"
#include "engine/views/surface.h"
#include "engine/views/tab_stops.h"
#include "engine/views/tooltip.h"
#include "engine/views/typed_run.h"

namespace {

constexpr Millis longPressTime = 500ms;

// A button without a look of the platform: the part paints all of it.
class TapButton final : public Surface<QAbstractButton> {
public:
    struct Look {
        TapTints tints;
        Corners radius;
        FocusLine focusLine;
    };

    using Surface::Surface;
    TapState state() const {
        return {underMouse(), isDown() || isAwaitedBy(*this), isReached_ || (isFocusShown_ && hasFocus()), isEnabled()};
    }

    void showReached(bool isReached) {
        isReached_ = isReached;
        stateChanged();
    }
    void showCursor() {
        setCursor(isAwaitedBy(*this) ? Qt::BusyCursor : isEnabled() ? Qt::PointingHandCursor : Qt::ArrowCursor);
    }

    Look look;
    bool isMade = false;  // what it asks for, so that Enter is the form's
    std::function<void()> onStateChange, onLongPress, onDoubleTap;

protected:
    void paintEvent(QPaintEvent* event) override {
        QPainter painter{this};
        painter.setRenderHint(QPainter::Antialiasing);
        const TapState now = state();
        const QColor& tint = now.isPressed ? look.tints.pressed : look.tints.hovered;
        if ((now.isHovered || now.isPressed) && now.isEnabled && tint.isValid())
            paintBox(painter, rect(), tint, {}, look.radius);
        paintContent(painter, event->rect());
        if (now.isFocused) paintBox(painter, rect(), {}, {look.focusLine.color, look.focusLine.width}, look.radius);
    }

    bool event(QEvent* event) override {
        switch (event->type()) {
            case QEvent::MouseButtonPress:
            case QEvent::MouseButtonRelease:
            case QEvent::MouseButtonDblClick:
                // Such a button must not hand its clicks to the card it lies on.
                if (!isEnabled() || isAwaitedBy(*this)) return event->accept(), true;
                break;
            case QEvent::ToolTip:
                if (!toolTip().isEmpty()) showTooltip(part().context(), toolTip());
                return true;
            case QEvent::Enter:
            case QEvent::Leave:
            case QEvent::EnabledChange:
            case QEvent::ReadOnlyChange: stateChanged(); break;
            default: break;
        }
        return QAbstractButton::event(event);
    }
    void focusInEvent(QFocusEvent* event) override {
        const Qt::FocusReason reason = event->reason();
        if (reason == Qt::PopupFocusReason)
            isFocusShown_ |= part().stage().isUsedByKeys();
        else if (reason != Qt::ActiveWindowFocusReason)
            isFocusShown_ = reason != Qt::MouseFocusReason;
        QAbstractButton::focusInEvent(event);
        stateChanged();
    }
    void focusOutEvent(QFocusEvent* event) override {
        QAbstractButton::focusOutEvent(event);
        stateChanged();
    }
    void keyPressEvent(QKeyEvent* event) override {
        if (!hasFocus()) return event->ignore();  // a field within had no use for it
        const bool isEnter = ::isEnter(*event);
        if ((isEnter || event->key() == Qt::Key_Escape) && event->isAutoRepeat()) return;
        if (isEnter && !typed_.text.isEmpty()) return;  // what was typed comes first
        if (isTypedOn(*event) || (isEnter && isMade && isTakenAbove(event->keyCombination()))) return;
        if (event->key() == Qt::Key_Space)
            QAbstractButton::keyPressEvent(event);
        else if ((isEnter && !isSwitch()) || opensBy(event->key()))
            click();
        else if (!isTakenAbove(event->keyCombination()))
            event->ignore();
    }
    void mousePressEvent(QMouseEvent* event) override {
        QAbstractButton::mousePressEvent(event);
        stateChanged();
        isHeld_ = false;
        if (onLongPress && event->button() == Qt::LeftButton)
            longPress_ = after(longPressTime, [this] {
                if (!isDown()) return;  // the pointer has left
                isHeld_ = true;
                setDown(false);
                callSafely(onLongPress);
            });
    }
    void mouseMoveEvent(QMouseEvent* event) override {
        if (!isHeld_) QAbstractButton::mouseMoveEvent(event);  // or Qt would take it for pressed again
    }
    void mouseReleaseEvent(QMouseEvent* event) override {
        longPress_.stop();
        QAbstractButton::mouseReleaseEvent(event);
        stateChanged();
    }
    void mouseDoubleClickEvent(QMouseEvent* event) override {
        if (onDoubleTap)
            callSafely(onDoubleTap);
        else
            mousePressEvent(event);  // two quick taps are two taps
    }
    void contextMenuEvent(QContextMenuEvent* event) override {
        if (!onLongPress) return event->ignore();  // it may be the card's that the button lies on
        callSafely(onLongPress);
    }

private:
    bool isChoice() const { return part().spokenRole() == QAccessible::ComboBox; }
    bool isSwitch() const { return part().spokenRole() == QAccessible::CheckBox; }  // Space flips it, Enter never does
    bool opensBy(int key) const { return isChoice() && (key == Qt::Key_Down || key == Qt::Key_F4); }

    // A scan gun may be typing, for somebody else.
    bool isTypedOn(const QKeyEvent& key) {
        constexpr qsizetype shortestNumber = 8;
        if (!isChoice() || !isLetter(key) || (typed_.text.isEmpty() && key.key() == Qt::Key_Space)) return false;
        typed_.add(key);
        const auto open = [this] {
            const TypedRun typed = std::exchange(typed_, {});
            const bool isScan = typed.text.size() >= shortestNumber && !typed.isByHand();
            if (!isScan && hasFocus()) openWith(typed.text);
        };
        typing_ = whenGunIsDone(open);
        if (typed_.text.size() < 2 || !typed_.isByHand()) return true;
        typing_.stop();  // a quick hand leaves no pause
        return open(), true;
    }
    // The field that it opens may take a moment to come.
    void openWith(const QString& typed) {
        const auto field = std::make_shared<Awaited>();
        const auto goOn = [this, typed, field](QWidget*, QWidget* focused) {
            if (!focused || !focused->testAttribute(Qt::WA_InputMethodEnabled)) return;
            typeIn(*focused, typed);
            field->arrives();
            QObject::disconnect(opening_);
        };
        opening_ = QObject::connect(qApp, &QApplication::focusChanged, this, goOn);
        typing_ = after(1s, [this] { QObject::disconnect(opening_); });
        click();
    }

    bool isTakenAbove(QKeyCombination key) {
        for (Part* around = part().parent(); around && !around->blocksKeysBelow(); around = around->parent())
            if (around->takesKey(key)) return true;
        return false;
    }
    void stateChanged() {
        showCursor();
        update();
        if (onStateChange) onStateChange();
    }

    Timer longPress_, typing_;
    TypedRun typed_;
    QMetaObject::Connection opening_;
    bool isFocusShown_ = false, isHeld_ = false, isReached_ = false;
};

}  // namespace

void showReached(QWidget& control, bool isReached) {
    if (auto* button = dynamic_cast<TapButton*>(&control)) button->showReached(isReached);
}

class TapPart final : public WidgetPart<Tap, TapButton> {
public:
    QString spokenText() const override { return view().spokenLabel; }
    bool hidesChildText() const override { return view().hidesChildText; }
    QAccessible::Role spokenRole() const override {
        switch (view().role) {
            case Role::Button: return QAccessible::Button;
            case Role::Link: return QAccessible::Link;
            case Role::Tab: return QAccessible::PageTab;
            case Role::CheckBox:
            case Role::Switch: return QAccessible::CheckBox;
            case Role::Radio: return QAccessible::RadioButton;
            case Role::MenuItem: return QAccessible::MenuItem;
            case Role::ListItem: return QAccessible::ListItem;
            case Role::Choice: return QAccessible::ComboBox;
            case Role::None: break;
        }
        return QAccessible::NoRole;
    }
    QAccessible::State spokenState() const override {
        QAccessible::State state;
        const Role role = view().role;
        state.checkable = role == Role::CheckBox || role == Role::Switch || role == Role::Radio;
        state.checked = state.checkable && view().isSelected;
        state.selected = !state.checkable && view().isSelected;
        return state;
    }
    std::vector<SpokenAction> spokenActions() const override { return view().spokenActions; }

private:
    TapButton* makeWidget(QWidget* parent) override {
        auto* button = new TapButton{*this, parent};
        QObject::connect(button, &QAbstractButton::clicked, [this] {
            const Pressing pressing{*widget()};
            callSafely(view().onTap);
        });
        return button;
    }

    void shown(const Tap* before) override {
        const Tap& now = view();
        TapButton& button = *widget();
        const bool isEnabled = now.onTap || now.onLongPress || now.onDoubleTap;
        button.onStateChange = nullptr;
        button.setEnabled(isEnabled);
        button.showCursor();
        button.setFocusPolicy(now.takesFocus ? Qt::TabFocus : Qt::NoFocus);
        if (button.toolTip() != now.tooltip) button.setToolTip(now.tooltip);
        button.look = currentLook();
        button.isMade = now.role == Role::CheckBox || now.role == Role::Switch ||
                        ((now.role == Role::Radio || now.role == Role::Choice) && now.isSelected);
        button.onLongPress = now.onLongPress;
        button.onDoubleTap = now.onDoubleTap;
        if (now.look) button.onStateChange = [this] { stateChanged(); };
        button.update();
        showContent();
        if (before && button.hasFocus()) sayWhatChanged(*before);
    }
    void sayWhatChanged(const Tap& before) {
        QAccessible::State changed;
        changed.checked = before.isSelected != view().isSelected;
        QAccessibleStateChangeEvent choice{widget(), changed};
        if (changed.checked) QAccessible::updateAccessibility(&choice);
        QAccessibleEvent name{widget(), QAccessible::NameChanged};
        if (before.spokenLabel != view().spokenLabel) QAccessible::updateAccessibility(&name);
    }
    void inheritedChanged() override {
        widget()->look = currentLook();
        widget()->update();
    }

    TapButton::Look currentLook() {
        const TapTints tints = view().look ? TapTints{} : view().tints.value_or(inherited<TapTints>());
        return {tints, view().radius, inherited<FocusLine>()};
    }

    void stateChanged() {
        if (shownState_ != widget()->state()) buildLater();
    }
    void buildAgain() override { showContent(); }
    void showContent() {
        if (!view().look) return show(view().child);
        shownState_ = widget()->state();
        show(view().look(*shownState_));
    }

    std::optional<TapState> shownState_;
};

class ShortcutsPart final : public WrappingPart<Shortcuts> {
public:
    bool takesKey(QKeyCombination key) override {
        for (const auto& entry : view().entries) {
            if (entry.keys != QKeySequence{key} || !entry.action) continue;
            callSafely(entry.action);
            return true;
        }
        return false;
    }
};

class KeyWatchPart final : public WrappingPart<KeyWatch> {
    bool intercepts(QWidget&, QEvent& event) override {
        bool isTaken = false;
        if (event.type() == QEvent::KeyPress)
            attempt([&] { isTaken = view().takesKey && view().takesKey(static_cast<QKeyEvent&>(event)); });
        return isTaken;
    }
};

class TabGroupPart final : public WrappingPart<TabGroup> {
    // A LazyColumn knows which row comes next, though it may not be built yet.
    bool isInRows(const QWidget& focused) const {
        const Part* part = partShowing(focused);
        while (part != this && !part->shows(typeid(LazyColumn))) part = part->parent();
        return part != this;
    }
    // Before a Scroll within uses them.
    bool intercepts(QWidget& focused, QEvent& event) override {
        if (event.type() != QEvent::KeyPress) return false;
        const std::vector<QWidget*> stops = tabStopsWithin(*this);
        const auto now = std::ranges::find(stops, &focused);
        if (now == stops.end() || isInRows(focused)) return false;
        const size_t count = stops.size(), index = now - stops.begin();
        const int key = static_cast<QKeyEvent&>(event).key();
        const auto go = [&](QWidget* to) {
            to->setFocus(Qt::TabFocusReason);
            const QAccessible::State state = partOn(to)->spokenState();
            auto* choice = qobject_cast<QAbstractButton*>(to);
            if (view().isChoice && choice && !state.checked && !state.selected) choice->click();
            return true;
        };
        QWidget* const inColumn = key == Qt::Key_Up || key == Qt::Key_Down ? nextByArrow(stops, focused, key) : nullptr;
        if (inColumn) return go(inColumn);
        switch (key) {
            case Qt::Key_Up:
            case Qt::Key_Left: return go(stops[(index + count - 1) % count]);
            case Qt::Key_Down:
            case Qt::Key_Right: return go(stops[(index + 1) % count]);
            case Qt::Key_Home: return go(stops.front());
            case Qt::Key_End: return go(stops.back());
            default: return false;
        }
    }
};

class SpokenPart final : public WrappingPart<Spoken> {
public:
    QString spokenText() const override { return view().label; }
    bool hidesChildText() const override { return view().hidesChildText; }
};

OpenedPart Tap::open() { return std::make_unique<TapPart>(); }
OpenedPart Shortcuts::open() { return std::make_unique<ShortcutsPart>(); }
OpenedPart KeyWatch::open() { return std::make_unique<KeyWatchPart>(); }
OpenedPart TabGroup::open() { return std::make_unique<TabGroupPart>(); }
OpenedPart Spoken::open() { return std::make_unique<SpokenPart>(); }
