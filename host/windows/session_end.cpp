#include "host/session_end.h"

#include <windows.h>

#include <QAbstractNativeEventFilter>
#include <QCoreApplication>

#include "host/main_window.h"

namespace {

// One window of the program asks another by this message.
UINT isHeldMessage() {
    static const UINT message = RegisterWindowMessageW(L"Tolvi.isHeld");
    return message;
}

// Windows covers the screen while it waits for programs, so they ask nothing then: it shows their reason, and lets the
// user go back to them.
class SessionEnd : public QObject, QAbstractNativeEventFilter {
public:
    explicit SessionEnd(MainWindow& window) : QObject{&window}, window_{window} {
        qApp->installNativeEventFilter(this);
    }

private:
    bool nativeEventFilter(const QByteArray&, void* event, qintptr* result) override {
        const UINT message = static_cast<MSG*>(event)->message;
        if (message == isHeldMessage()) {
            *result = window_.isHeld();
            return true;
        }
        if (message != WM_QUERYENDSESSION) return false;
        const auto own = reinterpret_cast<HWND>(window_.winId());
        ShutdownBlockReasonDestroy(own);
        if (!window_.isHeld()) return false;
        ShutdownBlockReasonCreate(own, L"Une vente ou une saisie n’est pas terminée. Annulez pour la retrouver.");
        *result = FALSE;
        return true;
    }

    MainWindow& window_;
};

}  // namespace

void holdSessionEnd(MainWindow& window) { new SessionEnd{window}; }

bool isAnyWindowHeld() {
    constexpr UINT patience = 2000;  // milliseconds
    HWND window = nullptr;
    while ((window = FindWindowExW(nullptr, window, nullptr, L"Tolvi"))) {
        DWORD_PTR isHeld = FALSE;  // other programs' windows of that name say so too
        if (SendMessageTimeoutW(window, isHeldMessage(), 0, 0, SMTO_ABORTIFHUNG, patience, &isHeld) && isHeld)
            return true;
    }
    return false;
}
