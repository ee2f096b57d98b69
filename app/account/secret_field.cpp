#include <QRegularExpression>

#include "app/account/entry_parts.h"
#include "app/kit/code_entry.h"
#include "app/kit/screen.h"
#include "app/kit/text_fields.h"

static bool canBecomeCode(const QString& text) {
    static const QRegularExpression fewDigits{"^[0-9]{0,4}\\z"};
    return fewDigits.match(text).hasMatch();
}

class SecretField::State final : public ViewState<SecretField> {
    void opened() override { isPassword_ = !canBecomeCode(view().control.text()); }

    void changeKind() {
        isPassword_ = !isPassword_;
        hasChanged_ = true;
        view().control.setText({});
        view().control.forgetError();
        if (view().onKindChanged) view().onKindChanged(isPassword_);
        rebuild();
    }

    View field() {
        const SecretField& now = view();
        const bool takesFocus = now.takesFocus || hasChanged_;
        if (isPassword_)
            return LabelledTextField{.label = now.passwordLabel,
                                     .control = now.control,
                                     .isSecret = true,
                                     .takesFocus = takesFocus,
                                     .onSubmitted = now.onFinished};
        return CodeEntry{.label = now.codeLabel,
                         .control = now.control,
                         .help = now.help,
                         .takesFocus = takesFocus,
                         .onCompleted = [onFinished = now.onFinished](const QString&) { onFinished(); }};
    }

    View build(Context&) override {
        const QString label = isPassword_ ? "J’ai un code à 4 chiffres" : "J’ai un ancien mot de passe";
        const View kind = AppButton{
            .label = label, .look = ButtonLook::Ghost, .size = ButtonSize::Small, .onTap = [this] { changeKind(); }};
        // The button's label lines up with the field, not its edge.
        constexpr double roomForError = 20, buttonInset = 10;
        return Column{.gap = roomForError,
                      .children = {field(), Row{.children = {Box{.padding = {-buttonInset, 0, 0, 0}, .child = kind}}}}};
    }

    bool isPassword_ = false, hasChanged_ = false;
};
OpenedPart SecretField::open() { return openState<SecretField>(); }
