#pragma once

#include "engine/views/view.h"

struct Tap;
struct Theme;

// Ghost reads as a link; Plain has no surface either, for what is seldom meant.
enum class ButtonLook { Primary, Secondary, Outline, Ghost, Plain, Destructive, DestructiveGhost };
enum class ButtonSize { Small, Medium };

// An action that is there only at times: whatever is tapped is disabled without one.
std::function<void()> actionIf(bool isPossible, std::function<void()> action);

// A breath of the button's own colour: grey is for choices.
QColor disabledFill(const QColor& fill, const Theme& theme);

// Without an action, or while busy, it is disabled.
struct AppButton {
    QString label;
    ButtonLook look = ButtonLook::Primary;
    ButtonSize size = ButtonSize::Medium;
    QString icon = {}, trailingIcon = {};
    bool isBusy = false;  // a ring turns instead of the icon
    bool isWide = false;  // as wide as there is room, not as its label
    QString spokenLabel = {}, tooltip = {};
    std::optional<bool> isChosen = {};  // one of several side by side, which sets its look
    std::function<void()> onTap = {};
    View build(Context& context) const;
};

View buttonRow(std::vector<AppButton> buttons);  // side by side, equally wide

// A text to tap among others. It stands in line with them, and its tint and its focus line have room around it.
View tappableText(Tap text);

// As children that keep the focus when others of them come or go.
std::vector<View> keepingFocus(const std::vector<AppButton>& buttons);

struct IconOnlyButton {
    QString icon;
    QString label;  // its tooltip, and what is spoken
    ButtonLook look = ButtonLook::Ghost;
    ButtonSize size = ButtonSize::Medium;
    bool isRound = false;
    bool isBusy = false;
    int count = 0;  // of what is new behind it
    std::function<void()> onTap = {};
    View build(Context& context) const;
    static double side(ButtonSize size, const Theme& theme);
};

// At the foot of a form shown as a page.
struct BottomActionButton {
    QString label;
    QString busyLabel = "Un instant…";
    bool isBusy = false;
    std::function<void()> onTap = {};
    View build(Context& context) const;
};

// The same with what the form adds up to.
struct TotalActionBar {
    QString amount, caption;
    QString label;
    bool isBusy = false;
    std::function<void()> onTap = {};
    View build(Context& context) const;
};

// The actions of a large form, which is a TitledSection: its total, if any, "Annuler" and the main action. Small forms
// are a FormSheet and need none of these.
struct FormActions {
    QString label;
    QString total = {};
    bool isBusy = false;
    std::function<void()> onCancel, onSave = {};
};
std::vector<View> buildFormActions(const FormActions& actions);
