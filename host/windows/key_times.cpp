#include "host/windows/key_times.h"

#include <windows.h>

#include <algorithm>
#include <QAbstractEventDispatcher>
#include <QAbstractNativeEventFilter>
#include <QCoreApplication>
#include <QKeyEvent>
#include <vector>

namespace {

class KeyTimes : public QObject, QAbstractNativeEventFilter {
public:
    KeyTimes() : QObject{qApp} {
        qApp->installNativeEventFilter(this);
        qApp->installEventFilter(this);
        // By then Qt has handed on what it read, but for the keys that are nobody's.
        connect(QAbstractEventDispatcher::instance(), &QAbstractEventDispatcher::aboutToBlock, this,
                [this] { read_.clear(); });
    }

private:
    struct Press {
        quint32 key;
        DWORD time;
    };

    bool nativeEventFilter(const QByteArray&, void* event, qintptr*) override {
        const MSG& message = *static_cast<MSG*>(event);
        if (message.message == WM_KEYDOWN) read_.push_back({quint32(message.wParam), message.time});
        return false;
    }

    // Qt reads all keys that wait before it hands on the first.
    bool eventFilter(QObject* receiver, QEvent* event) override {
        if (event->type() != QEvent::KeyPress || !receiver->isWindowType()) return false;
        auto& key = static_cast<QKeyEvent&>(*event);
        const auto press = std::ranges::find(read_, key.nativeVirtualKey(), &Press::key);
        if (press == read_.end()) return false;
        key.setTimestamp(press->time);
        read_.erase(read_.begin(), press + 1);
        return false;
    }

    std::vector<Press> read_;
};

}  // namespace

void dateKeysWhenPressed() { new KeyTimes; }
