#pragma once

#include <functional>
#include <optional>
#include <QApplication>
#include <QMouseEvent>

// Hears every touch of the mouse and the keyboard, whatever it is meant for.
class InputWatch final : public QObject {
public:
    explicit InputWatch(std::function<void()> onInput) : onInput_{std::move(onInput)} {
        qApp->installEventFilter(this);
    }

private:
    bool eventFilter(QObject*, QEvent* event) override {
        static const QList kinds{QEvent::MouseMove, QEvent::MouseButtonPress, QEvent::Wheel, QEvent::KeyPress,
                                 QEvent::TouchBegin};
        if (kinds.contains(event->type()) && !isAtRest(*event)) onInput_();
        return false;
    }
    // Qt tells of the pointer again when what lies below it has changed.
    bool isAtRest(const QEvent& event) {
        if (event.type() != QEvent::MouseMove) return false;
        const QPointF place = static_cast<const QMouseEvent&>(event).globalPosition();
        return std::exchange(pointer_, place).value_or(place) == place;
    }

    std::function<void()> onInput_;
    std::optional<QPointF> pointer_;
};
