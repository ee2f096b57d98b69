#pragma once

#include <optional>

#include "engine/tasks.h"

// Texts in the system's key store, which survive the program. Fail with ChannelFailure.
Task<std::optional<QString>> readStoredText(QString key);
Task<void> writeStoredText(QString key, QString text);
Task<void> deleteStoredText(QString key);

// None as well when the key store fails.
Task<std::optional<QString>> storedTextOrNone(QString key);

// Writes the text, or deletes the key for none. Nobody waits for it; a failure only reaches the debug log.
void keepText(const QString& key, const std::optional<QString>& text);
