#include "host/plugins/plugins.h"

#include <QDebug>
#include <QLibrary>

#include "engine/channels/channel_names.h"
#include "engine/channels/channels.h"
#include "host/main_window.h"
#include "host/platform.h"
#include "host/program.h"

namespace {

void answerOnFirstUse(const QString& plugin, const QStringList& channels, QWidget& window) {
    const auto load = [plugin, channels, &window] {
        for (const QString& channel : channels) answerChannel(channel, {});
        QLibrary library{dataFolder() + plugin + ".so"};
        if (const auto answer = reinterpret_cast<decltype(&answerChannels)>(library.resolve("answerChannels")))
            answer(window);
        else
            qCritical().noquote() << library.errorString();
    };
    for (const QString& channel : channels)
        answerChannel(channel, [load, channel](const QString& method, const Json& arguments, const Reply& reply) {
            load();
            callChannel(channel, method, arguments, reply);
        });
}

}  // namespace

Plugins::Plugins(MainWindow& window, const Platform& platform) {
    answerFiles(window);
    answerNotifications(window);
    answerOnFirstUse("key_store", {keyStoreChannel}, window);
    answerOnFirstUse("printing", {printingChannel}, window);
    answerOnFirstUse("sound", {recordingChannel, playingChannel}, window);
    if (platform.takesInstallers()) answerOnFirstUse("updates", {updatesChannel}, window);
    answerScreen(window);
    answerSharing(window);
    answerLinks();
    answerWindow(window);
}

Plugins::~Plugins() {
    for (const char* channel :
         {filesChannel, notificationsChannel, keyStoreChannel, printingChannel, recordingChannel, playingChannel,
          updatesChannel, screenChannel, sharingChannel, linksChannel, windowChannel})
        answerChannel(channel, {});
}
