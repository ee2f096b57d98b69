#pragma once

#include "app/kit/form.h"

// The secret that opens an account today: four digits, or an old password for those who say so.
struct SecretField {
    QString codeLabel;
    QString passwordLabel = "Ancien mot de passe";
    FormText control;
    QString help = {};
    bool takesFocus = false;
    std::function<void(bool isPassword)> onKindChanged = {};
    std::function<void()> onFinished;  // after the fourth digit, or by Enter
    class State;
    static OpenedPart open();
};
