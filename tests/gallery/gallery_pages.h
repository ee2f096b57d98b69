#pragma once

#include "engine/views/view.h"

// The gallery's pages, in the order of its tabs.
using GalleryPages = std::vector<std::pair<QString, View>>;
GalleryPages formPages();
