#pragma once

#include "engine/views/picture.h"

// A photo that a record names: its address is found, its place breathes while it is on its way, and an icon stands
// there when there is none.
struct NetworkPhoto {
    QString path;
    Fit fit = Fit::Cover;
    std::optional<double> width = {}, height = {};
    Corners radius = {};
    double decodeSize = 0;  // for a photo that will be enlarged
    QString emptyIcon = "image";
    QString spokenLabel = {};
    bool operator==(const NetworkPhoto&) const = default;
    View build(Context& context) const;
};
