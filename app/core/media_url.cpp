/*
 * Rewrites the reference of a picture into an address that can be loaded, keeping only path and
 * query when the host is the service, a tunnel or a private address.
 */
#include "app/core/media_url.h"

#include <QRegularExpression>

#include "app/core/app_settings.h"

namespace {

bool isApiOrLocalHost(const QString& host) {
    static const QRegularExpression privateAddress{R"(^(127\.|10\.|192\.168\.|172\.(1[6-9]|2\d|3[01])\.))"};
    if (host == apiBaseUrl().host() || host == u"localhost" || host == u"::1") return true;
    for (const QString& domain : devTunnelDomains())
        if (host.endsWith(domain)) return true;
    return privateAddress.match(host).hasMatch();
}

// Both "/storage/a.jpg" and "a.jpg" become "/storage/a.jpg".
QString pathOnService(QString path) {
    while (path.startsWith('/')) path.remove(0, 1);
    return path.startsWith(u"storage/") ? '/' + path : "/storage/" + path;
}

}  // namespace

std::optional<QString> resolveMediaUrl(const std::optional<QString>& reference) {
    const QString text = reference.value_or(QString{}).trimmed();
    if (text.isEmpty()) return std::nullopt;
    const QUrl url{text};
    // Without scheme or host the text is taken as a path.
    if (url.scheme().isEmpty() || url.host().isEmpty()) return apiOrigin() + pathOnService(text);
    if (!isApiOrLocalHost(url.host().toLower())) return text;
    const QString query = url.hasQuery() ? '?' + url.query(QUrl::FullyEncoded) : QString{};
    return apiOrigin() + url.path(QUrl::FullyEncoded) + query;
}
