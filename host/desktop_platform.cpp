#include "host/desktop_platform.h"

#include <QScreen>

void DesktopPlatform::startWindowing() {
    QApplication::setApplicationName("Tolvi");
    QApplication::setStyle("fusion");  // the systems' own styles paint menus in the system's colours
    application_ = std::make_unique<QApplication>(nameCount_, name_);
}

double DesktopPlatform::dpiAt(QPoint point) const {
    const QScreen* screen = QGuiApplication::screenAt(point);
    if (!screen) screen = QGuiApplication::primaryScreen();
    return screen->logicalDotsPerInch() * screen->devicePixelRatio();
}
