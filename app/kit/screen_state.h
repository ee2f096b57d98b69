#pragma once

#include "app/core/api_client.h"

// Helpers for screens that load something: failures, progress and another attempt.

// The text for the user: the service's own words, or else the screen's.
QString failureMessage(const std::exception_ptr& failure, const QString& otherwise);

bool isMissing(const std::exception_ptr& failure);  // the service knows no such thing

// The progress of a list or record that has nothing to show yet.
struct LoadState {
    bool isLoading = false;
    QString error = {};
    bool isGone = false;  // there is no such record: another attempt is of no use
    bool operator==(const LoadState&) const = default;
};
template <class T>
LoadState loadStateOf(const Loaded<T>& list, const QString& otherwise) {
    if (list.hasData()) return {};
    if (list.isLoading) return {.isLoading = true};  // also after a failure: it is tried again
    return {.error = failureMessage(list.failure, otherwise), .isGone = isMissing(list.failure)};
}

// The action of a button that tries it again.
template <class Source, class... Key>
std::function<void()> loadingAgain(const Providers& providers, const Source& source, const Key&... key) {
    return [providers, &source, key...] { providers.invalidate(source, key...); };
}
