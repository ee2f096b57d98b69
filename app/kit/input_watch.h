#pragma once

#include <functional>
#include <optional>
#include <QApplication>
#include <QMouseEvent>

// Hears every touch of the mouse and the keyboard before the widget it is meant for, or all widgets.
class InputWatch final : public QObject {
public:
    explicit InputWatch(std::function<void(const QEvent&)> onInput, QObject& widget = *qApp)
        : onInput_{std::move(onInput)} {
        widget.installEventFilter(this);
    }

private:
    bool eventFilter(QObject*, QEvent* event) override {
        static const QList kinds{QEvent::MouseMove, QEvent::MouseButtonPress, QEvent::Wheel,
                                 QEvent::KeyPress,  QEvent::InputMethod,      QEvent::TouchBegin};
        if (kinds.contains(event->type()) && !isAtRest(*event)) onInput_(*event);
        return false;
    }
    // Qt tells of the pointer again when what lies below it has changed.
    bool isAtRest(const QEvent& event) {
        if (event.type() != QEvent::MouseMove) return false;
        const QPointF point = static_cast<const QMouseEvent&>(event).globalPosition();
        return std::exchange(pointer_, point).value_or(point) == point;
    }

    std::function<void(const QEvent&)> onInput_;
    std::optional<QPointF> pointer_;
};
