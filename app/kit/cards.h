#pragma once

#include "engine/views/box.h"

// The frames that records and forms stand in.

struct BorderedCard {
    QString title = {}, subtitle = {};  // a heading of its own
    View trailing = {};                 // at the heading's end
    Insets padding = 16;
    QBrush fill = {};            // instead of the card colour
    QColor borderColor = {};     // stronger than the usual hairline
    bool isHighlighted = false;  // on a breath of the accent
    std::function<void()> onTap = {}, onLongPress = {};
    QString spokenLabel = {};
    bool hidesChildText = false;
    View child = {};
    View build(Context& context) const;
};

struct RowContent {
    QString title, subtitle = {};
    View trailing = {};
    View build(Context& context) const;
};

// The head of a page about a person or thing.
struct SubjectCard {
    View leading = {};
    QString title;
    QStringList facts = {};  // empty ones are left out
    QString otherwise = {};  // when there are none
    View trailing = {};
    View build(Context& context) const;
};

// A sale, a debt, a client, a member: on a card of its own, or flat within a list's frame.
struct RecordListRow {
    QString title, subtitle = {};
    QString amount = {};
    QColor amountColor = {};
    bool isCancelled = false;  // strikes the amount
    QString badge = {};
    QColor badgeColor = {};
    View leading = {}, trailing = {};
    std::function<void()> onTap = {};
    View build(Context& context) const;
};

// The frame around a list's rows provides it to them (see tiles.h).
struct RowLayout {
    bool isGrouped = false;
    Corners radius = {};  // of the row's tint, where the frame is round
    bool operator==(const RowLayout&) const = default;
};
