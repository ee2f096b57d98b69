#include <QCoreApplication>
#include <QDir>
#include <QProcess>

#include "engine/channels/channel_names.h"
#include "host/plugins/channel_methods.h"
#include "host/plugins/plugins.h"
#include "host/plugins/updates/installers.h"
#include "host/session_end.h"

namespace {

QString versionIn(const Json& arguments) { return arguments.at("version").get<QString>(); }

bool startBeside(const QString& program, const QStringList& arguments) {
    return QProcess::startDetached(program, arguments);
}

// Hands the answer on, and ends the program once an installer has begun.
Reply endingWith(const Reply& reply) {
    return Reply{[reply](const Json& value, const std::optional<ChannelFailure>& failure) {
        reply(value, failure);
        if (value == true) QCoreApplication::exit(0);
    }};
}

}  // namespace

void answerChannels(QWidget&) {
    const auto installers =
        std::make_shared<Installers>(QDir::temp().filePath("Tolvi-mise-a-jour"), Publisher{TOLVI_PUBLISHER});
    answerMethods(updatesChannel,
                  {{"platform", [](const Json&) { return "windows"; }},
                   {"waiting",
                    [installers](const Json&) {
                        Json versions = Json::array();
                        for (const QString& version : installers->versions()) versions.push_back(version);
                        return versions;
                    }},
                   {"forget", [installers](const Json& arguments) { installers->forget(versionIn(arguments)); }},
                   {"fetch",
                    [installers](const Json& arguments, const Reply& reply) {
                        const QUrl address{arguments.at("address").get<QString>(), QUrl::StrictMode};
                        installers->fetch(versionIn(arguments), address, reply);
                    }},
                   {"start", [installers](const Json& arguments, const Reply& reply) {
                        answerOffLoop(endingWith(reply), [installers, version = versionIn(arguments)]() -> Json {
                            if (isAnyWindowHeld()) return false;
                            installers->start(version, startBeside);
                            return true;
                        });
                    }}});
}
