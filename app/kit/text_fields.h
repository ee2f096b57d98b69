#pragma once

#include "app/kit/currency.h"
#include "app/kit/form.h"

// Fields for texts and amounts. An error replaces the help, or else stands in the gap of 24 to the next
// field, so that nothing moves when it comes.

struct LabelledTextField {
    QString label;
    FormText control;
    QString hint = {}, help = {}, error = {};
    std::vector<TextFormatter> formatters = {};
    bool isSecret = false;  // with an eye to show it
    bool isEnabled = true;
    bool takesFocus = false;
    int lines = 1;  // grows with its text from there, unless it is one
    View trailing = {};
    std::function<void(const QString& text)> onChanged = {};
    std::function<void()> onSubmitted = {};  // see Field
    View build(Context& context) const;
};

// Whole francs, grouped as they are typed: a FormNumber reads them.
struct AmountInputField {
    QString label;
    FormText control;
    QString hint = "0", help = {}, error = {};
    QString unit = currencySign;
    bool isEnabled = true;
    bool takesFocus = false;
    std::function<void(const QString& text)> onChanged = {};
    std::function<void()> onSubmitted = {};
    View build(Context& context) const;
};

// The same label, help and error around any other input.
struct FieldWithError {
    QString label = {};
    View field;
    QString help = {}, error = {};
    FormField entry = {};  // whose error it shows
    class State;
    static OpenedPart open();
};
void giveFocus(const Context& within);    // to the first that can have it
void askAnew(const TextControl& answer);  // what is typed next replaces what it holds

// --- what inputs are made of

// Switches a form off while it is saved, since anything typed then would be lost. Nor is it left then: whether it was
// saved is told in it.
View lockedWhile(bool isSaving, View form);

// Around whatever has the focus: the lowest of its Stack.
View focusHalo(const QColor& color, double radius);

struct InputFrame {
    bool hasFocus = false, hasFailed = false, isEnabled = true;
    View child;
    View build(Context& context) const;
};

// At the end of a field: its icon stands where other fields have theirs.
struct FieldButton {
    QString icon, label;
    std::function<void()> onTap;
    View build(Context& context) const;
};

// A field in its frame, with icons or buttons before and after the text.
struct TextInput {
    Field field;
    View leading = {}, trailing = {};
    bool hasFailed = false;
    class State;
    static OpenedPart open();
};
