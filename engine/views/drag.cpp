/*
 * Turns presses, moves and releases into taps or drags. Events come to the surface directly or,
 * from a button within, through DragPart::intercepts and watch; both ways feed the same press and
 * move. A press is only remembered at first, and distance or the hold timer makes a drag of it.
 * The release then decides between onEnd and onTap.
 */
#include "engine/views/drag.h"

#include <QAbstractButton>
#include <QApplication>
#include <QMouseEvent>

#include "engine/views/stage.h"
#include "engine/views/surface.h"

namespace {

class DragSurface final : public Surface<QWidget> {
public:
    using Surface::Surface;
    Drag view;

    // A button within takes the press, and loses it when the drag starts.
    bool watch(QAbstractButton& button, QEvent& event) {
        if (event.type() == QEvent::MouseButtonPress && press(static_cast<QMouseEvent&>(event))) pressed_ = &button;
        if (event.type() == QEvent::MouseButtonRelease) hold_.stop();
        // Only a move that belongs to a running drag is kept from the button; it still gets its
        // press and release.
        return event.type() == QEvent::MouseMove && move(static_cast<QMouseEvent&>(event));
    }

protected:
    void mousePressEvent(QMouseEvent* event) override { event->setAccepted(press(*event)); }
    void mouseMoveEvent(QMouseEvent* event) override { event->setAccepted(move(*event)); }
    void mouseReleaseEvent(QMouseEvent* event) override {
        hold_.stop();
        // The second release of a double click finds no press here, so it gives no second tap.
        if (!std::exchange(pressedAt_, std::nullopt)) return event->ignore();
        if (isDragging_)
            callSafely(view.onEnd, moves_.back().offset, speed());
        else
            callSafely(view.onTap);
    }
    void mouseDoubleClickEvent(QMouseEvent* event) override { callSafely(view.onDoubleTap, event->position()); }
    void wheelEvent(QWheelEvent* event) override {
        event->setAccepted(bool(view.onZoom));
        // A usual wheel notch is 120: one notch gives 1.2, two give 1.44, one back about 0.83.
        callSafely(view.onZoom, event->position(), std::pow(1.2, event->angleDelta().y() / 120.0));
    }
    bool event(QEvent* event) override {
        if (event->type() != QEvent::NativeGesture || !view.onZoom) return Surface::event(event);
        const auto& gesture = *static_cast<QNativeGestureEvent*>(event);
        if (gesture.gestureType() == Qt::ZoomNativeGesture)
            callSafely(view.onZoom, gesture.position(), 1 + gesture.value());
        return true;
    }

private:
    bool press(const QMouseEvent& event) {
        // The event may come from a button, whose own coordinates differ from the surface's.
        const QPointF at = mapFromGlobal(event.globalPosition());
        pressedAt_.reset();
        pressed_ = nullptr;
        isDragging_ = false;
        bool mayStart = event.button() == Qt::LeftButton;
        // When the call fails mayStart is still true, so the result of attempt has to count too.
        if (mayStart && view.mayStart) mayStart = attempt([&] { mayStart = view.mayStart(at); }) && mayStart;
        if (!mayStart) return false;
        pressedAt_ = event.globalPosition();
        // The zero entry lets onEnd read an offset even when a held drag ends without a move.
        moves_ = {{uptime(), {}}};
        if (view.holdTime > 0ms) hold_ = after(view.holdTime, [this] { startDrag(); });
        return true;
    }
    bool move(const QMouseEvent& event) {
        if (!pressedAt_ || !(event.buttons() & Qt::LeftButton)) return false;
        const QPointF offset = event.globalPosition() - *pressedAt_;
        if (!isDragging_) {
            if (offset.manhattanLength() < QApplication::startDragDistance()) return false;
            hold_.stop();
            // Moving before the hold time is over ends the chance of a drag for this press.
            if (view.holdTime > 0ms) return false;
            startDrag();
        }
        moves_.push_back({uptime(), offset});
        std::erase_if(moves_, [this](const Move& move) { return move.at < moves_.back().at - speedTime; });
        callSafely(view.onMove, offset);
        return true;
    }
    void startDrag() {
        isDragging_ = true;
        // A button that isn't down ignores the release: it isn't clicked, and the release can go
        // up to this surface to end the drag.
        if (pressed_) pressed_->setDown(false);
        callSafely(view.onStart);
    }

    struct Move {
        double at;
        QPointF offset;
    };
    static constexpr double speedTime = 100;  // milliseconds before the release that count

    QPointF speed() const {
        // Time runs up to the release, so resting slows the result: 40 pixels in 80 ms give 500 a
        // second, but after 320 ms of rest only 100.
        const double time = uptime() - moves_.front().at;
        return time > 0 ? (moves_.back().offset - moves_.front().offset) * 1000 / time : QPointF{};
    }

    std::optional<QPointF> pressedAt_;
    QPointer<QAbstractButton> pressed_;
    Timer hold_;
    std::vector<Move> moves_;
    bool isDragging_ = false;
};

}  // namespace

class DragPart final : public WidgetPart<Drag, DragSurface> {
    void shown(const Drag* previous) override {
        widget()->view = view();
        WidgetPart::shown(previous);
    }
    bool intercepts(QWidget& receiver, QEvent& event) override {
        auto* button = qobject_cast<QAbstractButton*>(&receiver);
        return button && widget()->watch(*button, event);
    }
};

OpenedPart Drag::open() { return std::make_unique<DragPart>(); }
