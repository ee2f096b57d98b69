#include "host/plugins/notifier.h"

#include <windows.h>

#include <shellapi.h>

#include <deque>
#include <QAbstractNativeEventFilter>
#include <QCoreApplication>
#include <QTimer>
#include <QWidget>

namespace {

using namespace std::chrono_literals;

constexpr UINT iconSays = WM_APP + 1;

template <size_t room>
void put(const QString& text, wchar_t (&buffer)[room]) {
    buffer[text.left(room - 1).toWCharArray(buffer)] = 0;
}

// Windows shows a notification at an icon beside its clock. One icon stands there until all notifications were followed
// or dismissed. They come one after the other, as Windows doesn't tell which of them was clicked.
class TrayNotifier : public Notifier, QAbstractNativeEventFilter {
public:
    explicit TrayNotifier(QWidget& window) : window_{window} {
        qApp->installNativeEventFilter(this);
        untilUserIsBack_.callOnTimeout([this] {
            if (!isUserThere()) return;
            order(NIM_DELETE);
            showFirst();
        });
    }
    ~TrayNotifier() override { hideAll(); }

    void show(const Json& notification) override {
        waiting_.push_back(notification);
        if (waiting_.size() == 1) showFirst();
    }

    void hideAll() override {
        waiting_.clear();
        untilUserIsBack_.stop();
        order(NIM_DELETE);
    }

private:
    bool nativeEventFilter(const QByteArray&, void* event, qintptr*) override {
        const MSG& message = *static_cast<MSG*>(event);
        if (message.message != iconSays || waiting_.empty()) return false;
        switch (LOWORD(message.lParam)) {
            case NIN_BALLOONUSERCLICK:
            case NIN_SELECT:
            case NIN_KEYSELECT: returnTo(window_, takeFirst()); break;
            case NIN_BALLOONTIMEOUT:  // also when it was closed
                isUserThere() ? void(takeFirst()) : untilUserIsBack_.start(5s);
                break;
            default: break;
        }
        return true;
    }

    Json takeFirst() {
        const Json notification = waiting_.front();
        waiting_.pop_front();
        untilUserIsBack_.stop();
        order(NIM_DELETE);
        if (!waiting_.empty()) showFirst();
        return notification;
    }

    void showFirst() {
        untilUserIsBack_.stop();
        order(NIM_ADD);
        order(NIM_SETVERSION);
    }

    void order(DWORD what) const {
        const Json notification = waiting_.empty() ? Json{} : waiting_.front();
        NOTIFYICONDATAW icon{.cbSize = sizeof icon, .hWnd = reinterpret_cast<HWND>(window_.winId())};
        icon.uFlags = NIF_MESSAGE | NIF_ICON | NIF_TIP | NIF_SHOWTIP | NIF_INFO;
        icon.uCallbackMessage = iconSays;
        icon.uVersion = NOTIFYICON_VERSION_4;
        icon.hIcon = LoadIconW(GetModuleHandleW(nullptr), MAKEINTRESOURCEW(101));
        icon.dwInfoFlags = NIIF_USER | NIIF_LARGE_ICON;
        put(jsonText(jsonAt(notification, "title")), icon.szTip);
        put(jsonText(jsonAt(notification, "title")), icon.szInfoTitle);
        put(jsonText(jsonAt(notification, "text")), icon.szInfo);
        Shell_NotifyIconW(what, &icon);
    }

    // A notification that nobody has seen keeps its icon, and is shown again once somebody is there.
    static bool isUserThere() {
        constexpr DWORD aMoment = 30'000;
        LASTINPUTINFO last{sizeof last};
        return GetLastInputInfo(&last) && GetTickCount() - last.dwTime < aMoment;
    }

    QWidget& window_;
    std::deque<Json> waiting_;
    QTimer untilUserIsBack_;
};

}  // namespace

std::unique_ptr<Notifier> newNotifier(QWidget& window) { return std::make_unique<TrayNotifier>(window); }
