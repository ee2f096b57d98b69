#include "host/plugins/file_manager.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QUrl>
#include <QWidget>

void showInFolder(QWidget& window, const QStringList& paths, std::function<void(bool)> done) {
    const QDBusConnection bus = QDBusConnection::sessionBus();
    if (!bus.isConnected()) return done(false);
    QStringList addresses;
    for (const QString& path : paths) addresses.append(QUrl::fromLocalFile(path).toString(QUrl::FullyEncoded));
    auto question = QDBusMessage::createMethodCall("org.freedesktop.FileManager1", "/org/freedesktop/FileManager1",
                                                   "org.freedesktop.FileManager1", "ShowItems");
    question << addresses << QString{};
    auto* answer = new QDBusPendingCallWatcher{bus.asyncCall(question), &window};
    QObject::connect(answer, &QDBusPendingCallWatcher::finished, answer, [answer, done = std::move(done)] {
        answer->deleteLater();
        done(!answer->isError());
    });
}
