#pragma once

#include <QByteArray>
#include <QString>

// Writes the file whole or not at all; throws with the system's reason.
void saveFile(const QString& path, const QByteArray& content);
