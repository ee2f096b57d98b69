#include <QDesktopServices>
#include <QUrl>

#include "engine/channels/channel_names.h"
#include "host/plugins/channel_methods.h"
#include "host/plugins/plugins.h"

void answerLinks() {
    answerMethods(linksChannel, {{"open", [](const Json& arguments) {
                                      // An address may come from anybody's message, so those that would run or open
                                      // a file are refused.
                                      static const QStringList schemes{"https", "http", "tel", "mailto"};
                                      const QUrl address{arguments.at("address").get<QString>(), QUrl::StrictMode};
                                      return schemes.contains(address.scheme()) && QDesktopServices::openUrl(address);
                                  }}});
}
