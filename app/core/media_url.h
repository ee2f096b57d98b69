#pragma once

#include <optional>
#include <QString>

// The address a picture is loaded from. Records name pictures by a path on the service, or by an address that a
// developer's machine once wrote down; both lead to the service. Other addresses stay as they are.
std::optional<QString> resolveMediaUrl(const std::optional<QString>& reference);
