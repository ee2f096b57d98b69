#include "host/plugins/updates/installers.h"

#include <QDir>
#include <QNetworkReply>
#include <QRegularExpression>
#include <QTemporaryDir>

#include "host/plugins/channel_methods.h"
#include "host/plugins/updates/signature.h"

namespace {

constexpr int lineLimit = 60'000;  // milliseconds between two pieces

// An answer of the network as it comes, written to a file.
class Download : public QObject {
public:
    Download(QNetworkReply* answer, const QString& path, qint64 largest, std::function<void(QString failure)> done)
        : QObject{answer}, answer_{*answer}, file_{path}, largest_{largest} {
        isKept_ = file_.open(QFile::WriteOnly | QFile::NewOnly);
        connect(answer, &QNetworkReply::readyRead, this, [this] {
            if (!keepWhatCame()) answer_.abort();
        });
        connect(answer, &QNetworkReply::finished, this, [this, done = std::move(done)] {
            const bool isWhole = answer_.error() == QNetworkReply::NoError && keepWhatCame() && file_.flush();
            file_.close();
            answer_.deleteLater();
            done(isWhole ? QString{} : answer_.errorString() + ' ' + file_.errorString());
        });
    }

private:
    bool keepWhatCame() {
        const QByteArray piece = answer_.readAll();
        isKept_ = isKept_ && file_.pos() + piece.size() <= largest_ && file_.write(piece) == piece.size();
        return isKept_;
    }

    QNetworkReply& answer_;
    QFile file_;
    const qint64 largest_;
    bool isKept_;
};

// Makes a folder within this one. It is deleted at the end, with all that wasn't finished in it.
std::shared_ptr<QTemporaryDir> newTemporaryFolder(const QString& folder) {
    QDir{}.mkpath(folder);
    auto temporary = std::make_shared<QTemporaryDir>(folder + "/XXXXXX");
    if (!temporary->isValid()) throw std::runtime_error{temporary->errorString().toStdString()};
    return temporary;
}

}  // namespace

Installers::Installers(QString folder, Publisher publisher)
    : folder_{std::move(folder)}, publisher_{std::move(publisher)} {}

// The version comes from outside, so it is made sure that it leads to no other folder.
QString Installers::fileOf(const QString& version) const {
    static const QRegularExpression numbers{QRegularExpression::anchoredPattern(R"(\d+(\.\d+)*)")};
    if (!numbers.match(version).hasMatch()) throw std::runtime_error{"that is no version"};
    return folder_ + "/Tolvi-Setup-" + version + ".exe";
}

QStringList Installers::versions() const {
    static const QRegularExpression name{QRegularExpression::anchoredPattern(R"(Tolvi-Setup-(\d+\.\d+\.\d+)\.exe)")};
    QStringList versions;
    const QDir folder{folder_};
    for (const QFileInfo& entry : folder.entryInfoList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot)) {
        const bool isFolder = entry.isDir() && !entry.isSymLink();
        const auto match = name.match(entry.fileName());
        if (match.hasMatch() && !isFolder)
            versions << match.captured(1);
        else if (isFolder)
            QDir{entry.filePath()}.removeRecursively();
        else
            QFile::remove(entry.filePath());
    }
    return versions;
}

void Installers::forget(const QString& version) const { QFile::remove(fileOf(version)); }

void Installers::fetch(const QString& version, const QUrl& address, const Reply& reply) {
    const QString installer = fileOf(version);
    if (QFile::exists(installer)) return reply.success(true);
    if (address.scheme() != u"https") throw std::runtime_error{"installers come over HTTPS only"};
    const auto temporary = newTemporaryFolder(folder_);
    const QString file = temporary->filePath("installer");

    const auto keep = [temporary, file, installer, publisher = publisher_]() -> Json {
        return isSignedBy(publisher, file) && (QFile::rename(file, installer) || QFile::exists(installer));
    };
    QNetworkRequest request{address};
    request.setTransferTimeout(lineLimit);
    new Download{network_.get(request), file, largest, [reply, keep](const QString& failure) {
                     if (failure.isEmpty())
                         answerOffLoop(reply, keep);
                     else
                         reply.failure(notPossible, failure);
                 }};
}

void Installers::start(const QString& version, const Starter& starter) const {
    const QString installer = fileOf(version);
    const auto temporary = newTemporaryFolder(folder_);
    const QString copy = temporary->filePath(QFileInfo{installer}.fileName());
    if (!QFile::copy(installer, copy)) throw std::runtime_error{"the installer could not be read"};
    QFile::remove(installer);
    if (!isSignedBy(publisher_, copy)) throw std::runtime_error{"the installer is not the publisher's"};
    if (!starter(copy, {"/VERYSILENT", "/SUPPRESSMSGBOXES", "/NORESTART"}))
        throw std::runtime_error{"the installer did not start"};
    temporary->setAutoRemove(false);  // the installer still needs the copy; the next start of the program deletes it
}
