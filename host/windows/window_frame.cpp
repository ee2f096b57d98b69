#include "host/window_frame.h"

#include <windows.h>

#include <dwmapi.h>
#include <shellapi.h>

#include <QAbstractNativeEventFilter>
#include <QCoreApplication>
#include <QWindow>

namespace {

bool hasHidingTaskbar(const RECT& screen, UINT edge) {
    APPBARDATA bar{};
    bar.cbSize = sizeof bar;
    bar.uEdge = edge;
    bar.rc = screen;
    return SHAppBarMessage(ABM_GETAUTOHIDEBAREX, &bar) != 0;
}

// The area that a maximised window fills. One line of it stays free for a taskbar that hides, which comes out nowhere
// else. Qt would also take a window that covers the whole screen for one in full-screen mode.
RECT freeAreaOf(HMONITOR screen) {
    MONITORINFO monitor{};
    monitor.cbSize = sizeof monitor;
    GetMonitorInfoW(screen, &monitor);
    RECT area = monitor.rcWork;
    if (!EqualRect(&area, &monitor.rcMonitor)) return area;
    if (hasHidingTaskbar(area, ABE_LEFT))
        ++area.left;
    else if (hasHidingTaskbar(area, ABE_TOP))
        ++area.top;
    else if (hasHidingTaskbar(area, ABE_RIGHT))
        --area.right;
    else
        --area.bottom;
    return area;
}

// Windows lines up and shadows only windows that have its frame. So this window has that frame, but without any width.
class HiddenFrame : public QObject, QAbstractNativeEventFilter {
public:
    explicit HiddenFrame(QWindow* window) : QObject{window}, window_{reinterpret_cast<HWND>(window->winId())} {
        qApp->installNativeEventFilter(this);
        SetWindowLongPtrW(window_, GWL_STYLE, GetWindowLongPtrW(window_, GWL_STYLE) | WS_CAPTION | WS_THICKFRAME);
        const MARGINS withShadow{0, 0, 0, 1};
        DwmExtendFrameIntoClientArea(window_, &withShadow);
        SetWindowPos(window_, nullptr, 0, 0, 0, 0,
                     SWP_FRAMECHANGED | SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
    }

private:
    bool nativeEventFilter(const QByteArray&, void* event, qintptr* result) override {
        const auto* message = static_cast<MSG*>(event);
        if (message->hwnd != window_) return false;
        if (message->message == WM_WINDOWPOSCHANGING && IsZoomed(window_))
            fitMaximised(*reinterpret_cast<WINDOWPOS*>(message->lParam));
        if (message->message != WM_NCCALCSIZE) return false;
        *result = 0;  // the content fills the whole window
        return true;
    }

    // The place that Windows proposes is right on the first of several screens only.
    void fitMaximised(WINDOWPOS& place) const {
        if (place.flags & SWP_NOSIZE) return;
        constexpr UINT isBeingMaximised = 0x8000;  // without this flag the window may be moving to another screen
        const RECT proposed{place.x, place.y, place.x + place.cx, place.y + place.cy};
        const RECT area =
            freeAreaOf(place.flags & isBeingMaximised ? MonitorFromWindow(window_, MONITOR_DEFAULTTONEAREST)
                                                      : MonitorFromRect(&proposed, MONITOR_DEFAULTTONEAREST));
        place.x = area.left;
        place.y = area.top;
        place.cx = area.right - area.left;
        place.cy = area.bottom - area.top;
    }

    HWND window_;
};

}  // namespace

void keepSystemFrame(QWindow* window) {
    if (window->flags() & Qt::FramelessWindowHint) new HiddenFrame{window};  // the window owns and deletes it
}
