#include "host/window_frame.h"

#include <windows.h>

#include <dwmapi.h>
#include <shellapi.h>
#include <windowsx.h>

#include <QAbstractNativeEventFilter>
#include <QCoreApplication>
#include <QWidget>
#include <QWindow>

#include "engine/channels/channel_names.h"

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
        const MSG& message = *static_cast<MSG*>(event);
        if (message.hwnd != window_) return false;
        LRESULT answer = 0;
        switch (message.message) {
            case WM_WINDOWPOSCHANGING:
                if (IsZoomed(window_)) fitMaximised(*reinterpret_cast<WINDOWPOS*>(message.lParam));
                return false;
            case WM_NCCALCSIZE: break;  // the content fills the whole window
            case WM_NCHITTEST:
                answer = partUnderPointer();
                if (answer == HTCLIENT) return false;
                break;
            case WM_NCMOUSEMOVE:
            case WM_NCLBUTTONDOWN:
            case WM_NCLBUTTONDBLCLK:
                if (message.wParam != HTMAXBUTTON) return false;
                passToContent(message);
                break;
            case WM_NCRBUTTONDOWN:
            case WM_NCRBUTTONUP:
                if (message.wParam != HTCAPTION) return false;
                if (message.message == WM_NCRBUTTONUP) openMenu(message.lParam);
                break;
            case WM_NCMOUSELEAVE: SendMessageW(window_, WM_MOUSELEAVE, 0, 0); return false;
            case WM_MOUSELEAVE:
                if (partUnderPointer() != HTMAXBUTTON) return false;
                break;
            default: return false;
        }
        if (result) *result = answer;
        return true;
    }

    // The system moves the window by its title bar, and offers layouts at the maximise button.
    LRESULT partUnderPointer() const {
        const QWidget* content = QWidget::find(WId(window_));
        if (!content) return HTCLIENT;
        const QPoint at = content->mapFromGlobal(QCursor::pos());
        constexpr int edge = resizingEdge;
        if (!IsZoomed(window_) && !content->rect().adjusted(edge, edge, -edge, -edge).contains(at)) return HTCLIENT;
        const QWidget* part = content->childAt(at);
        const QString name = part ? part->objectName() : QString{};
        return name == titleBarName ? HTCAPTION : name == maximiseButtonName ? HTMAXBUTTON : HTCLIENT;
    }

    // Windows opens the window's menu by itself only where it has drawn the title bar.
    void openMenu(LPARAM at) const {
        const HMENU menu = GetSystemMenu(window_, FALSE);
        EnableMenuItem(menu, SC_RESTORE, IsZoomed(window_) ? MF_ENABLED : MF_GRAYED);
        for (const UINT whenRestored : {SC_MOVE, SC_SIZE, SC_MAXIMIZE})
            EnableMenuItem(menu, whenRestored, IsZoomed(window_) ? MF_GRAYED : MF_ENABLED);
        const int x = GET_X_LPARAM(at), y = GET_Y_LPARAM(at);
        const int chosen = TrackPopupMenu(menu, TPM_RETURNCMD, x, y, 0, window_, nullptr);
        if (chosen) PostMessageW(window_, WM_SYSCOMMAND, WPARAM(chosen), 0);
    }

    // The button that the system watches over still looks and acts as all others do.
    void passToContent(const MSG& message) const {
        POINT at{GET_X_LPARAM(message.lParam), GET_Y_LPARAM(message.lParam)};
        ScreenToClient(window_, &at);
        const WPARAM pressed = message.message == WM_NCMOUSEMOVE ? 0 : MK_LBUTTON;
        SendMessageW(window_, message.message - WM_NCMOUSEMOVE + WM_MOUSEMOVE, pressed, MAKELPARAM(at.x, at.y));
        TRACKMOUSEEVENT leaving{sizeof leaving, TME_LEAVE | TME_NONCLIENT, window_, 0};
        TrackMouseEvent(&leaving);
    }

    // The area that Windows proposes is right on the first of several screens only.
    void fitMaximised(WINDOWPOS& position) const {
        if (position.flags & SWP_NOSIZE) return;
        constexpr UINT isBeingMaximised = 0x8000;  // without this flag the window may be moving to another screen
        const RECT proposed{position.x, position.y, position.x + position.cx, position.y + position.cy};
        const RECT area =
            freeAreaOf(position.flags & isBeingMaximised ? MonitorFromWindow(window_, MONITOR_DEFAULTTONEAREST)
                                                         : MonitorFromRect(&proposed, MONITOR_DEFAULTTONEAREST));
        position.x = area.left;
        position.y = area.top;
        position.cx = area.right - area.left;
        position.cy = area.bottom - area.top;
    }

    HWND window_;
};

}  // namespace

void keepSystemFrame(QWindow* window) {
    if (window->flags() & Qt::FramelessWindowHint) new HiddenFrame{window};  // the window owns and deletes it
}

void colourSystemFrame(QWindow* window, bool isDark) {
    constexpr DWORD darkMode = 20;  // DWMWA_USE_IMMERSIVE_DARK_MODE, which the compiler's headers lack
    const BOOL isOn = isDark;
    DwmSetWindowAttribute(reinterpret_cast<HWND>(window->winId()), darkMode, &isOn, sizeof isOn);
}
