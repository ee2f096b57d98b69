/*
 * Builds the inputs for a device number. Changes of the text run through a chain of formatters, a
 * scan from elsewhere reaches the field through the listener around it, and the button at its end
 * starts a scan of its own. Between listener and input, BehindNumber watches the keys: what is
 * typed by hand after a whole IMEI is held back and passed on to the field that has the focus
 * next.
 */
#include "app/kit/device_number_field.h"

#include <QApplication>
#include <QRegularExpression>

#include "app/kit/adaptive_sheet.h"
#include "app/kit/buttons.h"
#include "app/kit/code_scan.h"
#include "app/kit/input_filters.h"
#include "app/kit/text_fields.h"
#include "engine/views/stage.h"
#include "engine/views/tab_stops.h"
#include "engine/views/typed_run.h"

namespace {

TextValue atMostItsLength(const TextValue& before, const TextValue& now) {
    constexpr int imei = 15;  // as many digits are one, whatever is typed behind them
    const bool isImei = std::ranges::all_of(now.text.left(imei), [](QChar letter) { return letter.isDigit(); });
    return atMost(isImei ? imei : 20)(before, now);
}

// Copied with its name: "IMEI 1 : 35 693803 564380 9".
TextValue onlyItsNumber(const TextValue&, TextValue now) {
    // Fifteen digits with at most one blank, slash or hyphen between two, and no digit right
    // before or after. In the example the 1 can't begin it, as three characters part it from the
    // 35.
    static const QRegularExpression imei{"(?<!\\d)\\d(?:[ /-]?\\d){14}(?!\\d)"};
    for (const auto& found : imei.globalMatch(now.text)) {
        const QString number = normalizeDeviceIdentifier(found.captured());
        if (isValidImei(number) && number != now.text) return TextValue::endingIn(number);
    }
    return now;
}

TextFormatter imeiOrList(std::optional<DeviceCode> kind) {
    return [kind](const TextValue& before, const TextValue& now) {
        // Two runs of eight digits or more make a list, joined by blanks and spared the length
        // limit. A single IMEI written in groups, as 35 693803 564380 9, has no run that long and
        // goes through the usual formatters, each given the result of the one before.
        static const QRegularExpression anyNumber{"\\d{8,}"};
        QStringList numbers;
        for (const auto& found : anyNumber.globalMatch(now.text)) numbers += found.captured();
        if (numbers.size() > 1) return TextValue::endingIn(numbers.join(' '));
        TextValue single = now;
        for (const TextFormatter& formatter : deviceNumberFormatters(kind)) single = formatter(before, single);
        return single;
    };
}

// An empty field takes whatever is scanned, a filled one only what nobody else waits for.
View filledByScan(const Context& context, const auto& field, View shown) {
    const auto take = [context, control = field.control, onScanned = field.onScanned](const QString& number) {
        noteEntry(context);
        control.setText(number);
        if (onScanned) onScanned(number);
    };
    const auto isWaiting = [control = field.control] { return control.text().isEmpty(); };
    return ScanListener{take, std::move(shown), isWaiting};
}

// A full field takes no more letters, though the hand may have gone on to the price, say. A gun goes on to nothing.
struct BehindNumber {
    TextControl number;
    std::function<void()> goOn;
    View child;
    class State;
};
class BehindNumber::State final : public ViewState<BehindNumber> {
    // A field that goes as soon as the model is known has led on by itself. What was typed comes before the next key.
    void closed() override {
        // With keys still held, they go to whatever has the focus after the frame. The run is
        // copied into the callback, since this state is going.
        const Part* next = QApplication::focusWidget() ? partShowing(*QApplication::focusWidget()) : nullptr;
        if (typing_.isRunning() && next) next->stage().afterFrame([typed = typed_] { typeOn(typed); });
    }

    bool takesKey(const QKeyEvent& key) {
        if (!isLetter(key)) return false;
        // Noted before the tests below, so that the pause after the field's own last letter is
        // known for the first one behind it.
        const qint64 pause = timeOf(key) - std::exchange(lastAt_, timeOf(key));
        const TextValue& number = view().number.value();
        const bool isBehind = number.caret == number.text.size() && !number.hasSelection();
        if (!view().goOn || !isBehind || !isValidImei(number.text)) return false;
        // A first key this close to the last is taken and dropped. Once one has been held, the
        // later ones join it whatever their pace, and the whole run is judged in `goOn`.
        if (typed_.text.isEmpty() && pause <= TypedRun::pace) return true;  // the gun's
        typed_.add(key);
        typing_ = whenGunIsDone([this] { goOn(std::exchange(typed_, {})); });
        return true;
    }

    void goOn(const TypedRun& typed) {
        // The focus is moved first, since the run is typed into whatever holds it then. If the
        // number keeps the focus, the run is dropped.
        if (typed.isByHand() && view().number.hasFocus()) view().goOn();
        if (!view().number.hasFocus()) typeOn(typed);
    }
    static void typeOn(const TypedRun& typed) {
        QWidget* const next = QApplication::focusWidget();
        if (next && typed.isByHand()) typeIn(*next, typed.text);
    }

    View build(Context&) override {
        return KeyWatch{[this](const QKeyEvent& key) { return takesKey(key); }, view().child};
    }

    TypedRun typed_;
    qint64 lastAt_ = 0;
    Timer typing_;
};

// The common part of both fields; `scanLabel` names their button.
TextInput numberInput(const Context& context, const auto& field, const QString& scanLabel) {
    const auto scan = [=] {
        const auto tell = [onScanned = field.onScanned](const QString& code) {
            if (onScanned) onScanned(code);
        };
        start(fillFieldFromScan(context, field.control, field.kind, tell));
    };
    return TextInput{.field = {.control = field.control,
                               .hint = field.kind == DeviceCode::SerialNumber ? "N° de série" : "15 chiffres",
                               .spokenLabel = field.label,
                               .formatters = deviceNumberFormatters(field.kind),
                               .onChanged = field.onChanged,
                               .onSubmitted = field.onSubmitted},
                     .trailing = FieldButton{"scan-barcode", scanLabel, scan}};
}

}  // namespace

std::vector<TextFormatter> deviceNumberFormatters(std::optional<DeviceCode> kind) {
    // The order counts: the number is picked out while its separators are still there, keyboard
    // signs become digits before the filter would drop them, and the length is cut last, when the
    // characters that don't belong are gone.
    if (kind == DeviceCode::Imei) return {onlyItsNumber, azertyDigitFormatter, keepDigits(), atMost(15)};
    return {onlyItsNumber, azertyDigitFormatter, keepOnly(isCodeLetter), upperCaseFormatter, atMostItsLength};
}

View ImeiSerialField::build(Context& context) const {
    TextInput input = numberInput(context, *this, "Scanner le code-barres IMEI");
    input.field.takesFocus = takesFocus;
    input.hasFailed = !error.isEmpty() || !control.error().isEmpty();
    return filledByScan(context, *this,
                        FieldWithError{label, BehindNumber{control, goOn, input}, help, error, control});
}

View CompactImeiSerialField::build(Context& context) const {
    TextInput input = numberInput(context, *this, "Scanner — " + label);
    input.hasFailed = hasFailed;
    // These replace the usual formatters, which would cut a pasted list short; imeiOrList runs
    // them itself for a single number.
    if (takesLists && kind != DeviceCode::SerialNumber)
        input.field.formatters = {azertyDigitFormatter, imeiOrList(kind)};
    return filledByScan(context, *this, BehindNumber{control, goOn, input});
}

View DeviceCodeChoice::build(Context&) const {
    // onTap copies `onChanged` instead of keeping `this`, which may be gone by the time of the
    // tap.
    const auto choice = [this](const char* name, DeviceCode each) {
        return AppButton{
            .label = name, .isChosen = each == kind, .onTap = [onChanged = onChanged, each] { onChanged(each); }};
    };
    const View choices = TabGroup{
        .child = buttonRow({choice("IMEI", DeviceCode::Imei), choice("N° de série", DeviceCode::SerialNumber)}),
        .isChoice = true};
    return FieldWithError{.label = label, .field = choices, .help = note};
}

View TabletCodeChoice::build(Context&) const {
    return DeviceCodeChoice{.label = "Cette tablette a :",
                            .note = "Une tablette Wi-Fi seulement n’a pas d’IMEI : prenez son numéro de série.",
                            .kind = kind,
                            .onChanged = onChanged};
}
