/*
 * Asks a yes-or-no question over the screen and waits for the answer. The theme decides between a
 * sheet and an alert in the iOS style, which differ in looks only: both close their overlay with
 * true or false, and showConfirmDialog() hands that to the caller. Any other way of closing gives
 * no value, which counts as a refusal.
 */
#include "app/kit/confirm_dialog.h"

#include "app/kit/form_sheet.h"
#include "app/kit/theme.h"

namespace {

struct ConfirmSheet {
    Question question;
    View build(Context& context) const;
};

View ConfirmSheet::build(Context& context) const {
    // Makes the handler for one answer. It holds a copy of the context, because it runs long after
    // build() and its reference are gone. The value has to be a bool, the type that showOverlay()
    // is asked for below.
    const auto answer = [context](bool isYes) { return [=] { closeOverlay(context, isYes); }; };
    const ButtonLook look = question.isDestructive ? ButtonLook::Destructive : ButtonLook::Primary;
    const std::vector<AppButton> actions{
        {.label = question.refusalLabel, .look = ButtonLook::Outline, .onTap = answer(false)},
        {.label = question.confirmLabel, .look = look, .onTap = answer(true)}};
    // Enter says yes only to a question that isn't destructive. For the others the button itself
    // has to be pressed, so that a stray Enter deletes nothing.
    return SubmitOnEnter{actionIf(!question.isDestructive, answer(true)),
                         FormSheet{.title = question.title, .subtitle = question.message, .actions = actions}};
}

// The look for users who chose the iOS style.
struct ConfirmAlert {
    Question question;
    View build(Context& context) const;
};

View ConfirmAlert::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const auto answer = [context](bool isYes) { return [=] { closeOverlay(context, isYes); }; };
    const auto action = [](const QString& label, const TextStyle& style, std::function<void()> onTap) -> View {
        return Expanded{
            Tap{.onTap = std::move(onTap),
                .child = Box{.height = 44, .padding = {gap8, 0}, .child = Aligned{.child = Text{label, style}}}}};
    };
    // Both labels shrink along with the longer one, so that they don't end up in different sizes
    // side by side. With "Annuler" (7 characters) and "Supprimer" (9) that is "Supprimer". The
    // reference stays good throughout build(), as both texts belong to the question.
    const QString& longest = std::ranges::max(question.refusalLabel, question.confirmLabel, {}, &QString::size);
    const TextStyle plain{.size = 16, .color = theme.accent, .shrinks = true, .shrinksWith = longest};
    // The confirming label stands out by its colour if the question is destructive, by its weight
    // if not.
    TextStyle strong = plain;
    if (question.isDestructive)
        strong.color = theme.destructive;
    else
        strong.weight = 600;
    const View texts =
        Column{.gap = gap4,
               .children = {Text{question.title, {.size = 16, .weight = 600, .align = TextAlign::Center}},
                            Text{question.message, {.size = 13, .align = TextAlign::Center}}}};
    const View actions = Row{.children = {action(question.refusalLabel, plain, answer(false)),
                                          Box{.width = 1, .height = 44, .fill = theme.hairline},
                                          action(question.confirmLabel, strong, answer(true))}};
    const View alert = Box{.width = 320,
                           .fill = theme.card,
                           .radius = 14,
                           .child = Column{.children = {Box{.padding = gap16, .child = texts},
                                                        Box{.height = 1, .fill = theme.hairline}, actions}}};
    // The same rule for Enter as in ConfirmSheet; the two have to stay alike, since the caller
    // doesn't know which one is shown.
    return SubmitOnEnter{actionIf(!question.isDestructive, answer(true)), alert};
}

}  // namespace

// The question is taken by value: the coroutine is suspended while the dialog is open and needs a
// copy of its own.
Task<bool> showConfirmDialog(Context from, Question question) {
    Overlay dialog = themeOf(from).look == Look::Ios
                         ? Overlay{.content = ConfirmAlert{question}, .barrier = themeOf(from).barrier}
                         : adaptiveSheet(ConfirmSheet{question});
    const std::optional<bool> answer = co_await showOverlay<bool>(from, std::move(dialog));
    co_return answer.value_or(false);
}
