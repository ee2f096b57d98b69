#include <QDesktopServices>
#include <QUrl>

#include "engine/channels/channel_names.h"
#include "host/plugins/channel_methods.h"
#include "host/plugins/plugins.h"

void answerLinks() {
    answerMethods(linksChannel, {{"open", [](const Json& arguments, const Reply& reply) {
                                      // An address may come from anybody's message, so those that would run or open
                                      // a file are refused.
                                      static const QStringList schemes{"https", "http", "tel", "mailto"};
                                      const QUrl address{arguments.at("address").get<QString>(), QUrl::StrictMode};
                                      if (!schemes.contains(address.scheme())) return reply.success(false);
                                      // Windows waits until the other program has started.
                                      answerOffLoop(reply, [address] { return QDesktopServices::openUrl(address); });
                                  }}});
}
