#include "app/kit/code_scan.h"

#include "app/kit/adaptive_sheet.h"
#include "app/kit/buttons.h"
#include "app/kit/form_sheet.h"
#include "app/kit/input_filters.h"
#include "app/kit/text_fields.h"
#include "app/kit/theme.h"
#include "engine/views/icon.h"
#include "engine/views/layout.h"
#include "engine/views/stage.h"
#include "engine/views/tap.h"

namespace {

struct CodeScanDialog {
    DeviceCode kind;
    class State;
};

class CodeScanDialog::State : public ViewState<CodeScanDialog> {
    bool isImei() const { return view().kind == DeviceCode::Imei; }

    std::optional<QString> code() const {
        if (!isImei()) return cleanSerialNumber(field_.text());
        const QString imei = scannedDeviceNumber(field_.text());
        return isValidImei(imei) ? std::optional{imei} : std::nullopt;
    }
    QString refusal() const {
        if (!isImei()) return "Un numéro de série compte 6 à 20 lettres et chiffres.";
        return field_.text().size() < 15 ? "Un IMEI compte 15 chiffres."
                                         : "Ce numéro ne passe pas le contrôle IMEI. Scannez à nouveau.";
    }

    void check() {
        if (const auto valid = code()) return closeOverlay(context(), *valid);
        error_ = refusal();
        field_.setText({});  // the next scan starts clean
        field_.focus();
        rebuild();
    }

    View build(Context& context) override {
        const QString title = isImei() ? "Scanner un IMEI" : "Scanner un n° de série";
        const View input =
            TextInput{.field = {.control = field_,
                                .hint = isImei() ? "15 chiffres" : "N° de série",
                                .spokenLabel = title,
                                .formatters = {azertyDigitFormatter, isImei() ? keepDigits() : keepOnly(isCodeLetter),
                                               atMost(isImei() ? 17 : 21)},
                                .onSubmitted = [this] { check(); },
                                .takesFocus = true},
                      .leading = Icon{"scan-barcode", 18, themeOf(context).mutedText},
                      .hasFailed = !error_.isEmpty()};
        return FormSheet{
            .title = title,
            .subtitle = "Scannez le code-barres avec la douchette, ou tapez le numéro puis Entrée.",
            .fields = {FieldWithError{.field = input, .error = error_}},
            .actions = buttonRow(
                {{.label = "Annuler", .look = ButtonLook::Outline, .onTap = [context] { closeOverlay(context); }},
                 {.label = "Valider", .onTap = [this] { check(); }}})};
    }

    TextControl field_;
    QString error_;
};

}  // namespace

Task<std::optional<QString>> openCodeScanDialog(Context from, DeviceCode kind) {
    return showAdaptiveSheet<QString>(std::move(from), CodeScanDialog{kind});
}

Task<void> fillFieldFromScan(Context from, TextControl field, DeviceCode kind,
                             std::function<void(const QString& code)> onScanned) {
    const std::optional<QString> code = co_await openCodeScanDialog(from, kind);
    if (!code || !from.isShown()) co_return;
    field.setText(*code);
    onScanned(*code);
}

class ScanListener::State : public ViewState<ScanListener> {
    // By the time at which keys were pressed: a busy program hears them later.
    bool takesKey(const QKeyEvent& key) {
        constexpr quint64 longestGap = 60;  // milliseconds
        const bool isFast = lastKeyAt_ && key.timestamp() - *lastKeyAt_ <= longestGap;
        if (key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter) return takesEnter(isFast);
        if (key.text().isEmpty()) return false;
        if (key.modifiers() & Qt::ControlModifier) return typed_.clear(), lastKeyAt_.reset(), false;
        if (!isFast) {
            typed_.clear();
            wayBack_ = wayBackOfTyping(context());
        }
        typed_ += key.text();
        lastKeyAt_ = key.timestamp();
        return false;
    }

    bool takesEnter(bool isFast) {
        constexpr int shortestCode = 8;
        QString code = azertyToDigits(std::exchange(typed_, {}));
        code.removeIf([](QChar letter) { return !isCodeLetter(letter); });
        lastKeyAt_.reset();
        const auto takeBack = std::exchange(wayBack_, {});
        if (!isFast || code.size() < shortestCode) return false;
        if (takeBack) takeBack();
        callSafely(view().onScan, code);
        return true;
    }

    View build(Context&) override {
        return KeyWatch{[this](const QKeyEvent& key) { return takesKey(key); }, view().child};
    }

    QString typed_;
    std::function<void()> wayBack_;
    std::optional<quint64> lastKeyAt_;
};
OpenedPart ScanListener::open() { return openState<ScanListener>(); }
