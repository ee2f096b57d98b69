#pragma once

#include <QStringList>

#include "engine/channels/channels.h"

class QWidget;

// The file manager with the files selected, all of one folder. Answers false when nothing shows them.
void showInFolder(QWidget& window, const QStringList& paths, const Reply& reply);
