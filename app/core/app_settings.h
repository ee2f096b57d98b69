#pragma once

#include <QStringList>
#include <QUrl>

// Settings that the build decides.

// Where the service answers; the environment variable TOLVI_API_BASE_URL names another one.
QUrl apiBaseUrl();
QString apiOrigin();  // without the path: the base of every picture address

QString siteAddress();           // the web site, for links that people share
QString supportPhone();          // on WhatsApp
QStringList devTunnelDomains();  // ".one.example": developers publish their own service below these
QString appVersion();            // 1.0.36

// Where the program keeps files of its own.
QString supportFolder();
QString printingFolder();  // documents that other programs print, until the user signs out or the program starts again
