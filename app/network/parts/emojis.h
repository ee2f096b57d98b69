#pragma once

#include "engine/views/field.h"

// The emojis of a list, parted by blanks, that this computer can draw.
QStringList emojisHere(const Context& context, const QString& list);

struct EmojiTile {
    QString emoji;
    std::function<void()> onTap;
    View build(Context& context) const;
};

// At the end of a field: a few emojis of the trade, put in where its caret is.
struct QuickEmojiButton {
    TextControl text;
    View build(Context& context) const;
};
