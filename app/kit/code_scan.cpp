/*
 * Tells the keys of a barcode gun from those of a hand and brings the scanned number to whoever
 * waits for it. ScanGun watches the keys and lets letters through to the focused field while it
 * records them. When an end key shows that they were a scan, it undoes what they changed, then
 * delivers the number to a ScanListener or explains in a toast why not. The list of touched fields
 * is shared by the whole file, so that undoIfScanned can add to it from outside. The dialog is one
 * such listener, and also accepts a number typed by hand.
 */
#include "app/kit/code_scan.h"

#include <QRegularExpression>

#include "app/kit/form_sheet.h"
#include "app/kit/input_filters.h"
#include "app/kit/theme.h"
#include "app/kit/toast.h"
#include "engine/views/awaited.h"
#include "engine/views/stage.h"
#include "engine/views/typed_run.h"

namespace {

struct CodeScanDialog {
    std::optional<DeviceCode> kind;
    class State;
};

class CodeScanDialog::State : public ViewState<CodeScanDialog> {
    // Also true when no kind is given, as an empty optional differs from SerialNumber.
    bool isImei() const { return view().kind != DeviceCode::SerialNumber; }

    // A serial number is only cleaned, and an IMEI must pass its check. With no kind given, any
    // number that readBarcode finds will do.
    std::optional<QString> code() const {
        if (!isImei()) return cleanSerialNumber(field_.text());
        const QString number = readBarcode(field_.text());
        return isValidImei(number) || (!view().kind && !number.isEmpty()) ? std::optional{number} : std::nullopt;
    }
    QString refusal() const {
        if (!isImei()) return "Un numéro de série compte 6 à 20 lettres et chiffres.";
        return field_.text().size() < 15 ? "Un IMEI compte 15 chiffres."
                                         : "Ce numéro ne passe pas le contrôle IMEI. Scannez à nouveau.";
    }

    // A scan goes through the field, so it meets the same check and the same refusals as a typed
    // number.
    void checkNumber(const QString& number) {
        field_.setText(number);
        checkCode();
    }
    void checkCode() {
        if (const auto valid = code()) return closeOverlay(context(), *valid);
        // Must come before the field is emptied: the refusal depends on the length of the text.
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

Task<std::optional<QString>> openCodeScanDialog(Context from, std::optional<DeviceCode> kind) {
    return showAdaptiveSheet<QString>(std::move(from), CodeScanDialog{kind});
}

Task<void> fillFieldFromScan(Context from, TextControl field, std::optional<DeviceCode> kind,
                             std::function<void(const QString& code)> onScanned) {
    const std::optional<QString> code = co_await openCodeScanDialog(from, kind);
    // The dialog may have been cancelled, or the screen that asked may have gone in the meantime.
    // Either way the field stays as it is and onScanned isn't called.
    if (!code || !from.isShown()) co_return;
    noteEntry(from);
    field.setText(*code);
    onScanned(*code);
}

// --- the gun

namespace {

// The pointer turns null when the widget is deleted, and wayBack may be empty, so both are checked
// before use.
struct Touched {
    QPointer<QWidget> field;
    std::function<void()> wayBack;  // to what it held
};
// Oldest first. The front is the field in which the run began, and the ways back are taken from
// the end.
std::vector<Touched> touched;  // by what is typed now

bool isEnd(const QKeyEvent& key) { return isEnter(key) || key.key() == Qt::Key_Tab; }

// Password managers type as fast as a gun.
bool isText(const QString& typed) {
    static const QRegularExpression wordsOrEmail{"\\s|^\\S+@\\S+\\.\\S+$"};
    const QWidget* field = QApplication::focusWidget();
    // In a field with hidden text everything counts as text, whatever it looks like.
    return (field && field->inputMethodHints() & Qt::ImhHiddenText) || wordsOrEmail.match(typed).hasMatch();
}

// A valid IMEI counts wherever it was typed. Anything else needs at least 8 characters with a
// digit among them and must not look like text: "ABC12345" is long enough, "ABCDEFGH" has no
// digit. An empty result means no device number.
QString deviceNumberIn(const QString& typed) {
    static const QRegularExpression serial{"^(?=.*\\d).{8,}$"};  // a word is none
    const QString number = readBarcode(typed);
    return isValidImei(number) || (serial.match(number).hasMatch() && !isText(typed)) ? number : QString{};
}

QString textIn(const QWidget* field) {
    return field ? field->inputMethodQuery(Qt::ImSurroundingText).toString() : QString{};
}

// Boxes have others beside the device's number: the article's, the SIM card's, and the maker's name for the model. A
// misread IMEI, alone in a field for numbers, is left to it: it says what is wrong. Such a field takes no comma.
bool isOtherBarcode(const Context& within, const QString& typed) {
    // The first pattern takes 12 or 13 digits, except twelve that begin with 221, then 18 digits
    // or more, and 1P with at least 6 characters behind it. The second covers 14 to 17 digits,
    // around the 15 of an IMEI.
    static const QRegularExpression other{"^(?!221\\d{9}$)(\\d{12,13}|\\d{18,}|1P.{6,})$"}, misread{"^\\d{14,17}$"};
    const QString code = azertyDigitFormatter({}, {typed}).text;
    if (isText(typed)) return false;
    // Compared after the same formatter that the dialog's field uses, as the raw keys may differ
    // from what a field holds.
    const bool isAlone = textIn(QApplication::focusWidget()) == code;
    return other.match(code).hasMatch() ||
           (misread.match(code).hasMatch() && (!isAlone || focusedFieldAccepts(within, ",")));
}

}  // namespace

// For changes that typing sets off beyond the text itself. They are noted only while a run is
// being recorded; otherwise the way back is dropped.
void undoIfScanned(std::function<void()> wayBack) {
    if (!touched.empty()) touched.push_back({touched.back().field, std::move(wayBack)});
}

class ScanListenerPart final : public WrappingPart<ScanListener> {
public:
    // A listener without a callback is waiting all the time. The answer also stays true if the
    // callback gives none.
    bool isWaiting() const {
        bool isWaiting = true;
        if (view().isWaiting) attempt([&] { isWaiting = view().isWaiting(); });
        return isWaiting;
    }
    bool takesLateScans() const { return view().takesLateScans; }
    void deliver(const QString& number) const { callSafely(view().onScan, number); }
};
OpenedPart ScanListener::open() { return std::make_unique<ScanListenerPart>(); }

class ScanGun::State final : public ViewState<ScanGun> {
    // The list outlives this state, so its ways back must not be left for another one.
    void closed() override { touched.clear(); }

    // Shift doesn't end a run, as it may be part of typing a letter. Letters are recorded but
    // never held back, since only the end key tells whether they were scanned. Any other key ends
    // the run, and takesEnd has to read the run before it is emptied.
    bool takesKey(const QKeyEvent& key) {
        if (isShift(key)) return false;
        if (isLetter(key)) return typed(key), false;
        const bool isTaken = isEnd(key) && takesEnd(key);
        typed_ = {};
        return isTaken;
    }

    void typed(const QKeyEvent& key) {
        // Measured before the key is added to the run, while lastAt is still that of the letter
        // before.
        const qint64 pause = timeOf(key) - typed_.lastAt;
        if (pause > 2 * TypedRun::pace && typed_.isByHand()) typed_ = {};  // the other hand may hold the gun already
        typed_.add(key);
        // The run consists of this letter alone, so what was noted for an earlier one is out of
        // date. This has to happen before the size of the list is kept below.
        if (typed_.text == key.text()) touched.clear();
        QWidget* const field = QApplication::focusWidget();
        // Begins a second, shorter record after any pause, with the field as it was before this
        // letter. leaveToHand needs it to split the run.
        if (pause > TypedRun::pace) last_ = {{}, {field, snapshotFocusedField(context())}, touched.size()};
        last_.letters.add(key);
        // One snapshot for each stay in a field is enough, as it leads back to before the first
        // letter there.
        if (touched.empty() || touched.back().field != field)
            touched.push_back({field, snapshotFocusedField(context())});
    }

    // The gun may begin right behind what the other hand has typed.
    void leaveToHand() {
        // If a hand typed "12" and the gun then sent 15 digits, the whole run has 17 letters and
        // the last part 15. If those are a valid IMEI, they become the run, and the notes from
        // before the pause give way to the snapshot taken at it. Undoing then leaves "12" in the
        // field.
        const auto& [letters, before, from] = last_;
        if (letters.text.size() == typed_.text.size() || !isValidImei(readBarcode(letters.text))) return;
        typed_ = letters;
        touched.erase(touched.begin(), touched.begin() + from);
        touched.insert(touched.begin(), before);
    }

    bool takesEnd(const QKeyEvent& key) {
        // No letters since the last end key: this one is swallowed only if it follows right behind
        // a scan that was taken.
        if (typed_.text.isEmpty()) return std::abs(timeOf(key) - takenAt_) <= TypedRun::pace;  // some guns send two
        leaveToHand();
        if (typed_.isByHand()) return false;
        const QString number = deviceNumberIn(typed_.text);
        const bool isImei = isValidImei(number), isLate = timeOf(key) - typed_.lastAt > TypedRun::rest;
        // Programs that fill in forms type long numbers, too, but end with Tab.
        const bool isForm = key.key() == Qt::Key_Tab && (number.isEmpty() || !taker());
        const bool isCode = !number.isEmpty() || isOtherBarcode(context(), typed_.text);
        // A valid IMEI is taken even if the end key is late or a Tab. Anything else has to be on
        // time, not look like a filled-in form, and be a known kind of code.
        if (!isImei && (isLate || isForm || !isCode)) return false;
        // Undone before delivery, because the listener may write into the same field, and undoing
        // afterwards would wipe that out.
        takeBack();
        takenAt_ = timeOf(key);
        deliver(number);
        return true;
    }

    void takeBack() {
        // The latest change is undone first, so that each step finds what it left behind and the
        // first field ends as it was before the run.
        for (const Touched& each : touched | std::views::reverse)
            if (each.wayBack) each.wayBack();
        // A code of four digits, say, was full and led on to the next field.
        QWidget* const first = touched.front().field;
        if (first && first->isVisible() && first != QApplication::focusWidget())
            context().part()->stage().giveFocus(*first);
    }

    // The frontmost listener that is waiting comes first, and only without one the listener around
    // the focused widget, even if it isn't waiting. Both searches accept nothing but a
    // ScanListenerPart, which is what makes the static_cast valid. Null if neither finds one.
    ScanListenerPart* taker() {
        const auto isWaiting = [](Part& part) {
            const auto* listener = dynamic_cast<ScanListenerPart*>(&part);
            return listener && listener->isWaiting();
        };
        const auto hasFocus = [focused = QApplication::focusWidget()](Part& part) {
            return focused && dynamic_cast<ScanListenerPart*>(&part) && part.holds(*focused);
        };
        const Stage& stage = context().part()->stage();
        Part* waiting = stage.findInFront(isWaiting);
        return static_cast<ScanListenerPart*>(waiting ? waiting : stage.findInFront(hasFocus));
    }

    void deliver(const QString& number) {
        // A barcode was recognised, but not as a device's number: isOtherBarcode lets it get this
        // far with an empty number.
        if (number.isEmpty())
            return showToast(
                context(),
                {.title = "Ce code-barres n’est pas un numéro d’appareil valable.",
                 .description = "Scannez celui qui est marqué IMEI ou S/N. Si c’est lui, il est mal lu ou faux.",
                 .isFailure = true});
        if (const ScanListenerPart* taker = this->taker()) return taker->deliver(number);
        showToast(context(), {.title = "Aucun numéro n’est attendu ici.", .description = number, .isFailure = true});
    }

    View build(Context&) override {
        return KeyWatch{[this](const QKeyEvent& key) { return takesKey(key); }, view().child};
    }

    // What was scanned for something that didn't come isn't lost without a word.
    void tellForgotten(const std::vector<const QKeyEvent*>& keys) {
        // Goes through the dropped keys by the same rules as takesKey: Shift is passed over,
        // letters add up, and any other key ends the run. Letters with no end key behind them are
        // not reported.
        TypedRun run;
        QStringList numbers;
        for (const QKeyEvent* key : keys) {
            if (isLetter(*key)) {
                run.add(*key);
            } else if (!isShift(*key)) {
                const QString number = isEnd(*key) && !run.isByHand() ? deviceNumberIn(run.text) : QString{};
                if (!number.isEmpty()) numbers += number;
                run = {};
            }
        }
        // Late numbers are delivered one after another, but only to a listener that has asked for
        // them. Otherwise they are listed in a toast.
        const ScanListenerPart* taker = this->taker();
        if (taker && taker->takesLateScans())
            for (const QString& number : numbers) taker->deliver(number);
        else if (!numbers.isEmpty())
            showToast(context(), {.title = "Scanné pendant l’attente, à scanner de nouveau :",
                                  .description = numbers.join(", "),
                                  .isFailure = true});
    }

    // Kept as a member because the callback uses this state.
    const Subscription forgotten_ = onKeysForgotten([this](const auto& keys) { tellForgotten(keys); });
    TypedRun typed_;
    struct {
        TypedRun letters;
        Touched before;
        size_t from = 0;  // of those touched
    } last_;              // since the last pause, however short
    // Starting at 0 would make an end key close to time zero look like the second one of a scan.
    qint64 takenAt_ = -TypedRun::rest;
};
OpenedPart ScanGun::open() { return openState<ScanGun>(); }
