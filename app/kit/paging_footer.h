#pragma once

#include "engine/views/view.h"

// Under a list that shows one numbered page at a time. An action left out is disabled.
struct PagerBar {
    int page = 1, pageCount = 1;
    QString error = {};
    std::function<void()> onPrevious = {}, onNext = {};
    std::function<void()> onRetry = {};
    View build(Context& context) const;
};

// Under a list that grows while it is scrolled.
struct LoadMoreFooter {
    bool isLoading = false;
    QString error = {};
    QString endText = {};
    std::function<void()> onRetry;
    View build(Context& context) const;
};
