#pragma once

#include "engine/views/view.h"

// How parts share room. None of these is a widget. Sizes are logical pixels.

enum class Along { Start, Center, End, Spread };              // what a row or column does with room left over
enum class Across { Start, Center, End, Stretch, Baseline };  // and with children of different sizes

// Side by side. It is as wide as its children need, or as wide as it can when it spreads them or one of them expands.
// Stretch makes all as tall as the tallest.
struct Row {
    double gap = 0;
    Along along = Along::Start;
    Across across = Across::Center;
    std::vector<View> children;
    static OpenedPart open();
};

// One below the other. Stretch makes all as wide as the column can be.
struct Column {
    double gap = 0;
    Along along = Along::Start;
    Across across = Across::Stretch;
    std::vector<View> children;
    static OpenedPart open();
};

// In a row or column: a child that takes its share of the room that the others leave.
struct Expanded {
    View child;
    double share = 1;
    static OpenedPart open();
};

// In a row or column: a child that gives way when there isn't room for all. The lowest priority gives way first; texts
// end with "…" then.
struct Shrinking {
    View child;
    int priority = 0;
    static OpenedPart open();
};

// Side by side like a Row, and on further rows when one is full.
struct Wrap {
    double gap = 0;
    double rowGap = 0;
    Along along = Along::Start;
    Across across = Across::Center;
    std::vector<View> children;
    static OpenedPart open();
};

// Equal columns: as many as fit with `tileWidth` each, up to `columns`; or just so many, without a width. All tiles of
// a row are as tall as its tallest.
struct Grid {
    double tileWidth = 0;
    int columns = 0;
    double gap = 0;
    double rowGap = 0;
    std::vector<View> children;
    static OpenedPart open();
};

// One above the other, later ones on top. It is as large as its largest child that isn't pinned.
struct Stack {
    std::vector<View> children;
    static OpenedPart open();
};

// In Stack: a child that keeps its distance from the edges named. With a negative distance it hangs outside.
struct Pinned {
    std::optional<double> left = {}, top = {}, right = {}, bottom = {};
    View child;
    static OpenedPart open();
};

// Stands somewhere within all the room there is: 0 is the left or top edge, 1 the right or bottom.
struct Aligned {
    double x = 0.5, y = 0.5;
    View child;
    static OpenedPart open();
};

// As wide as it can be, `ratio` times as wide as high.
struct AspectRatio {
    double ratio = 1;
    View child;
    static OpenedPart open();
};

// For content that depends on the room there is: `build` is told of it.
struct Measured {
    std::function<View(Context&, QSizeF available)> build;
    static OpenedPart open();
};

// A part that can be hidden without losing its widgets and state. It takes no room then, and builds nothing. One that
// sleeps builds nothing either, but is still seen.
struct Kept {
    bool isHidden = false, isAsleep = isHidden;
    View child;
    static OpenedPart open();
};
