#pragma once

#include <functional>
#include <QString>

// The content of a field at one moment. The selection lies between the anchor and the caret.
struct TextValue {
    QString text;
    int anchor = 0, caret = 0;

    static TextValue endingIn(const QString& text) { return {text, int(text.size()), int(text.size())}; }
    bool hasSelection() const { return anchor != caret; }
    void replace(int at, int length, const QString& with);  // anchor and caret stay after the same letter
    void replaceSelection(const QString& with);             // the caret comes after it
    bool operator==(const TextValue&) const = default;
};

// Has a say in every edit made by hand: sees the text before and after it, and returns what the field shall hold. A
// field's formatters work one after the other.
using TextFormatter = std::function<TextValue(const TextValue& before, TextValue now)>;

// Rewrites a text letter by letter; anchor and caret stay between the same letters.
TextValue rewrite(const TextValue& value, const std::function<QString(int at)>& letter);

TextFormatter keepOnly(std::function<bool(QChar)> isAllowed);
TextFormatter keepDigits();
TextFormatter atMost(int length);  // what doesn't fit is refused; what was there stays
