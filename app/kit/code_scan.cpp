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
        forgetEntry(context());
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

namespace {

int entriesByHand = 0;  // letters, and clicks into fields

bool takesText(const QWidget* widget) { return widget && widget->testAttribute(Qt::WA_InputMethodEnabled); }

}  // namespace

void TypingMeanwhile::begin() { before_ = entriesByHand; }

bool TypingMeanwhile::isElsewhereThan(const TextControl& field) const {
    const bool hasGoneOn = entriesByHand > before_ + 1;  // one may be the first letter of the next scan
    return hasGoneOn && takesText(QApplication::focusWidget()) && !field.hasKeyboard();
}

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
    return !isCommand && !key.text().isEmpty() && key.text().front().isPrint();
}
// Password managers type what signs in as fast as a gun. No device has such a short number as a phone, nor an address,
// but a password may look like a serial number.
bool isOfSignIn(const QString& typed) {
    static const QRegularExpression phoneOrEmail{"^([37][0-9]{8}|\\S+@\\S+\\.\\S+)$"};
    return phoneOrEmail.match(typed).hasMatch();
}
bool isHidden(const QWidget* field) { return field && field->inputMethodHints() & Qt::ImhHiddenText; }
// The window system takes the second of two equal letters for this, too, where a gun types both in one millisecond.
bool isHeldDown(const QKeyEvent& key, quint64 pause) {
    constexpr quint64 fastestRepeat = 10;
    return key.isAutoRepeat() && pause >= fastestRepeat;
}
bool isShift(const QKeyEvent& key) {  // or another that only changes what is pressed with it
    return (key.key() >= Qt::Key_Shift && key.key() <= Qt::Key_ScrollLock) || key.key() == Qt::Key_AltGr;
}

}  // namespace

class ScanGun::State final : public ViewState<ScanGun> {
    struct Letter {
        QString text;
        quint64 at = 0;                      // the time at which its key was pressed: a busy program hears it later
        bool isAfterRest = true;             // of whoever types
        QPointer<QWidget> field = {};        // had the keyboard
        std::function<void()> wayBack = {};  // of that field, to where it was; none while it hears nothing
    };
    struct HeldKey {
        std::unique_ptr<QKeyEvent> key;
        QPointer<QWidget> receiver;  // also when another has the keyboard by now
    };
    struct Scan {
        size_t from;  // of the letters
        QString typed;
        Barcode code;
    };
    static constexpr quint64 unheardOf = 30;  // milliseconds from key to key: no hand is as fast
    static constexpr quint64 twice = 100;     // some guns end with two keys

    bool takesKey(const QKeyEvent& key) {
        if (isTypingHeld_ || isShift(key)) return false;
        const quint64 pause = key.timestamp() - std::exchange(lastKeyAt_, key.timestamp());
        if (isOfGivenNumber(key)) return awaitEnd(isEnd(key) ? twice : endIsDue_), true;
        if (isEnd(key)) return takesEnd(pause);
        if (isLetter(key) && !isHeldDown(key, pause)) return takesLetter(key, pause);
        typeHeld();
        return false;
    }

    void awaitEnd(quint64 wait) { endIsDue_ = wait, givenAt_ = lastKeyAt_; }

    bool isOfGivenNumber(const QKeyEvent& key) const {
        constexpr quint64 soonestHand = 300;
        const quint64 pause = key.timestamp() - givenAt_;
        if (!isEnd(key)) return endIsDue_ > twice && pause <= unheardOf;
        return pause < (key.key() == Qt::Key_Tab ? std::min(endIsDue_, soonestHand) : endIsDue_);
    }

    // Where a gun is at work, a pause is its own or the program's; else something else begins. Nobody is sooner from
    // the keys to the trigger than a slow gun with a rest.
    static constexpr quint64 longestPause = 1000, longestOfHand = 180;
    bool goesOn(quint64 pause) const { return pause <= (isGunAtWork() ? longestPause : longestOfHand); }
    bool isGunAtWork() const { return lettersByGun_ >= 3; }

    // Most guns are faster than any hand. Their letters wait until the end tells what they are, and the field hears no
    // more than the first.
    bool takesLetter(const QKeyEvent& key, quint64 pause) {
        constexpr quint64 rest = 90;
        endIsDue_ = 0;
        if (!goesOn(pause)) forget();
        const bool waits = !letters_.empty() && pause <= unheardOf;
        if (!waits) typeHeld();
        QWidget* const field = QApplication::focusWidget();
        Letter letter{key.text(), key.timestamp(), letters_.empty() || pause > rest, field};
        if (!waits || field != letters_.back().field) letter.wayBack = wayBackOfTyping(context());
        letters_.push_back(std::move(letter));
        if (!waits) ++entriesByHand;
        if (!isGunAtWork()) {
            lettersByGun_ = waits ? lettersByGun_ + 1 : 0;
            gunBegan_ = isGunAtWork() ? letters_.size() - 1 - lettersByGun_ : 0;
        }
        if (waits) held_.push_back({std::unique_ptr<QKeyEvent>{key.clone()}, field});
        rest_ = after(Millis{waits ? 2 * unheardOf : longestOfHand}, [this] { endsWithoutKey(); });
        return waits;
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
        letters_.clear();
        lettersByGun_ = 0;
    }

    // Some guns send no such key, or send it late. A whole IMEI at their pace is a scan all the same.
    void endsWithoutKey() {
        const Scan scan = this->scan();
        if (!isValidImei(scan.code.number) || !isAtPaceOfGun(scan)) return typeHeld();
        awaitEnd(2000);
        take(scan);
    }

    bool takesEnd(quint64 pause) {
        const Scan scan = this->scan();
        const bool isSoon = goesOn(pause) || (isValidImei(scan.code.number) && pause <= longestPause);
        if (!isSoon || !isTypedByGun(scan)) return forget(), false;
        awaitEnd(twice);
        take(scan);
        return true;
    }

    // Somebody may have typed just before: of an IMEI its length tells, of other codes the pace. One rest may be the
    // gun's own.
    Scan scan() const {
        constexpr size_t longestImei = 17;
        for (size_t at = letters_.size(); at-- > 0 && letters_.size() - at <= longestImei;) {
            if (!letters_[at].isAfterRest) continue;
            if (Scan scan = scanFrom(at); isValidImei(scan.code.number)) return scan;
        }
        const auto rests = std::ranges::count_if(letters_ | std::views::take(gunBegan_), &Letter::isAfterRest);
        return scanFrom(rests > 1 ? gunBegan_ : 0);
    }
    Scan scanFrom(size_t first) const {
        QString typed;
        for (size_t at = first; at < letters_.size(); ++at) typed += letters_[at].text;
        return {first, typed, readBarcode(typed)};
    }

    bool isTypedByGun(const Scan& scan) {
        constexpr qsizetype shortestCode = 8;
        const bool isImei = isValidImei(scan.code.number);
        if (scan.typed.size() < shortestCode || isOfSignIn(scan.typed)) return false;
        if (!isImei && isHidden(QApplication::focusWidget())) return false;
        // An IMEI that the field made an amount of, say, wasn't meant for it, however slowly it came.
        const QString kept = textWithKeyboard(context());
        if (isImei && !kept.contains(scan.typed) && !kept.contains(scan.code.number)) return true;
        return isAtPaceOfGun(scan);
    }
    bool isAtPaceOfGun(const Scan& scan) const {
        const auto isLetter = [](QChar each) { return each.isLetter(); };
        const bool isOfWords = scan.typed.contains(u' ') || std::ranges::all_of(scan.typed, isLetter);
        const quint64 fastestHand = isValidImei(scan.code.number) ? 100 : isOfWords ? 40 : 80;
        return (letters_.back().at - letters_[scan.from].at) / (letters_.size() - scan.from) <= fastestHand;
    }

    void take(const Scan& scan) {
        held_.clear();
        for (size_t at = letters_.size(); at-- > scan.from;)
            if (letters_[at].wayBack && (at == scan.from || letters_[at].field != letters_[at - 1].field))
                letters_[at].wayBack();
        // A code of four digits, say, was full and led on to the next field.
        QWidget* const field = letters_[scan.from].field;
        if (field && field->isVisible() && field != QApplication::focusWidget())
            context().part()->stage().giveKeyboard(*field);
        forget();
        give(scan.code);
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

    std::vector<Letter> letters_;  // in one go
    int lettersByGun_ = 0;         // in a row
    size_t gunBegan_ = 0;          // at this letter
    quint64 lastKeyAt_ = 0;
    quint64 givenAt_ = 0, endIsDue_ = 0;  // a number was given, and for so long afterwards it may still end
    std::vector<HeldKey> held_;
    Timer rest_;
    const InputWatch clicks_{[this](const QEvent& input) {
        if (input.type() != QEvent::MouseButtonPress) return;
        typeHeld();  // a button that saves is to find all that was typed
        const QPoint place = static_cast<const QMouseEvent&>(input).globalPosition().toPoint();
        if (takesText(QApplication::widgetAt(place))) entriesByHand += 2;
    }};
    bool isTypingHeld_ = false;
};
OpenedPart ScanGun::open() { return openState<ScanGun>(); }
