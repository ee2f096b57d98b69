/*
 * Hands addresses, text and files to the platform over two channels; a call or a WhatsApp chat is
 * only an address built from a normalized number and passed to openExternalUrl.
 */
#include "app/core/outside_links.h"

#include <QUrl>

#include "app/core/phone_numbers.h"
#include "engine/channels/channel_names.h"

Task<bool> openExternalUrl(QString address) {
    try {
        // An answer other than true counts as not opened, just as a ChannelFailure does.
        co_return co_await askPlatform(linksChannel, "open", {{"address", address}}) == true;
    } catch (const ChannelFailure&) {
        co_return false;
    }
}

Task<bool> callPhoneNumber(QString phone) { return openExternalUrl("tel:+" + normalizePhoneDigits(phone)); }

Task<bool> openWhatsAppChat(QString phone, QString message) {
    QString address = "https://" TOLVI_WHATSAPP_HOST "/" + normalizePhoneDigits(phone);
    // Encoding keeps an & or # in the message from cutting the text parameter short; the result is
    // plain ASCII, so fromLatin1 loses nothing.
    if (!message.isEmpty()) address += "?text=" + QString::fromLatin1(QUrl::toPercentEncoding(message));
    return openExternalUrl(address);
}

Task<bool> shareText(QString text) {
    try {
        co_await askPlatform(sharingChannel, "share", {{"text", text}});
        co_return true;
    } catch (const ChannelFailure&) {
        co_return false;
    }
}

Task<bool> shareFile(QString name, QByteArray content) {
    const Json file = {{"name", name}, {"content", content}};
    co_return co_await askPlatform(sharingChannel, "share", {{"files", Json::array({file})}}) == true;
}
