#include "host/key_times.h"

#include <deque>
#include <QAbstractNativeEventFilter>
#include <QCoreApplication>
#include <QKeyEvent>
#include <QWindow>

namespace {

class KeyTimes : public QObject, QAbstractNativeEventFilter {
public:
    explicit KeyTimes(QWindow* window) : QObject{window} {
        qApp->installNativeEventFilter(this);
        window->installEventFilter(this);
    }

private:
    bool nativeEventFilter(const QByteArray& kind, void* event, qintptr*) override {
        if (const auto press = keyPressIn(kind, event)) pressed_.push_back(*press);
        return false;
    }

    // Some presses never become a key, so those before the right one are skipped.
    bool eventFilter(QObject*, QEvent* event) override {
        if (event->type() != QEvent::KeyPress) return false;
        auto& key = *static_cast<QKeyEvent*>(event);
        while (!pressed_.empty()) {
            const KeyPress press = pressed_.front();
            pressed_.pop_front();
            if (press.key != systemKeyOf(key)) continue;
            key.setTimestamp(press.time);
            break;
        }
        return false;
    }

    std::deque<KeyPress> pressed_;
};

}  // namespace

void keepKeyTimes(QWindow* window) { new KeyTimes{window}; }
