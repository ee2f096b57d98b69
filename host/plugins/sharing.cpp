#include <QClipboard>
#include <QDesktopServices>
#include <QDir>
#include <QGuiApplication>
#include <QMenu>
#include <QRegularExpression>
#include <QStandardPaths>
#include <QUrl>

#include "engine/channels/channel_names.h"
#include "engine/save_file.h"
#include "host/plugins/channel_methods.h"
#include "host/plugins/file_manager.h"
#include "host/plugins/plugins.h"

// A desktop has no share sheet of its own. A text goes to WhatsApp, a mail or the clipboard; files are saved among the
// downloads and shown there, ready to be dragged into a conversation or attached.

namespace {

void shareText(QWidget& window, const QString& text, const Reply& reply) {
    auto* targets = new QMenu{&window};
    targets->setAttribute(Qt::WA_DeleteOnClose);
    const auto isChosen = std::make_shared<bool>(false);
    const auto offer = [&](const QString& label, std::function<void()> share) {
        targets->addAction(label, [isChosen, share = std::move(share)] {
            *isChosen = true;
            share();
        });
    };
    const auto open = [&](const QString& address) {
        return [reply, url = QUrl{address + QUrl::toPercentEncoding(text)}] {
            answerOffLoop(reply, [url]() -> Json {
                if (!QDesktopServices::openUrl(url)) throw std::runtime_error{"no program took the text"};
                return true;
            });
        };
    };
    offer("Envoyer par WhatsApp", open("https://" TOLVI_WHATSAPP_HOST "/?text="));
    offer("Envoyer par e-mail", open("mailto:?body="));
    offer("Copier le texte", [reply, text] {
        QGuiApplication::clipboard()->setText(text);
        reply.success(true);
    });
    // This is queued, since a menu hides before the chosen action runs.
    const auto hidden = [isChosen, reply] {
        if (!*isChosen) reply.success(false);
    };
    QObject::connect(targets, &QMenu::aboutToHide, &window, hidden, Qt::QueuedConnection);
    targets->popup(QCursor::pos());
}

// The path for a file to be saved. Characters that no file name may hold are replaced. A file that is already there is
// kept: one with the same content is taken for the new one, beside any other the new one gets a number.
QString pathFor(const QDir& folder, QString name, const QByteArray& content) {
    static const QRegularExpression unfit{R"(^\.|[\\/:*?"<>|\x00-\x1f])"};
    const QFileInfo wanted{name.replace(unfit, "-")};
    const auto isFree = [&](const QString& path) {
        QFile file{path};
        return !file.exists() || (file.open(QFile::ReadOnly) && file.readAll() == content);
    };
    QString path = folder.filePath(wanted.fileName());
    for (int number = 2; !isFree(path); ++number)
        path = folder.filePath(
            QString("%1 (%2).%3").arg(wanted.completeBaseName(), QString::number(number), wanted.suffix()));
    return path;
}

void shareFiles(QWidget& window, const Json& files, const Reply& reply) {
    const QDir folder{QStandardPaths::writableLocation(QStandardPaths::DownloadLocation)};
    folder.mkpath(".");
    QStringList paths;
    for (const Json& file : files) {
        const auto content = file.at("content").get<QByteArray>();
        paths.append(pathFor(folder, file.at("name").get<QString>(), content));
        if (!QFile::exists(paths.last())) saveFile(paths.last(), content);
    }
    showInFolder(window, paths, [reply, folder](bool isShown) {
        if (isShown) return reply.success(true);
        answerOffLoop(reply, [folder] { return QDesktopServices::openUrl(QUrl::fromLocalFile(folder.path())); });
    });
}

}  // namespace

void answerSharing(QWidget& window) {
    answerMethods(sharingChannel, {{"share", [&window](const Json& arguments, const Reply& reply) {
                                        const Json& files = jsonAt(arguments, "files");
                                        if (files.empty())
                                            shareText(window, arguments.at("text").get<QString>(), reply);
                                        else
                                            shareFiles(window, files, reply);
                                    }}});
}
