/*
 * Takes in a four-digit code and shows a new one to be noted. In CodeEntry, an invisible text
 * field lies over four drawn cells: the field gets the keys, its formatters shape the text, and
 * the state rebuilds the cells from the control. When the fourth digit moves the focus on, a
 * shared flag lets the next entry swallow a Tab that comes too late. The sheet for a new code
 * stands behind a guard that answers an attempt to close it with a question.
 */
#include "app/kit/code_entry.h"

#include "app/kit/form_sheet.h"
#include "app/kit/theme.h"
#include "app/kit/toast.h"
#include "engine/views/close_guard.h"

namespace {

constexpr int codeLength = 4;

// Typing adds to the end and deleting takes from there, wherever the hidden caret stands. A refused code is full, and
// gives way to the next digit.
TextFormatter atEnd(bool isRefused) {
    // Runs after keepDigits and before atMost. With "12" and the caret in front, typing 3 gives
    // "312" with the caret at 1; the growth of 1 picks out "3", and the result is "123".
    return [isRefused](const TextValue& before, const TextValue& now) {
        const auto growth = int(now.text.size() - before.text.size());
        // With a selection the difference in length no longer tells what was typed, so the new
        // text is taken whole.
        if (before.hasSelection()) return TextValue::endingIn(now.text);
        // How much was deleted counts, not where: "123" that became "23" turns into "12".
        if (growth < 0) return TextValue::endingIn(before.text.chopped(-growth));
        const QString typed = now.text.mid(now.caret - growth, growth);
        // A refused "1234" followed by 5 becomes "5". If it isn't refused, the result is "12345",
        // which atMost then has to cut.
        const bool beginsAgain = isRefused && before.text.size() == codeLength && !typed.isEmpty();
        return TextValue::endingIn(beginsAgain ? typed : before.text + typed);
    };
}

// The last digit has led on to the next code. A Tab out of habit comes too late then, and would skip that one.
const Provider<bool> hasLedOnProvider{[](Ref&) { return false; }};

// One drawn digit. It takes no input and knows nothing of the field above it.
struct CodeCell {
    QString digit;
    bool isOpen, isNext, hasFailed;
    View build(Context& context) const;
};

View CodeCell::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const QColor line = hasFailed ? theme.destructive : isNext ? theme.accent : theme.fieldBorder;
    // An empty cell shows nothing, and a hidden digit a dot: a square of 12 with a radius of 6.
    const View mark = digit.isEmpty() ? View{}
                      : isOpen        ? Text{digit, {.size = theme.text.extraLarge, .weight = 700, .lineHeight = 1}}
                                      : View{Box{.width = 12, .height = 12, .fill = theme.foreground, .radius = 6}};
    const View cell = Box{.height = 48,
                          .fill = theme.field,
                          .border = {line, hasFailed || isNext ? 2.0 : 1.0},
                          .radius = theme.controlRadius,
                          .child = Aligned{.child = mark}};
    return Stack{{isNext ? focusHalo(line, theme.controlRadius) : View{}, cell}};
}

}  // namespace

class CodeEntry::State : public ViewState<CodeEntry> {
    void opened() override { listen(); }
    void updated(const CodeEntry&) override { listen(); }
    void listen() {
        // build reads the text and the error from the control, so the cells must follow its
        // changes, also those that aren't typed. The control may be another one after an update,
        // so listening starts again.
        watch_ = view().control.listen([this] { rebuild(); });
    }

    void typed(const QString& code) {
        const CodeEntry now = view();  // the callbacks may remove this entry
        // Taken before the callbacks, like the copy of the view, because this state may be gone
        // when they return.
        const Providers shared = providers();
        noteEntry(context());
        if (now.onChanged) now.onChanged(code);
        if (!now.onCompleted || code.size() != codeLength) return;
        now.onCompleted(code);
        // Only after onCompleted can it be seen whether the focus has left this control, which
        // means that the code has led on.
        shared.set(hasLedOnProvider, !now.control.hasFocus());
    }
    // Any key uses up the flag, so only the very first one after leading on can be swallowed. If
    // that is a digit, a later Tab moves on as usual. The entry must also still be empty.
    bool comesTooLate(const QKeyEvent& key) {
        const bool hasLedOn = context().read(hasLedOnProvider);
        providers().set(hasLedOnProvider, false);
        return hasLedOn && key.key() == Qt::Key_Tab && view().control.text().isEmpty();
    }

    View build(Context&) override {
        const CodeEntry& entry = view();
        const QString code = entry.control.text();
        const bool isRefused = !entry.control.error().isEmpty();
        Row cells{.gap = gap8, .across = Across::Stretch};
        for (int i = 0; i < codeLength; ++i) {
            // With two digits, cell 2 is next. With four, the index is held at 3, so the last cell
            // stays marked instead of none.
            const bool isNext = hasFocus_ && i == std::min<int>(int(code.size()), codeLength - 1);
            cells.children.push_back(Expanded{CodeCell{code.mid(i, 1), isOpen_, isNext, isRefused}});
        }
        const View field = Field{.control = entry.control,
                                 .spokenLabel = entry.label,
                                 .formatters = {keepDigits(), atEnd(isRefused), atMost(codeLength)},
                                 .onChanged = [this](const QString& text) { typed(text); },
                                 .onFocusChanged = [this](bool hasFocus) { hasFocus_ = hasFocus, rebuild(); },
                                 .hidesText = true,
                                 .takesFocus = entry.takesFocus,
                                 .style = {.size = 1, .color = Qt::transparent}};
        const QColor unseen = Qt::transparent;
        // The cells are hidden from screen readers, and the field speaks for them with its label.
        // It is pinned to all four edges, so a tap on any cell reaches it.
        const View input = Stack{{Spoken{.hidesChildText = true, .child = cells},
                                  Pinned{0, 0, 0, 0, Provide<FieldLook>{{unseen, unseen, unseen, unseen}, field}}}};
        const View eye = IconOnlyButton{.icon = isOpen_ ? "eye-off" : "eye",
                                        .label = isOpen_ ? "Masquer le code" : "Afficher le code",
                                        .onTap = [this] { isOpen_ = !isOpen_, rebuild(); }};
        const View watched = KeyWatch{[this](const QKeyEvent& key) { return comesTooLate(key); }, input};
        return FieldWithError{.label = entry.label,
                              .field = Row{.gap = gap4, .children = {Expanded{watched}, eye}},
                              .help = entry.help,
                              .entry = entry.control};
    }

    Subscription watch_;
    bool isOpen_ = false, hasFocus_ = false;
};
OpenedPart CodeEntry::open() { return openState<CodeEntry>(); }

View CodeBoxes::build(Context& context) const {
    const Theme& theme = themeOf(context);
    Row boxes{.gap = gap8, .along = Along::Center};
    QStringList letters;
    for (const QChar letter : code) {
        letters << letter;
        boxes.children.push_back(
            Box{.width = 56,
                .height = 64,
                .fill = theme.muted,
                .border = {theme.border},
                .radius = theme.controlRadius,
                .child = Aligned{.child = Text{letter, {.size = theme.text.huge, .weight = 700, .lineHeight = 1}}}});
    }
    // The letters are parted by spaces so that they are read out one by one: "4071" is spoken as
    // "Code 4 0 7 1".
    return Spoken{.label = "Code " + letters.join(' '), .hidesChildText = true, .child = boxes};
}

namespace {

Task<void> askWhetherNoted(Context sheet) {
    const Question question{.title = "Avez-vous noté le code ?",
                            .message = "Il ne sera plus affiché, et le compte ne s’ouvre pas sans lui.",
                            .confirmLabel = "Oui, fermer",
                            .refusalLabel = "Revoir le code"};
    // The sheet may have gone while the question was open, so it is closed only if it is still
    // shown.
    if (co_await showConfirmDialog(sheet, question) && sheet.isShown()) closeOverlay(sheet);
}

// The guard holds all the time, for there is no state in which the code is known to be noted. The
// buttons are the user's statement and close the sheet directly, without the question.
struct CodeSheet {
    CodeToNote note;

    View build(Context& context) const {
        const auto copy = [context, text = note.copiedText] {
            copyWithConfirmation(context, text, "Numéro et code copiés.");
            closeOverlay(context);
        };
        std::vector<AppButton> buttons{{.label = "C’est noté", .onTap = [context] { closeOverlay(context); }}};
        // Without a text to copy there is just the one button. Otherwise copying comes first, and
        // it closes the sheet as well.
        if (!note.copiedText.isEmpty())
            buttons.insert(buttons.begin(),
                           {.label = "Copier", .look = ButtonLook::Outline, .icon = "copy", .onTap = copy});
        const FormSheet sheet{.title = note.title,
                              .subtitle = note.subtitle,
                              .fields = {Column{.gap = gap16, .children = {note.above, CodeBoxes{note.code}}}},
                              .actions = buttons};
        return CloseGuard{.holds = [] { return true; },
                          .onRefused = [context](CloseBy, const auto&) { start(askWhetherNoted(context)); },
                          .child = sheet};
    }
};

}  // namespace

Task<void> showCodeToNote(Context from, CodeToNote note) {
    co_await showAdaptiveSheet<Nothing>(from, CodeSheet{std::move(note)}, {.guardsInput = false});
}
