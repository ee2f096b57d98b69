#pragma once

#include "engine/views/box.h"
#include "engine/views/picture_source.h"

enum class Fit { Cover, Contain };  // cut to fill the area, or whole within it

// A photo of the network or of this computer. Where its size is left open, it keeps its own shape and is as large as
// there is room. Until it is there, the placeholder is shown; then it eases in.
struct Picture {
    QString address;
    Fit fit = Fit::Cover;
    double decodeSize = 0;  // logical pixels, for a photo that will be enlarged: 0 is the size it is shown at
    Corners radius = {};
    View placeholder = {};
    View failure = {};  // without an address, or when there is no photo to be had; the placeholder stays otherwise
    QString spokenLabel = {};
    static OpenedPart open();
};
