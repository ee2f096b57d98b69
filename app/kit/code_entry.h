#pragma once

#include "engine/views/field.h"

// Four digits: the secret code that opens an account.
struct CodeEntry {
    QString label;
    TextControl control;
    QString help = {}, error = {};
    bool takesFocus = false;
    std::function<void(const QString& code)> onChanged = {};
    std::function<void(const QString& code)> onCompleted = {};  // the fourth digit was typed
    class State;
    static OpenedPart open();
};

// A code to read out or to copy.
struct CodeBoxes {
    QString code;
    bool operator==(const CodeBoxes&) const = default;
    View build(Context& context) const;
};
