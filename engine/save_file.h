#pragma once

#include <memory>
#include <QByteArray>
#include <QString>

class QLockFile;

// Writes the file whole or not at all, with the folders that lead to it; throws with the system's reason. It reaches
// the disk before it replaces the old one.
void saveFile(const QString& path, const QByteArray& content);

// The same for what can be done without; false when it failed.
bool trySaveFile(const QString& path, const QByteArray& content);

// A folder with those that lead to it. What is made anew only the user can read. False when it can't be had.
bool makePrivateFolder(const QString& path);

// Or as good as full. To be asked before a lock is taken: under Windows one that doesn't fit is held until the program
// ends.
bool isDiskFull(const QString& folder);

// Keeps the program's other windows away until the last copy is gone; none while one of them does so. A full disk takes
// no lock, and keeps nobody away.
std::shared_ptr<QLockFile> lockFile(const QString& path);
