#include <QScreen>
#include <QWidget>

#include "engine/channels/channel_names.h"
#include "host/plugins/channel_methods.h"
#include "host/plugins/plugins.h"

void answerScreen(QWidget& window) {
    answerMethods(screenChannel, {{"current", [&window](const Json&) {
                                       const QScreen* screen = window.screen();
                                       return Json{{"width", screen->geometry().width()},
                                                   {"height", screen->geometry().height()},
                                                   {"scale", screen->devicePixelRatio()}};
                                   }}});
}
