#pragma once

#include <functional>
#include <QStringList>

class QWidget;

// Opens the file manager with the files selected. They lie in one folder.
void showInFolder(QWidget& window, const QStringList& paths, std::function<void(bool isShown)> done);
