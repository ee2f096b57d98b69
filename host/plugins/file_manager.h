#pragma once

#include <functional>
#include <QStringList>

class QWidget;

// The file manager with the files selected, all of one folder.
void showInFolder(QWidget& window, const QStringList& paths, std::function<void(bool isShown)> done);
