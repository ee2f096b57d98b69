#include "app/kit/confirm_dialog.h"

#include "app/kit/adaptive_sheet.h"
#include "app/kit/buttons.h"
#include "app/kit/form_sheet.h"
#include "app/kit/theme.h"
#include "engine/views/layout.h"
#include "engine/views/tap.h"

namespace {

struct ConfirmSheet {
    Question question;
    View build(Context& context) const;
};

View ConfirmSheet::build(Context& context) const {
    const auto answer = [context](bool isYes) { return [=] { closeOverlay(context, isYes); }; };
    const auto button = [](const QString& label, ButtonLook look, std::function<void()> onTap) -> View {
        return Expanded{AppButton{.label = label, .look = look, .isWide = true, .onTap = std::move(onTap)}};
    };
    const ButtonLook look = question.isDestructive ? ButtonLook::Destructive : ButtonLook::Primary;
    const View sheet = FormSheet{.title = question.title,
                                 .subtitle = question.message,
                                 .actions = Row{.gap = gap8,
                                                .children = {button("Annuler", ButtonLook::Outline, answer(false)),
                                                             button(question.confirmLabel, look, answer(true))}}};
    if (question.isDestructive) return sheet;
    return Shortcuts{{{Qt::Key_Return, answer(true)}, {Qt::Key_Enter, answer(true)}}, sheet};
}

}  // namespace

Task<bool> showConfirmDialog(Context from, Question question) {
    const SheetOptions options{.heightFraction = 0.4};
    const std::optional<bool> answer = co_await showAdaptiveSheet<bool>(from, ConfirmSheet{question}, options);
    co_return answer.value_or(false);
}
