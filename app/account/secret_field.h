#pragma once

#include "engine/views/field.h"

// The secret that opens an account today: four digits, or an old password for those who say so.
struct SecretField {
    QString codeLabel;
    TextControl control;
    QString error = {};
    bool takesFocus = false;
    std::function<void()> onChanged;
    std::function<void()> onFinished;  // after the fourth digit, or by Enter
    class State;
    static OpenedPart open();
};
