#pragma once

#include <functional>
#include <optional>
#include <QString>

// Texts that the system keeps for its user, encrypted. Both answer at once or later, and `hasWorked` is false when
// there is no key store, or it stays locked.
void readKey(const QString& key, std::function<void(bool hasWorked, const std::optional<QString>& text)> done);
void writeKey(const QString& key, const std::optional<QString>& text, std::function<void(bool hasWorked)> done);
