#pragma once

#include "app/core/api_client.h"

// What screens would otherwise each keep in their own way while they are shown.

// What to tell the user of a failure: the service's own words, or else a text of the screen.
QString failureMessage(const std::exception_ptr& failure, const QString& otherwise);

bool isMissing(const std::exception_ptr& failure);  // the service knows no such thing

// How far a list has come, when it has nothing to show yet.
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

// What a button does that tries it again.
template <class Source, class... Key>
std::function<void()> loadingAgain(const Providers& providers, const Source& source, const Key&... key) {
    return [providers, &source, key...] { providers.invalidate(source, key...); };
}
