#pragma once

#include "app/kit/form.h"

// Four digits: the secret code that opens an account.
struct CodeEntry {
    QString label;
    FormText control;
    QString help = {};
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

// A new code that nobody can see again: its sheet stays until the user says that it is noted.
struct CodeToNote {
    QString title, subtitle;
    View above = {};
    QString code;
    QString copiedText = {};  // with what else goes with it; none: it is only read out
};
Task<void> showCodeToNote(Context from, CodeToNote note);
