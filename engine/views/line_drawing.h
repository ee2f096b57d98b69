#pragma once

#include <QByteArray>

class QColor;
class QPainter;

// Draws an icon of assets/icons in one colour. It takes the shapes that such files use, 24 units wide and high, and no
// other SVG.
void paintLineDrawing(QPainter& painter, const QByteArray& svg, const QColor& color);
