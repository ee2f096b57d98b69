#include "host/session_end.h"

#include <QGuiApplication>
#include <QSessionManager>

#include "host/main_window.h"

// The question about what was typed comes before: once the session is over, nobody is there to answer it.
void holdSessionEnd(MainWindow& window) {
    const auto ask = [&window](QSessionManager& session) {
        if (!session.allowsInteraction()) return;
        if (!window.mayClose()) session.cancel();
        session.release();
    };
    QObject::connect(qApp, &QGuiApplication::commitDataRequest, &window, ask, Qt::DirectConnection);
}

// On Linux nothing closes several windows at once.
bool isAnyWindowHeld() { return false; }
