#include "app/kit/code_scan.h"

#include <QRegularExpression>

#include "app/kit/adaptive_sheet.h"
#include "app/kit/buttons.h"
#include "app/kit/form_sheet.h"
#include "app/kit/input_filters.h"
#include "app/kit/input_watch.h"
#include "app/kit/text_fields.h"
#include "app/kit/theme.h"
#include "app/kit/toast.h"
#include "engine/clock.h"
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
        const QString number = readBarcode(field_.text()).number;  // a device may have a serial number instead
        return number.isEmpty() ? std::nullopt : std::optional{number};
    }
    QString refusal() const {
        if (!isImei()) return "Un numéro de série compte 6 à 20 lettres et chiffres.";
        return field_.text().size() < 15 ? "Un IMEI compte 15 chiffres."
                                         : "Ce numéro ne passe pas le contrôle IMEI. Scannez à nouveau.";
    }

    void take(const QString& number) {
        field_.setText(number);
        check();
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
        const View input = TextInput{.field = {.control = field_,
                                               .hint = isImei() ? "15 chiffres" : "N° de série",
                                               .spokenLabel = title,
                                               .formatters = {azertyDigitFormatter, keepOnly(isCodeLetter), atMost(21)},
                                               .onSubmitted = [this] { check(); },
                                               .takesFocus = true},
                                     .leading = Icon{"scan-barcode", 18, themeOf(context).mutedText},
                                     .hasFailed = !error_.isEmpty()};
        const FormSheet sheet{
            .title = title,
            .subtitle = "Scannez le code-barres avec la douchette, ou tapez le numéro puis Entrée.",
            .fields = {FieldWithError{.field = input, .error = error_}},
            .actions = {
                {.label = "Annuler", .look = ButtonLook::Outline, .onTap = [context] { closeOverlay(context); }},
                {.label = "Valider", .onTap = [this] { check(); }}}};
        return ScanListener{[this](const QString& number) { take(number); }, sheet};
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

// --- the gun

class ScanListenerPart final : public WrappingPart<ScanListener> {
public:
    bool isWaiting() const {
        bool isWaiting = true;
        if (view().isWaiting) attempt([&] { isWaiting = view().isWaiting(); });
        return isWaiting;
    }
    void give(const QString& number) const { callSafely(view().onScan, number); }
};
OpenedPart ScanListener::open() { return std::make_unique<ScanListenerPart>(); }

namespace {

bool isEnd(const QKeyEvent& key) {
    return key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter || key.key() == Qt::Key_Tab;
}
bool isLetter(const QKeyEvent& key) {
    const bool isCommand = key.modifiers() & (Qt::ControlModifier | Qt::MetaModifier);
    return !isCommand && !key.isAutoRepeat() && !key.text().isEmpty() && key.text().front().isPrint();
}
bool isPhoneNumber(const QString& typed) {
    static const QRegularExpression senegalese{"^[37][0-9]{8}$"};
    return senegalese.match(typed).hasMatch();
}
bool isShift(const QKeyEvent& key) {  // or another that only changes what is pressed with it
    return (key.key() >= Qt::Key_Shift && key.key() <= Qt::Key_ScrollLock) || key.key() == Qt::Key_AltGr;
}

}  // namespace

class ScanGun::State final : public ViewState<ScanGun> {
    struct HeldKey {
        std::unique_ptr<QKeyEvent> key;
        QPointer<QWidget> receiver;  // also when another has the keyboard by now
    };
    static constexpr quint64 unheardOf = 30;  // milliseconds from key to key: no hand is as fast

    // By the time at which keys were pressed: a busy program hears them later.
    bool takesKey(const QKeyEvent& key) {
        if (isTypingHeld_ || isShift(key)) return false;
        const quint64 pause = key.timestamp() - std::exchange(lastKeyAt_, key.timestamp());
        if (isEnd(key)) return takesEnd(pause);
        hasEnded_ = false;
        if (isLetter(key)) return takesLetter(key, pause);
        typeHeld();
        return false;
    }

    // Where a gun is at work, a pause is its own or the program's; else something else begins. Nobody is sooner from
    // the keys to the trigger than a slow gun with a rest.
    static constexpr quint64 longestPause = 1000;
    bool goesOn(quint64 pause) const { return pause <= (isGunAtWork() ? longestPause : 180); }
    bool isGunAtWork() const { return lettersByGun_ >= 3; }

    // Most guns are faster than any hand. Their letters wait until the end tells what they are, and the field hears no
    // more than the first.
    bool takesLetter(const QKeyEvent& key, quint64 pause) {
        if (!goesOn(pause)) forget();
        if (typed_.isEmpty()) begunAt_ = lastKeyAt_, begunIn_ = QApplication::focusWidget();
        const bool waits = !typed_.isEmpty() && pause <= unheardOf;
        if (waits || !isGunAtWork()) lettersByGun_ = waits ? lettersByGun_ + 1 : 0;
        if (!waits) typeHeld();
        rememberField();
        typed_ += key.text();
        if (!waits) return false;
        held_.push_back({std::unique_ptr<QKeyEvent>{key.clone()}, QApplication::focusWidget()});
        rest_ = after(Millis{2 * unheardOf}, [this] { typeHeld(); });
        return true;
    }

    void rememberField() {
        QWidget* focused = QApplication::focusWidget();
        if (focused == field_) return;
        field_ = focused;
        if (auto wayBack = wayBackOfTyping(context())) waysBack_.push_back(std::move(wayBack));
    }

    void typeHeld() {
        rest_.stop();
        isTypingHeld_ = true;
        for (const auto& [key, receiver] : std::exchange(held_, {}))
            if (receiver) QApplication::sendEvent(receiver, key.get());
        isTypingHeld_ = false;
    }

    void forget() {
        typeHeld();
        typed_.clear();
        lettersByGun_ = 0;
        waysBack_.clear();
        field_ = nullptr;
    }

    bool takesEnd(quint64 pause) {
        constexpr quint64 atOnce = 100;
        if (hasEnded_ && pause <= atOnce) return true;  // some guns send two such keys
        const Barcode code = readBarcode(typed_);
        const bool isSoon = goesOn(pause) || (isValidImei(code.number) && pause <= longestPause);
        hasEnded_ = isSoon && isTypedByGun(code);
        if (hasEnded_) {
            held_.clear();
            for (const auto& wayBack : waysBack_ | std::views::reverse) wayBack();
            // A code of four digits, say, was full and led on to the next field.
            if (begunIn_ && begunIn_->isVisible() && begunIn_ != QApplication::focusWidget())
                context().part()->stage().giveKeyboard(*begunIn_);
        }
        forget();
        if (hasEnded_) give(code);
        return hasEnded_;
    }

    bool isTypedByGun(const Barcode& code) {
        constexpr qsizetype shortestCode = 8;
        // Password managers type the number that signs in as fast as a gun, and no device has such a short one.
        if (typed_.size() < shortestCode || isPhoneNumber(typed_)) return false;
        const bool isImei = isValidImei(code.number);
        // An IMEI that the field made an amount of, say, wasn't meant for it, however slowly it came.
        const QString kept = textWithKeyboard(context());
        if (isImei && !kept.contains(typed_) && !kept.contains(code.number)) return true;
        const auto isLetter = [](QChar each) { return each.isLetter(); };
        const bool isOfWords = typed_.contains(u' ') || std::ranges::all_of(typed_, isLetter);
        const quint64 fastestHand = isImei ? 100 : isOfWords ? 40 : 80;
        return (lastKeyAt_ - begunAt_) / typed_.size() <= fastestHand;
    }

    Part* taker() {
        const auto isWaiting = [](Part& part) {
            const auto* listener = dynamic_cast<ScanListenerPart*>(&part);
            return listener && listener->isWaiting();
        };
        const auto hasKeyboard = [focused = QApplication::focusWidget()](Part& part) {
            return focused && dynamic_cast<ScanListenerPart*>(&part) && part.holds(*focused);
        };
        const Stage& stage = context().part()->stage();
        Part* waiting = stage.findInFront(isWaiting);
        return waiting ? waiting : stage.findInFront(hasKeyboard);
    }

    void give(const Barcode& code) {
        if (!code.number.isEmpty())
            if (Part* taker = this->taker()) return static_cast<ScanListenerPart*>(taker)->give(code.number);
        showToast(context(), {.title = code.number.isEmpty() ? code.refusal : "Aucun numéro n’est attendu ici.",
                              .description = code.number,
                              .isFailure = true});
    }

    View build(Context&) override {
        return KeyWatch{[this](const QKeyEvent& key) { return takesKey(key); }, view().child};
    }

    QString typed_;
    int lettersByGun_ = 0;  // in a row
    quint64 begunAt_ = 0, lastKeyAt_ = 0;
    QPointer<QWidget> begunIn_;                    // had the keyboard at the first letter
    QPointer<QWidget> field_;                      // it was typed into last
    std::vector<std::function<void()>> waysBack_;  // of all such fields
    std::vector<HeldKey> held_;
    Timer rest_;
    const InputWatch clicks_{[this](const QEvent& input) {
        if (input.type() == QEvent::MouseButtonPress) typeHeld();  // a button that saves is to find all that was typed
    }};
    bool isTypingHeld_ = false, hasEnded_ = false;
};
OpenedPart ScanGun::open() { return openState<ScanGun>(); }
