#pragma once

#include "engine/views/box.h"

class ScrollPart;

// Reads and moves the offset of a Scroll, for the state that keeps it.
class ScrollControl {
public:
    double offset() const;
    double end() const;  // the largest offset
    void jumpTo(double offset) const;
    void jumpTo(const Context& part) const;  // until the part is in sight
    void glideTo(double offset, Millis time = 350ms) const;
    void glideToTop(const Context& part) const;  // until the part stands at the top

private:
    std::optional<QRectF> areaOf(const Context& part) const;  // none while it isn't there

    friend ScrollPart;
    std::shared_ptr<ScrollPart*> part_ = std::make_shared<ScrollPart*>(nullptr);
};

// A window onto a child that is longer than the room there is.
struct Scroll {
    Qt::Orientation direction = Qt::Vertical;
    std::optional<ScrollControl> control = {};
    std::function<void()> onNearEnd = {};  // at each step, and when the length changes
    std::function<void(double offset)> onScroll = {};
    bool startsAtEnd = false;  // and stays there while it is at the end
    Border cut = {};           // a line along those of its edges where the child goes on
    View child;
    static OpenedPart open();
};

// A column of many rows, within a Scroll: only those in sight are built, and their state goes when they are scrolled
// away. Rows are told apart by index, or by their own keys: what is in sight then stays there when others are added
// before it.
struct LazyColumn {
    int count = 0;
    double gap = 0;
    double usualHeight = 48;  // until a row has been measured
    std::function<View(int index)> row;
    static OpenedPart open();
};

// Provided around rows: what they were asked for by. As long as it is the same, a row that goes from a LazyColumn keeps
// its place, faded and out of reach, until the pointer has left the others. Whoever clicks there again hits none of
// them.
struct RowsAsked {
    int number = 0;  // without one they go at once
    bool operator==(const RowsAsked&) const = default;
};

// Within a Scroll: the head stays at the top for as long as the body below it is in sight.
struct StickyHeader {
    View head, body;
    static OpenedPart open();
};

// Told by what floats over the lower edge of a page: its end scrolls clear of it, as does what gets the focus.
struct CoveredBelow {
    double height = 0;
    bool operator==(const CoveredBelow&) const = default;
};

struct ScrollBarLook {
    QColor color = {0, 0, 0, 60};
    bool operator==(const ScrollBarLook&) const = default;
};

// Scrolls whatever lies around a part until it is in sight.
void reveal(const Part& part);
