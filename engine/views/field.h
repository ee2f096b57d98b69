#pragma once

#include "engine/views/box.h"
#include "engine/views/text.h"
#include "engine/views/text_formatters.h"

class FieldPart;

// The text of a field, for a state that wants to read or change it: it stays when the field goes and comes back.
// Nothing done here calls the field's `onChanged` or its formatters.
class TextControl {
public:
    TextControl() : TextControl{QString{}} {}
    explicit TextControl(const QString& text);

    const QString& text() const { return value().text; }
    const TextValue& value() const;
    void setText(const QString& text) const;  // the caret comes to its end
    void setValue(const TextValue& value) const;
    void insert(const QString& text) const;  // at the caret, or instead of what is selected
    void selectAll() const;

    void focus() const;  // as soon as the field is there and can be typed in
    bool hasFocus() const;

    // Calls after every change of the text, whoever made it.
    [[nodiscard]] Subscription listen(std::function<void()> onChange) const;

private:
    friend FieldPart;
    struct Shared;
    std::shared_ptr<Shared> text_;
};

// A bare editor: text, caret, selection and hint. It is as wide as it can be. Frame, label and buttons are drawn
// around it.
struct Field {
    std::optional<TextControl> control = {};
    QString hint = {};         // while it is empty
    QString spokenLabel = {};  // the hint when empty
    std::vector<TextFormatter> formatters = {};
    std::function<void(const QString& text)> onChanged = {};  // by hand
    std::function<void()> onSubmitted = {};  // Enter. Without it Enter breaks the line, or is the form's
    std::function<void(bool hasFocus)> onFocusChanged = {};
    bool isEnabled = true;
    bool hidesText = false;
    bool isSearch = false;        // and mostly typed anew: as in an amount, the first click takes all of it
    bool takesFocus = false;      // when it appears
    int lines = 1, maxLines = 0;  // as high as `lines`, and grows with its text up to `maxLines`
    Insets padding = {};          // room that belongs to the field: a click there reaches it
    TextStyle style = {};
    static OpenedPart open();
};

// Around a form: Enter leads from what is filled in to the next line that is still empty, and where none is left it
// does the action. On buttons, and on a choice still to be made, it presses them.
struct SubmitOnEnter {
    std::function<void()> action;  // none while it can't be done
    View child;
    static OpenedPart open();
};

// Gives the focus to the first field or choice still to be made, unless another one within has it already.
void focusFirstField(const Context& within);

// For keys that turn out to be meant for something else than the field that has the focus. The function given restores
// that field as it was at this call: text, selection, caret and undo history. The field's owner is told.
std::function<void()> snapshotFocusedField(const Context& within);

// Whether the field that has the focus would take the text as it is, if it were typed there.
bool focusedFieldAccepts(const Context& within, const QString& text);

struct FieldLook {
    QColor hint = {128, 128, 128};
    QColor caret = {};  // the text's when unset
    QColor selection = {0, 120, 215, 80};
    QColor selectedText = {};  // the text's when unset
    bool operator==(const FieldLook&) const = default;
};
