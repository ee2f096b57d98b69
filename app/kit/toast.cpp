/*
 * Shows short notices and reports through them how asynchronous work ends. A toast becomes an
 * EndingCard that closes by its time, its buttons or a promise; the last toast's promise is kept
 * in a provider so that the next one can end it. tellOutcome, tellFailure and isStillWanted run
 * their work through failureOf, which shows a waiting notice and turns known exceptions into a
 * value.
 */
#include "app/kit/toast.h"

#include <QClipboard>
#include <QGuiApplication>

#include "app/core/api_client.h"
#include "app/kit/buttons.h"
#include "app/kit/theme.h"
#include "engine/views/awaited.h"
#include "engine/views/notice.h"
#include "engine/views/overlay.h"
#include "engine/views/stage.h"

namespace {

struct ToastCard {
    Toast toast;
    bool isAtWork = false;
    View build(Context& context) const;
};

View ToastCard::build(Context& context) const {
    const Theme& theme = themeOf(context);
    // The first case that holds wins: work in progress, failure, an offered action, then plain
    // success.
    const View mark = isAtWork                       ? View{Spinner{18, theme.mutedText}}
                      : toast.isFailure              ? Icon{"circle-alert", 18, theme.destructive}
                      : !toast.actionLabel.isEmpty() ? Icon{"info", 18, theme.mutedText}
                                                     : Icon{"circle-check", 18, theme.accent};
    const auto act = [context, onAction = toast.onAction] {
        closeOverlay(context);
        if (onAction) onAction();
    };
    const View action =
        toast.actionLabel.isEmpty()
            ? View{}
            : AppButton{
                  .label = toast.actionLabel, .look = ButtonLook::Outline, .size = ButtonSize::Small, .onTap = act};
    const View description = toast.description.isEmpty()
                                 ? View{}
                                 : Text{toast.description, {.size = theme.text.extraSmall, .color = theme.mutedText}};
    const View texts = Column{.across = Across::Start,
                              .children = {Text{toast.title, {.size = theme.text.small, .weight = 500}}, description}};
    const View close = IconOnlyButton{
        .icon = "x", .label = "Fermer", .size = ButtonSize::Small, .onTap = [context] { closeOverlay(context); }};
    return Box{.padding = {gap12, 2, 2, 2},  // so that it fits into the title bar
               .fill = theme.card,
               .border = {theme.border},
               .radius = theme.cardRadius,
               .shadow = {faded(Qt::black, theme.isDark ? 0.4 : 0.12), 6, 2},
               .child = Row{.gap = gap12, .children = {mark, Shrinking{texts}, action, close}}};
}

// Goes with what it tells of.
struct EndingCard {
    ToastCard card;
    Promise<Nothing> end;
    class State;
    static OpenedPart open();
};

class EndingCard::State final : public ViewState<EndingCard> {
    void opened() override { start(closeAtEnd()); }
    // Resolved here too when the card goes for another reason, so that closeAtEnd doesn't wait on.
    void closed() override { view().end.resolve({}); }
    Task<void> closeAtEnd() {
        co_await view().end;
        // By then the card may be closed already, which can be what resolved the promise.
        if (isShown()) closeOverlay(context());
    }
    View build(Context&) override { return view().card; }
};
OpenedPart EndingCard::open() { return openState<EndingCard>(); }

struct LastToast {
    QString title;
    Promise<Nothing> end;
};
const Provider<LastToast> lastToastProvider{[](Ref&) { return LastToast{}; }};

}  // namespace

const Provider<Context> windowProvider{[](Ref&) { return Context{}; }};
Context orWindow(const Context& from) { return from.isShown() ? from : from.read(windowProvider); }

void showToast(const Context& from, Toast toast) {
    if (!from.isShown()) return;
    // The next toast gets a promise of its own; its card and the provider share it.
    const LastToast last = from.providers().read(lastToastProvider), next{toast.title, {}};
    // The same notice again and again, after several scans say, is shown once. An action stays within reach.
    if (last.title == next.title && !toast.onAction) last.end.resolve({});
    from.providers().set(lastToastProvider, next);
    const Millis time = toast.time;
    showNotice(from, {EndingCard{{std::move(toast)}, next.end}, time});
}

namespace {

// None when all went well.
Task<std::optional<ApiException>> failureOf(Context from, Task<void> work) {
    const Promise<Nothing> end;
    // The notice shares `end` with this coroutine, which closes it once the work is over. The five
    // minutes bound how long it stays if that takes longer.
    const Timer waits = after(1s, [from, end] {
        showNotice(from, {EndingCard{{{.title = "Un instant…"}, true}, end}, 5min});
    });
    // Kept rather than told here, so that the waiting notice is ended first and each caller
    // decides how to tell it.
    std::optional<ApiException> failure;
    try {
        co_await work;
    } catch (const ApiException& refusal) {
        failure = refusal;
    } catch (const JsonFailure&) {
        failure = ApiException{"La réponse de Tolvi est illisible."};
    }
    end.resolve({});
    co_return failure;
}

void showFailure(const Context& from, const ApiException& failure) {
    // A failure is told in the window if the page is gone; tellOutcome's success goes to `from`
    // and is then dropped.
    showToast(orWindow(from), {.title = failure.message, .isFailure = true});
}

}  // namespace

Task<void> tellOutcome(Context from, Task<void> work, QString success) {
    const auto failure = co_await failureOf(from, std::move(work));
    if (!failure) co_return showToast(from, {.title = success});
    showFailure(from, *failure);
}

Task<void> tellFailure(Context from, Task<void> work) {
    if (const auto failure = co_await failureOf(from, std::move(work))) showFailure(from, *failure);
}

Task<bool> isStillWanted(Context from, Task<void> work) {
    Awaited next{from};
    const auto failure = co_await failureOf(from, std::move(work));
    // A failure is told while the result is still wanted; arrives() is asked after success alone,
    // as the && below stops before it.
    if (failure && next.isWanted()) showFailure(from, *failure);
    co_return !failure && next.arrives();
}

void copyWithConfirmation(const Context& from, const QString& text, const QString& message) {
    // The text is copied even if `from` is gone; the toast is then left out.
    QGuiApplication::clipboard()->setText(text);
    showToast(from, {message});
}
