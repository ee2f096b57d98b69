#pragma once

#include <functional>
#include <QByteArrayList>
#include <QStringList>

#include "engine/channels/application_entry.h"

class Platform;

// Runs the program from its start to the closing of its window and gives the exit code: 0 after a normal close, 1 when
// the application could not open its view.
using ApplicationOpener = std::function<QWidget*(const ApplicationStart&)>;
int runProgram(Platform& platform, const ApplicationOpener& openApplication);

// The arguments after the program's name. One that is no UTF-8 becomes an empty text.
QStringList argumentTexts(const QByteArrayList& commandLine);

// The folder beside the program with the libraries it loads.
QString dataFolder();

// Loads the application library app.so from there and calls its entry function. The user is told when it is missing.
QWidget* openApplicationLibrary(const ApplicationStart& start);
