#pragma once

#include "engine/views/box.h"

// Placeholders for content that is on its way, in the shape of that content.

// One of several parts that come one after the other.
struct StaggeredEntrance {
    int index = 0;
    View child;
    View build(Context& context) const;
};

// A block that breathes. It takes the room there is in a direction given as 0.
struct PulsingPlaceholder {
    double width = 0, height = 0;
    Corners radius = 8;
    bool operator==(const PulsingPlaceholder&) const = default;
    static OpenedPart open();
};

// While the assistant prepares its answer.
struct AssistantTypingIndicator {
    class State;
    static OpenedPart open();
};

// Records in rows of two lines.
struct ListSkeleton {
    int rows = 6;
    bool operator==(const ListSkeleton&) const = default;
    View build(Context& context) const;
};

// An outlined card, in place of figures or a chart.
struct CardSkeleton {
    double height = 0;
    bool operator==(const CardSkeleton&) const = default;
    View build(Context& context) const;
};

// Cards of listings, beside and below each other.
struct ListingGridSkeleton {
    int rows = 2;
    bool operator==(const ListingGridSkeleton&) const = default;
    View build(Context& context) const;
};
struct ListingCardSkeleton {
    View build(Context& context) const;
};
