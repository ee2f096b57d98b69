#pragma once

#include "app/kit/screen_state.h"

// A message in place of content: nothing yet, nothing found, or a failure and the way out of it.
struct MessageState {
    QString icon = {};
    QString title = {};
    QString message;
    std::vector<View> actions = {};
    enum class Frame { None, Outlined, Tinted } frame = Frame::None;
    double minHeight = 0;
    View build(Context& context) const;
};

MessageState loadFailure(const QString& message, std::function<void()> onRetry);
MessageState pageLoadFailure(const QString& message, std::function<void()> onRetry);  // in place of a whole page
MessageState noMatchInList(std::function<void()> onShowAll);
MessageState noMatchInTable(std::function<void()> onClearFilters);

struct LoadingView {
    View build(Context& context) const;
};

// In place of what isn't there yet: a ring, or the shape of a whole RecordPage.
View whileLoading(const LoadState& state, std::function<void()> onRetry);
View recordWhileLoading(const QString& title, const LoadState& state, std::function<void()> onRetry);

// The same for what a loader has yet to give:
//     if (!debts.hasData()) return whileLoading(context, "Les dettes n’ont pas pu être chargées.", debtsProvider);
template <class Source, class... Key>
View whileLoading(const Context& context, const QString& failureText, const Source& source, const Key&... key) {
    return whileLoading(loadStateOf(context.watch(source, key...), failureText), loadingAgain(context, source, key...));
}
template <class Source, class... Key>
View recordWhileLoading(const Context& context, const QString& title, const QString& failureText, const Source& source,
                        const Key&... key) {
    return recordWhileLoading(title, loadStateOf(context.watch(source, key...), failureText),
                              loadingAgain(context, source, key...));
}

// A failure of what was typed or asked for. It comes into sight when it appears.
struct DestructiveAlert {
    QString text, title = {};
    bool operator==(const DestructiveAlert&) const = default;
    class State;
    static OpenedPart open();
};

// Something to know before going on.
struct InfoNote {
    QString title = {}, text;
    bool operator==(const InfoNote&) const = default;
    View build(Context& context) const;
};
