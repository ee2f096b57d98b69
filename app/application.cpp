#include <QWidget>

#include "engine/channels/application_entry.h"

extern "C" QWidget* openApplication(const ApplicationStart& start) {
    auto* view = new QWidget{start.window};
    QMetaObject::invokeMethod(view, start.afterNextFrame, Qt::QueuedConnection);
    return view;
}
