#pragma once

#include <QKeyEvent>

#include "engine/views/box.h"

// The role of a tappable part for screen readers. Choice: a field of a form, which opens to be chosen from. None:
// another part speaks for it.
enum class Role { Button, Link, Tab, CheckBox, Switch, Radio, MenuItem, ListItem, Choice, None };

// How a tappable part looks at this moment.
struct TapState {
    bool isHovered = false, isPressed = false, isFocused = false, isEnabled = true;
    bool operator==(const TapState&) const = default;
};

// The colours laid under a tappable part, unless it has a look of its own. They are provided from above.
struct TapTints {
    QColor hovered = {}, pressed = {};
    bool operator==(const TapTints&) const = default;
};

// Anything that can be tapped: with the mouse, or with Enter or Space when it has the focus. Where a form is done by
// Enter, that is so on what is checked, switched or already chosen, too. What is typed on a Choice opens it and goes on
// there. Without an action it is shown as disabled.
struct Tap {
    std::function<void()> onTap;
    std::function<void()> onLongPress = {};
    std::function<void()> onDoubleTap = {};
    QString spokenLabel = {};  // its own text when empty
    Role role = Role::Button;
    bool isSelected = false;                       // or checked; of a Choice: it is made
    bool hidesChildText = false;                   // only the label is spoken
    std::vector<SpokenAction> spokenActions = {};  // what else can be done with it, for screen readers
    bool takesFocus = true;
    QString tooltip = {};
    std::optional<TapTints> tints = {};  // instead of the provided ones
    Corners radius = {};                 // of the tints and of the focus line
    View child = {};
    std::function<View(const TapState&)> look = {};  // instead of a child, when the look depends on more
    static OpenedPart open();
};

// Shows a control as if it had the focus, which a field keeps meanwhile: a hit that a search has come to, say.
void showReached(QWidget& control, bool isReached);

// The line around the part that has the focus.
struct FocusLine {
    QColor color = {0, 120, 215};
    double width = 2;
    bool operator==(const FocusLine&) const = default;
};

// Keys that act wherever the focus is within this part, the innermost first.
struct Shortcuts {
    struct Entry {
        QKeySequence keys;
        std::function<void()> action;
    };
    std::vector<Entry> entries;
    View child;
    static OpenedPart open();
};

// Hears every key pressed within this part before the field or button that has the focus does, and before other
// watches within. When `takesKey` answers true, none of them sees the key. While no part has the focus, a watch
// hears all keys, unless a dialog covers it.
struct KeyWatch {
    std::function<bool(const QKeyEvent& key)> takesKey;
    View child;
    static OpenedPart open();
};

// A name for a part whose texts don't tell: for pictures and painted parts, or to replace what is within.
struct Spoken {
    QString label;
    bool hidesChildText = false;
    View child;
    static OpenedPart open();
};
