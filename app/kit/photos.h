#pragma once

#include "engine/views/picture.h"

// A photo by the path in a record. A pulsing block stands for it while it is loaded, an icon when there is none.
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
