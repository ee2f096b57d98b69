#include "host/window_frame.h"

#include <windows.h>

#include <QAbstractNativeEventFilter>
#include <QCoreApplication>
#include <QWindow>

namespace {

// Windows does it for windows with its frame only. This one has it, without any width.
class HiddenFrame : public QObject, QAbstractNativeEventFilter {
public:
    explicit HiddenFrame(QWindow* window) : QObject{window}, window_{reinterpret_cast<HWND>(window->winId())} {
        qApp->installNativeEventFilter(this);
        SetWindowLongPtrW(window_, GWL_STYLE, GetWindowLongPtrW(window_, GWL_STYLE) | WS_CAPTION | WS_THICKFRAME);
        SetWindowPos(window_, nullptr, 0, 0, 0, 0,
                     SWP_FRAMECHANGED | SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
    }

private:
    bool nativeEventFilter(const QByteArray&, void* event, qintptr* result) override {
        const auto* message = static_cast<MSG*>(event);
        if (message->hwnd != window_ || message->message != WM_NCCALCSIZE || !message->wParam) return false;
        RECT& content = reinterpret_cast<NCCALCSIZE_PARAMS*>(message->lParam)->rgrc[0];
        MONITORINFO monitor{};
        monitor.cbSize = sizeof monitor;
        GetMonitorInfoW(MonitorFromWindow(window_, MONITOR_DEFAULTTONEAREST), &monitor);
        // A taskbar that hides comes out only where a line is free, and Qt takes a covered screen for full-screen mode.
        if (IsZoomed(window_) && EqualRect(&content, &monitor.rcMonitor)) --content.bottom;
        *result = 0;
        return true;
    }

    HWND window_;
};

}  // namespace

void keepSystemFrame(QWindow* window) {
    if (window->flags() & Qt::FramelessWindowHint) new HiddenFrame{window};  // goes with it
}
