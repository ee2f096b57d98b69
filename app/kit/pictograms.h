#pragma once

#include "engine/views/view.h"

class QPainter;

// Line drawings of what a phone shop sells, light on a coloured ground.

enum class PictogramKind { Telephone, Tablette, Montre, Casque, Ecouteurs, Batterie, CarteSim, Puce, Chargeur, Carton };

struct PictogramBox {
    PictogramKind kind;
    double width = 48;
    bool operator==(const PictogramBox&) const = default;
    View build(Context& context) const;
};

double pictogramRatio(PictogramKind kind);  // height to width
void paintPictogram(QPainter& painter, const QRectF& bounds, PictogramKind kind);
