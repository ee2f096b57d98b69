#pragma once

#include <QColor>

#include "engine/views/view.h"

class QPainter;

// A line drawing in the colour of the text around it. The names are those of the files in assets/icons.
struct Icon {
    QString name;
    double size = 16;
    QColor color = {};
    bool operator==(const Icon&) const = default;
    static OpenedPart open();
};

// A turning ring: something is on its way.
struct Spinner {
    double size = 20;
    QColor color = {};
    bool operator==(const Spinner&) const = default;
    static OpenedPart open();
};

void paintIcon(QPainter& painter, const QRectF& bounds, const QString& name, const QColor& color);
