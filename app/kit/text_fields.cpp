/*
 * Puts text inputs together in layers. An AmountInputField is a LabelledTextField with grouping
 * and a unit; that one makes a TextInput, within SecretInput if its text is to be hidden, and
 * hands it to FieldWithError, which adds the label and the line below. TextInput keeps track of
 * the focus and draws its Field inside an InputFrame. The control goes both into the Field and
 * into FieldWithError, so an error it holds colours the frame and is written below, where one
 * given by the caller comes first.
 */
#include "app/kit/text_fields.h"

#include <cmath>

#include "app/kit/adaptive_sheet.h"
#include "app/kit/buttons.h"
#include "app/kit/input_filters.h"
#include "app/kit/spoken_sum.h"
#include "app/kit/theme.h"
#include "engine/views/close_guard.h"
#include "engine/views/layer.h"
#include "engine/views/scroll.h"
#include "engine/views/spoken.h"
#include "engine/views/stage.h"

namespace {

constexpr double sidePadding = 12;

// The lines under a field.
struct FieldNote {
    QString help, error;
    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        const bool hasFailed = !error.isEmpty();
        const TextStyle style{.size = theme.text.extraSmall,
                              .color = hasFailed ? theme.destructive : theme.mutedText,
                              .lineHeight = 1.15};
        constexpr double usedGap = 16;  // a second line pushes the next field down
        // Without a help line nothing has kept room for the error, so a negative padding gives 16
        // of its height back. An error that replaces a help takes the line already there.
        const bool standsInGap = hasFailed && help.isEmpty();
        return Box{.padding = {0, 2, 0, standsInGap ? -usedGap : 0}, .child = Text{hasFailed ? error : help, style}};
    }
};

// A secret field shows its text while its eye is open.
struct SecretInput {
    TextInput input;
    class State;
};

class SecretInput::State : public ViewState<SecretInput> {
    View build(Context&) override {
        TextInput input = view().input;
        input.field.hidesText = !isOpen_;
        // Icon and label tell what a tap will do, not the present state. This button takes the
        // place of any trailing view the input came with.
        input.trailing = FieldButton{isOpen_ ? "eye-off" : "eye", isOpen_ ? "Masquer" : "Afficher",
                                     [this] { isOpen_ = !isOpen_, rebuild(); }};
        return input;
    }
    bool isOpen_ = false;
};

// Looks through the widgets of the whole stage for the first one within this part that is visible,
// enabled and reachable by Tab. First means in Qt's tree of objects, not on screen. The result is
// null when there is none, so callers have to check it.
QWidget* firstControl(const Context& within) {
    const Stage& stage = within.part()->stage();
    for (QWidget* control : stage.findChildren<QWidget*>()) {
        const bool isUsable =
            control->isVisibleTo(&stage) && control->isEnabled() && control->focusPolicy() & Qt::TabFocus;
        if (isUsable && within.part()->holds(*control)) return control;
    }
    return nullptr;
}

}  // namespace

View LabelledTextField::build(Context&) const {
    // A field of 4 lines may grow to 12. An error from the caller or from the control marks the
    // frame as failed.
    TextInput input{.field = {.control = control,
                              .hint = hint,
                              .spokenLabel = label,
                              .formatters = formatters,
                              .onChanged = onChanged,
                              .onSubmitted = onSubmitted,
                              .isEnabled = isEnabled,
                              .takesFocus = takesFocus,
                              .lines = lines,
                              .maxLines = lines > 1 ? 3 * lines : 0},
                    .trailing = trailing,
                    .hasFailed = !error.isEmpty() || !control.error().isEmpty()};
    return FieldWithError{label, isSecret ? View{SecretInput{input}} : input, help, error, control};
}

View AmountInputField::build(Context& context) const {
    const QString asTyped = groupDigitsWithDots(hint);  // nothing when it is no amount
    // The unit stands beside the text, so it isn't part of what the control holds.
    return LabelledTextField{.label = label,
                             .control = control,
                             .hint = asTyped.isEmpty() ? hint : asTyped,
                             .help = help,
                             .error = error,
                             .formatters = {groupedDigitsFormatter},
                             .isEnabled = isEnabled,
                             .takesFocus = takesFocus,
                             .trailing = Text{unit, {.color = themeOf(context).mutedText}},
                             .onChanged = onChanged,
                             .onSubmitted = onSubmitted};
}

void giveFocus(const Context& within) {
    QWidget* control = within.isShown() ? firstControl(within) : nullptr;
    if (!control) return;
    control->setFocus(Qt::OtherFocusReason);  // the caret stays where it was
    // Reveals the control's own part rather than all of within, which may be a whole form.
    if (const Part* part = partShowing(*control)) reveal(*part);
}

void askAnew(const TextControl& answer) {
    answer.selectAll();
    answer.focus();
}

class FieldWithError::State : public ViewState<FieldWithError> {
    void opened() override { describe(); }
    void updated(const FieldWithError&) override { describe(); }

    QString error() const { return view().error.isEmpty() ? view().entry.error() : view().error; }

    // Screen readers say the note with what it belongs to.
    void describe() {
        // Comes before the early return, as the entry or the label may have changed while the note
        // is the same.
        view().entry.showIn(context(), view().label);
        const QString note = error().isEmpty() ? view().help : error();
        // Stores the new note and compares the former one in a single step, so an unchanged note
        // costs no search. An empty note after an error does go on, and clears the description.
        if (std::exchange(described_, note) == note) return;
        // firstControl finds only widgets that already exist, so the search waits until after the
        // frame.
        afterFrame([this, note] {
            if (QWidget* control = firstControl(context())) control->setAccessibleDescription(note);
        });
    }

    View build(Context& context) override {
        const Theme& theme = themeOf(context);
        const FieldWithError& shown = view();
        const TextStyle style{.size = theme.text.small, .weight = 600, .lineHeight = 1.3};
        const View heading =
            shown.label.isEmpty() ? View{} : Box{.padding = {0, 0, 0, gap8}, .child = Text{shown.label, style}};
        const FieldNote note{shown.help, error()};
        const bool hasNote = !note.help.isEmpty() || !note.error.isEmpty();
        return Column{.children = {heading, shown.field, SpokenSum{hasNote ? View{note} : View{}}}};
    }

    QString described_;
};
OpenedPart FieldWithError::open() { return openState<FieldWithError>(); }

View lockedWhile(bool isSaving, View form) {
    // The layer and the guard are there in both states, so saving changes their settings and not
    // the structure around the form. isSaving is copied: the caller has to build this again when
    // it changes.
    const Layer locked{.takesInput = !isSaving, .child = std::move(form)};
    return CloseGuard{.holds = [isSaving] { return isSaving; }, .child = locked};
}

View focusHalo(const QColor& color, double radius) {
    constexpr double width = 3;
    // The ring reaches 3 beyond its Stack on each side. Its radius grows by as much, so that
    // around a corner of 8 it gets 11 and runs parallel.
    return Pinned{-width, -width, -width, -width, Box{.border = {faded(color, 0.18), width}, .radius = radius + width}};
}

View InputFrame::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const QColor strong = hasFailed ? theme.destructive : theme.accent;
    // Focus and failure come before the disabled look. With both, failure decides the colour, that
    // of the halo too.
    const QColor line = hasFocus || hasFailed ? strong : isEnabled ? theme.fieldBorder : theme.border;
    const double radius = theme.controlRadius;
    return Stack{{hasFocus ? focusHalo(strong, radius) : View{}, Box{.minHeight = theme.controlHeight,
                                                                     .fill = isEnabled ? theme.field : theme.muted,
                                                                     .border = {line},
                                                                     .radius = radius,
                                                                     .child = Provide<FocusLine>{{strong}, child}}}};
}

View FieldButton::build(Context& context) const {
    // A button of side 32 has 8 on each side of its icon of 16. Taking that back at the end lines
    // up the icon instead of the button's edge.
    const double besideIcon = (IconOnlyButton::side(ButtonSize::Small, themeOf(context)) - 16) / 2;
    return Box{.padding = {0, 0, -besideIcon, 0},
               .child = IconOnlyButton{.icon = icon, .label = label, .size = ButtonSize::Small, .onTap = onTap}};
}

class TextInput::State : public ViewState<TextInput> {
    View build(Context& context) override {
        const Theme& theme = themeOf(context);
        // Centres one line in the height of the control. For a height of 40 and a line of 20.3,
        // rounded up to 21, that is 9.5 above and below.
        const double aboveText = (theme.controlHeight - std::ceil(theme.text.base * TextDefaults{}.lineHeight)) / 2;
        Field field = view().field;
        field.padding = {view().leading ? 8 : sidePadding, aboveText, view().trailing ? 8 : sidePadding, aboveText};
        if (!field.isEnabled) field.style.color = theme.mutedText;
        // The caller's handler is captured before it is replaced. noteEntry runs ahead of it, and
        // also when there is none.
        field.onChanged = [this, onChanged = field.onChanged](const QString& text) {
            noteEntry(this->context());
            if (onChanged) onChanged(text);
        };
        field.onFocusChanged = [this, onFocusChanged = field.onFocusChanged](bool hasFocus) {
            // The frame is drawn from hasFocus_, so a change of focus needs a rebuild to show.
            hasFocus_ = hasFocus;
            rebuild();
            if (onFocusChanged) onFocusChanged(hasFocus);
        };
        const auto beside = [](const View& mark, const Insets& padding) {
            return mark ? View{Box{.padding = padding, .child = mark}} : View{};
        };
        return InputFrame{hasFocus_, view().hasFailed, field.isEnabled,
                          Row{.children = {beside(view().leading, {sidePadding, 0, 0, 0}), Expanded{field},
                                           beside(view().trailing, {0, 0, sidePadding, 0})}}};
    }
    bool hasFocus_ = false;
};
OpenedPart TextInput::open() { return openState<TextInput>(); }
