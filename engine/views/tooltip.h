#pragma once

#include "engine/views/box.h"
#include "engine/views/text.h"

// Shows a few words beside a part, until the pointer leaves it or something is pressed.
void showTooltip(const Context& part, const QString& text);

struct TooltipLook {
    TextStyle text = {.size = 12, .color = Qt::white};
    QColor fill = {40, 40, 40};
    Corners radius = 6;
    bool operator==(const TooltipLook&) const = default;
};
