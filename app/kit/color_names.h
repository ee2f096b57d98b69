#pragma once

#include <optional>
#include <QColor>

// The colour a device is sold in, from its French or its maker's name: whole, or by its first known word.
std::optional<QColor> colorFromName(const QString& name);
