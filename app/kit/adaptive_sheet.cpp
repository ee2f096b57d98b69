#include "app/kit/adaptive_sheet.h"

#include "app/kit/page_layout.h"
#include "app/kit/text_fields.h"
#include "app/kit/theme.h"
#include "engine/views/close_guard.h"
#include "engine/views/scroll.h"

namespace {

// Takes its looks as it is built, for theme and width may change while it is open.
struct SheetPanel {
    double dialogWidth;
    View content;

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        Box panel{.fill = theme.background,
                  .border = {theme.border},
                  .child = Provide<PageFrame>{{.isInDialog = true}, content}};
        if (theme.isTouch) {
            panel.radius = {20, 20, 0, 0};
            panel.shadow = {faded(Qt::black, 0.1), 18, 6};
        } else {
            panel.width = dialogWidth;
            panel.padding = {0, gap12, 0, 0};
            panel.radius = theme.dialogRadius;
            panel.shadow = {faded(theme.isDark ? Qt::black : theme.foreground, 0.1), 24, 8};
        }
        return panel;
    }
};

void adapt(const Context& host, Overlay& sheet) {
    const Theme& theme = themeOf(host);
    sheet.position = theme.isTouch ? Stand::Bottom : Stand::Center;
    sheet.heightShare = theme.isTouch ? 0.92 : 0.95;
    sheet.barrier = theme.barrier;
    sheet.transition = theme.isTouch ? Transition::sheet : Transition::dialog;
}

// Provided to all fields and choices within a sheet.
struct EntryNote {
    std::shared_ptr<bool> isTouched;
    bool operator==(const EntryNote&) const = default;
};

}  // namespace

Overlay adaptiveSheet(View content, const SheetOptions& options) {
    if (options.guardsInput) content = UnsavedInputGuard{std::move(content)};
    // A sheet's fields belong to no form below, and nothing floats over them.
    content = Provide<EntryNote>{{}, Provide<CoveredBelow>{{}, std::move(content)}};
    return {.content = SheetPanel{options.dialogWidth, std::move(content)}, .adapt = adapt};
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

class UnsavedInputGuard::State final : public ViewState<UnsavedInputGuard> {
    void opened() override {
        afterFrame([this] { focusFirstField(context()); });
    }

    void updated(const UnsavedInputGuard&) override { isGivenUp_ = false; }

    bool holds() const { return view().holds ? *view().holds && !isGivenUp_ : *isTouched_; }

    void refused(CloseBy how, const std::function<void()>& again) {
        const bool isSlip = how == CloseBy::ClickOutside && !isWideLayout(context());  // most of a sheet's window
        if (!isSlip && !isAsking_) start(askToLeave(again));
    }

    Task<void> askToLeave(std::function<void()> leave) {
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

    const std::shared_ptr<bool> isTouched_ = std::make_shared<bool>(false);
    bool isAsking_ = false, isGivenUp_ = false;
};
OpenedPart UnsavedInputGuard::open() { return openState<UnsavedInputGuard>(); }
