#pragma once

#include <QNetworkAccessManager>
#include <QUrl>

#include "engine/channels/channels.h"
#include "host/plugins/updates/signature.h"

// Installers of newer versions, in a folder of their own. One is there whole or not at all, and none is started that
// isn't signed by the publisher.
class Installers {
public:
    Installers(QString folder, Publisher publisher);

    QStringList versions() const;  // deletes whatever else lies in the folder
    void forget(const QString& version) const;

    // Downloads one that isn't there yet. Answers whether it is there now: one that is not the publisher's isn't kept.
    void fetch(const QString& version, const QUrl& address, const Reply& reply);

    // Starts a copy that nobody else writes to, once that is proved to be the publisher's. An installer is started once
    // only, so that one which fails doesn't come before the program again and again. Takes a moment, and fails with the
    // reason.
    using Starter = std::function<bool(const QString& program, const QStringList& arguments)>;
    void start(const QString& version, const Starter& starter) const;

    qint64 largest = 500 << 20;

private:
    QString fileOf(const QString& version) const;

    QString folder_;
    Publisher publisher_;
    QNetworkAccessManager network_;
};
