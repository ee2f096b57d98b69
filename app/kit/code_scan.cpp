#include "app/kit/code_scan.h"

#include <QRegularExpression>

#include "app/kit/form_sheet.h"
#include "app/kit/input_filters.h"
#include "app/kit/input_watch.h"
#include "app/kit/theme.h"
#include "app/kit/toast.h"
#include "engine/views/stage.h"

namespace {

struct CodeScanDialog {
    DeviceCode kind;
    class State;
};

class CodeScanDialog::State : public ViewState<CodeScanDialog> {
    bool isImei() const { return view().kind == DeviceCode::Imei; }

    std::optional<QString> code() const {
        if (!isImei()) return cleanSerialNumber(field_.text());
        const QString number = readBarcode(field_.text());  // a device may have a serial number instead
        return number.isEmpty() ? std::nullopt : std::optional{number};
    }
    QString refusal() const {
        if (!isImei()) return "Un numéro de série compte 6 à 20 lettres et chiffres.";
        return field_.text().size() < 15 ? "Un IMEI compte 15 chiffres."
                                         : "Ce numéro ne passe pas le contrôle IMEI. Scannez à nouveau.";
    }

    void checkNumber(const QString& number) {
        field_.setText(number);
        checkCode();
    }
    void checkCode() {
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
                                               .onSubmitted = [this] { checkCode(); },
                                               .takesFocus = true},
                                     .leading = Icon{"scan-barcode", 18, themeOf(context).mutedText},
                                     .hasFailed = !error_.isEmpty()};
        const FormSheet sheet{
            .title = title,
            .subtitle = "Scannez le code-barres avec la douchette, ou tapez le numéro puis Entrée.",
            .fields = {FieldWithError{.field = input, .error = error_}},
            .actions = {
                {.label = "Annuler", .look = ButtonLook::Outline, .onTap = [context] { closeOverlay(context); }},
                {.label = "Valider", .onTap = [this] { checkCode(); }}}};
        return ScanListener{[this](const QString& number) { checkNumber(number); }, sheet};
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
    noteEntry(from);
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
    return hasGoneOn && takesText(QApplication::focusWidget()) && !field.hasFocus();
}

class ScanListenerPart final : public WrappingPart<ScanListener> {
public:
    bool isWaiting() const {
        bool isWaiting = true;
        if (view().isWaiting) attempt([&] { isWaiting = view().isWaiting(); });
        return isWaiting;
    }
    void deliver(const QString& number) const { callSafely(view().onScan, number); }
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
bool isShift(const QKeyEvent& key) {  // or another that only changes what is pressed with it
    return (key.key() >= Qt::Key_Shift && key.key() <= Qt::Key_ScrollLock) || key.key() == Qt::Key_AltGr;
}

// A screen reader hands keys on without the time at which they were pressed.
qint64 timeOf(const QKeyEvent& key) { return key.timestamp() ? qint64(key.timestamp()) : qint64(uptime()); }

// Password managers type as fast as a gun, and what signs in may look like a serial number.
bool isOfSignIn(const QString& typed) {
    static const QRegularExpression email{"^\\S+@\\S+\\.\\S+$"};
    const QWidget* field = QApplication::focusWidget();
    return (field && field->inputMethodHints() & Qt::ImhHiddenText) || email.match(typed).hasMatch();
}

QString deviceNumberIn(const QString& typed) {
    static const QRegularExpression serial{"^(?=.*\\d).{8,}$"};  // a word is none
    const QString number = readBarcode(typed);
    return isValidImei(number) || (serial.match(number).hasMatch() && !isOfSignIn(typed)) ? number : QString{};
}

QString textIn(const QWidget* field) {
    return field ? field->inputMethodQuery(Qt::ImSurroundingText).toString() : QString{};
}

// Boxes have others beside the device's number: the article's, the SIM card's, and the maker's name for the model. A
// misread IMEI, alone in a field for numbers, is left to it: it says what is wrong. Such a field takes no comma.
bool isOtherBarcode(const Context& within, const QString& typed) {
    static const QRegularExpression other{"^(\\d{12,13}|\\d{18,}|1P.{6,})$"}, misread{"^\\d{14,17}$"};
    const QString code = azertyDigitFormatter({}, {typed}).text;
    if (isOfSignIn(typed)) return false;
    const bool isAlone = textIn(QApplication::focusWidget()) == code;
    return other.match(code).hasMatch() ||
           (misread.match(code).hasMatch() && (!isAlone || focusedFieldAccepts(within, ",")));
}

}  // namespace

class ScanGun::State final : public ViewState<ScanGun> {
    struct Touched {
        QPointer<QWidget> field;
        std::function<void()> wayBack;  // to what it held
    };
    static constexpr qint64 pace = 60;   // milliseconds from key to key, on average: no hand is as fast
    static constexpr qint64 rest = 400;  // nobody comes from the keys to the trigger sooner

    bool takesKey(const QKeyEvent& key) {
        if (isShift(key)) return false;
        if (isLetter(key)) return typed(key), false;
        const bool isSecondEnd = isEnd(key) && typed_.isEmpty() && std::abs(timeOf(key) - takenAt_) <= pace;
        if (isSecondEnd) return true;  // some guns send two
        const bool isScan = isEnd(key) && timeOf(key) - begunAt_ <= pace * typed_.size();
        const QString number = isScan ? deviceNumberIn(typed_) : QString{};
        // Programs that fill in forms type long numbers, too, but end with Tab.
        const bool isOther =
            isScan && number.isEmpty() && key.key() != Qt::Key_Tab && isOtherBarcode(context(), typed_);
        const bool isTaken = isOther || !number.isEmpty();
        if (isTaken) takeBack(), takenAt_ = timeOf(key);
        reset();
        if (isOther) refuse();
        if (!number.isEmpty()) deliver(number);
        return isTaken;
    }

    void typed(const QKeyEvent& key) {
        const qint64 now = timeOf(key), pause = now - std::exchange(lastAt_, now);
        if (pause > pace) ++entriesByHand;
        if (pause > rest) reset();
        if (typed_.isEmpty()) begunAt_ = now;
        typed_ += key.text();
        QWidget* const field = QApplication::focusWidget();
        if (touched_.empty() || touched_.back().field != field)
            touched_.push_back({field, snapshotFocusedField(context())});
    }

    void reset() {
        typed_.clear();
        touched_.clear();
    }

    void takeBack() {
        for (const auto& [field, wayBack] : touched_ | std::views::reverse)
            if (wayBack) wayBack();
        // A code of four digits, say, was full and led on to the next field.
        QWidget* const first = touched_.front().field;
        if (first && first->isVisible() && first != QApplication::focusWidget())
            context().part()->stage().giveFocus(*first);
    }

    Part* taker() {
        const auto isWaiting = [](Part& part) {
            const auto* listener = dynamic_cast<ScanListenerPart*>(&part);
            return listener && listener->isWaiting();
        };
        const auto hasFocus = [focused = QApplication::focusWidget()](Part& part) {
            return focused && dynamic_cast<ScanListenerPart*>(&part) && part.holds(*focused);
        };
        const Stage& stage = context().part()->stage();
        Part* waiting = stage.findInFront(isWaiting);
        return waiting ? waiting : stage.findInFront(hasFocus);
    }

    void deliver(const QString& number) {
        if (Part* taker = this->taker()) return static_cast<ScanListenerPart*>(taker)->deliver(number);
        showToast(context(), {.title = "Aucun numéro n’est attendu ici.", .description = number, .isFailure = true});
    }

    void refuse() {
        showToast(context(),
                  {.title = "Ce code-barres n’est pas un numéro d’appareil valable.",
                   .description = "Scannez celui qui est marqué IMEI ou S/N. Si c’est lui, il est mal lu ou faux.",
                   .isFailure = true});
    }

    View build(Context&) override {
        return KeyWatch{[this](const QKeyEvent& key) { return takesKey(key); }, view().child};
    }

    QString typed_;  // without a rest
    std::vector<Touched> touched_;
    qint64 begunAt_ = 0, lastAt_ = 0, takenAt_ = -rest;
    const InputWatch clicks_{[](const QEvent& input) {
        if (input.type() != QEvent::MouseButtonPress) return;
        const QPoint point = static_cast<const QMouseEvent&>(input).globalPosition().toPoint();
        if (takesText(QApplication::widgetAt(point))) entriesByHand += 2;
    }};
};
OpenedPart ScanGun::open() { return openState<ScanGun>(); }
