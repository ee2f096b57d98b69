#include "host/key_times.h"

#include <windows.h>

#include <deque>
#include <QAbstractNativeEventFilter>
#include <QCoreApplication>
#include <QKeyEvent>
#include <QWindow>

namespace {

// Qt gives a key the time at which it comes to handle Windows' message. This puts the message's own time in its place.
class KeyTimes : public QObject, QAbstractNativeEventFilter {
public:
    explicit KeyTimes(QWindow* window) : QObject{window} {
        qApp->installNativeEventFilter(this);
        window->installEventFilter(this);
    }

private:
    struct Press {
        quint32 key;
        DWORD time;
    };

    bool nativeEventFilter(const QByteArray&, void* event, qintptr*) override {
        const auto& message = *static_cast<MSG*>(event);
        if (message.message == WM_KEYDOWN || message.message == WM_SYSKEYDOWN)
            pressed_.push_back({quint32(message.wParam), message.time});
        return false;
    }

    // Some messages never become a key, so those before the right one are skipped.
    bool eventFilter(QObject*, QEvent* event) override {
        if (event->type() != QEvent::KeyPress) return false;
        auto& key = *static_cast<QKeyEvent*>(event);
        while (!pressed_.empty()) {
            const Press press = pressed_.front();
            pressed_.pop_front();
            if (press.key != key.nativeVirtualKey()) continue;
            key.setTimestamp(press.time);
            break;
        }
        return false;
    }

    std::deque<Press> pressed_;
};

}  // namespace

void keepKeyTimes(QWindow* window) { new KeyTimes{window}; }
