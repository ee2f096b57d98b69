#pragma once

#include <QByteArray>
#include <QString>

// Writes the file whole or not at all, with the folders that lead to it; throws with the system's reason. It reaches
// the disk before it replaces the old one.
void saveFile(const QString& path, const QByteArray& content);

// The same for what can be done without; false when it failed.
bool trySaveFile(const QString& path, const QByteArray& content);

// A folder with those that lead to it. What is made anew only the user can read. False when it can't be had.
bool makePrivateFolder(const QString& path);
