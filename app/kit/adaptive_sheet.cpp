#include "app/kit/adaptive_sheet.h"

#include "app/kit/input_watch.h"
#include "app/kit/page_layout.h"
#include "app/kit/text_fields.h"
#include "app/kit/theme.h"
#include "engine/views/close_guard.h"

namespace {

View guarded(View content, const SheetOptions& options, bool ignoresClicksOutside) {
    content = Provide<SmallForm>{{}, std::move(content)};  // Enter here doesn't save the form it was opened from
    if (!options.guardsInput) return content;
    return UnsavedInputGuard{.child = std::move(content), .ignoresClicksOutside = ignoresClicksOutside};
}

// Both take their colours as they are built, for the theme may change while they are open.
struct DialogPanel {
    double width;
    View content;
    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        return Box{.width = width,
                   .padding = {0, gap12, 0, 0},
                   .fill = theme.background,
                   .border = {theme.border},
                   .radius = theme.dialogRadius,
                   .shadow = {faded(theme.isDark ? Qt::black : theme.foreground, 0.1), 24, 8},
                   .child = Provide<PagePlace>{{.isInDialog = true}, content}};
    }
};

struct SheetPanel {
    View content;
    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        return Box{.fill = theme.background,
                   .border = {theme.border},
                   .radius = {20, 20, 0, 0},
                   .shadow = {faded(Qt::black, 0.1), 18, 6},
                   .child = content};
    }
};

Overlay dialog(const Theme& theme, View content, double width) {
    return {.content = DialogPanel{width, std::move(content)},
            .place = Stand::Center,
            .heightShare = 0.95,
            .barrier = theme.barrier};
}

Overlay sheet(const Theme& theme, View content, double heightFraction) {
    return {.content = SheetPanel{std::move(content)},
            .place = Stand::Bottom,
            .heightShare = heightFraction,
            .barrier = theme.barrier,
            .transition = Transition::sheet};
}

// Provided to all fields and choices within a sheet.
struct EntryNote {
    std::shared_ptr<bool> isTouched;
    bool operator==(const EntryNote&) const = default;
};

bool isTypedIn(const QWidget& widget) { return widget.testAttribute(Qt::WA_InputMethodEnabled); }

bool isTyping(const QEvent& input) {
    const QEvent::Type type = input.type();
    const bool isKey = type == QEvent::KeyPress && static_cast<const QKeyEvent&>(input).key() != Qt::Key_Escape;
    return isKey || type == QEvent::InputMethod || type == QEvent::MouseButtonPress;
}

}  // namespace

Overlay adaptiveSheet(const Context& from, View content, const SheetOptions& options) {
    const Theme& theme = themeOf(from);
    if (!theme.isTouch) return dialog(theme, guarded(std::move(content), options, false), options.dialogWidth);
    return sheet(theme, guarded(std::move(content), options, true), options.heightFraction);
}

void leaveSheet(const Context& within) {
    if (mayClose(within, CloseBy::Back, [within] { leaveSheet(within); })) closeOverlay(within);
}

Task<bool> askToGiveUpEntry(Context from) {
    return showConfirmDialog(std::move(from), {.title = "Abandonner la saisie ?",
                                               .message = "Ce que vous avez tapé ne sera pas enregistré.",
                                               .confirmLabel = "Abandonner",
                                               .isDestructive = true});
}

void noteEntry(const Context& within) {
    if (const auto& isTouched = within.find<EntryNote>().isTouched) *isTouched = true;
}

void forgetEntry(const Context& within) {
    if (const auto& isTouched = within.find<EntryNote>().isTouched) *isTouched = false;
}

// A field that has the keyboard from the start doesn't count as touched: nothing was typed yet.
class UnsavedInputGuard::State final : public ViewState<UnsavedInputGuard> {
    void opened() override {
        afterFrame([this] { watchInput(); });
    }

    void watchInput() {
        if (isWideLayout(context())) focusFirstField(context());
        QWidget* focused = QApplication::focusWidget();
        const auto hear = [this](const QEvent& input) { *isTouched_ |= isTyping(input); };
        if (focused && context().part()->holds(*focused)) firstField_ = std::make_unique<InputWatch>(hear, *focused);
        field_ = focused;
        QObject::connect(qApp, &QApplication::focusChanged, &fields_, [this](QWidget*, QWidget* now) {
            if (!now || !isTypedIn(*now) || !isShown() || !context().part()->holds(*now)) return;
            *isTouched_ |= std::exchange(field_, now) != now;  // after a dialog it only comes back to the same
        });
    }

    void updated(const UnsavedInputGuard&) override { isGivenUp_ = false; }

    bool holds() const { return view().holds ? *view().holds && !isGivenUp_ : *isTouched_; }

    void refused(CloseBy how, const std::function<void()>& again) {
        const bool isIgnored = how == CloseBy::ClickOutside && view().ignoresClicksOutside;
        if (!isIgnored && !isAsking_) start(ask(again));
    }

    Task<void> ask(std::function<void()> leave) {
        isAsking_ = true;
        const auto question = view().question;
        const bool isGivenUp =
            co_await (question ? showConfirmDialog(context(), *question) : askToGiveUpEntry(context()));
        isAsking_ = false;
        if (!isGivenUp || !isShown()) co_return;
        *isTouched_ = false;
        isGivenUp_ = true;
        leave();
    }

    View build(Context&) override {
        return Provide<EntryNote>{
            {isTouched_},
            CloseGuard{[this] { return holds(); }, [this](CloseBy how, const auto& again) { refused(how, again); },
                       view().child}};
    }

    std::unique_ptr<InputWatch> firstField_;
    QPointer<QWidget> field_;  // the last one that had the keyboard
    QObject fields_;           // ends the hearing of those that get the keyboard later
    const std::shared_ptr<bool> isTouched_ = std::make_shared<bool>(false);
    bool isAsking_ = false, isGivenUp_ = false;
};
OpenedPart UnsavedInputGuard::open() { return openState<UnsavedInputGuard>(); }
