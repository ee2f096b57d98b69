/*
 * Hands out the values compiled in as Qt strings and addresses; of these, only the service address
 * can be replaced at run time.
 */
#include "app/core/app_settings.h"

#include <QStandardPaths>

QUrl apiBaseUrl() { return QUrl{qEnvironmentVariable("TOLVI_API_BASE_URL", TOLVI_API_BASE_URL)}; }

QString apiOrigin() {
    return apiBaseUrl().toString(QUrl::RemoveUserInfo | QUrl::RemovePath | QUrl::RemoveQuery | QUrl::RemoveFragment);
}

QString siteAddress() { return TOLVI_SITE_ADDRESS; }

QString supportPhone() { return TOLVI_SUPPORT_PHONE; }

// Skipping empty parts turns an empty setting into an empty list, not into one empty domain.
QStringList devTunnelDomains() { return QString{TOLVI_DEV_TUNNEL_DOMAINS}.split(' ', Qt::SkipEmptyParts); }

QString appVersion() { return TOLVI_VERSION; }

QString supportFolder() { return QStandardPaths::writableLocation(QStandardPaths::AppDataLocation); }

QString printingFolder() { return supportFolder() + "/impression"; }
