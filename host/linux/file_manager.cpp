#include "host/plugins/file_manager.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDesktopServices>
#include <QFileInfo>
#include <QUrl>
#include <QWidget>

namespace {

// False when nothing shows it; the files are there all the same.
void openFolder(const QString& folder, const Reply& reply) {
    reply.success(QDesktopServices::openUrl(QUrl::fromLocalFile(folder)));
}

}  // namespace

void showInFolder(QWidget& window, const QStringList& paths, const Reply& reply) {
    const QString folder = QFileInfo{paths.first()}.path();
    const QDBusConnection bus = QDBusConnection::sessionBus();
    if (!bus.isConnected()) return openFolder(folder, reply);
    QStringList addresses;
    for (const QString& path : paths) addresses.append(QUrl::fromLocalFile(path).toString(QUrl::FullyEncoded));
    auto question = QDBusMessage::createMethodCall("org.freedesktop.FileManager1", "/org/freedesktop/FileManager1",
                                                   "org.freedesktop.FileManager1", "ShowItems");
    question << addresses << QString{};
    auto* answer = new QDBusPendingCallWatcher{bus.asyncCall(question), &window};
    QObject::connect(answer, &QDBusPendingCallWatcher::finished, answer, [answer, reply, folder] {
        answer->deleteLater();
        if (answer->isError())
            openFolder(folder, reply);
        else
            reply.success(true);
    });
}
