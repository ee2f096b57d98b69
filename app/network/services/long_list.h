#pragma once

#include "app/kit/screen_state.h"

// A list that the service tells page by page, the latest first, while others add to it. Its first page is loaded again
// and again; what was loaded below that stays, and grows while it is scrolled.
template <Record T>
struct LongList {
    std::vector<T> all;
    qint64 pageSize = 0, pagesRead = 1, lastPage = 1;
    bool isLoadingMore = false;
    QString loadMoreError = {};

    bool hasMore() const { return pagesRead < lastPage; }
    bool has(qint64 id) const { return !id || std::ranges::find(all, id, &T::id) != all.end(); }
    bool operator==(const LongList&) const = default;
};

// Whatever stands for a list in an answer: the rows alone, or a page of them with its numbers.
template <Record T>
LongList<T> longListIn(const Json& told) {
    const Json answer = pageEnvelope({{"data", told}});
    const PageShape page = pageShape(answer);
    LongList<T> list{recordsIn<T>(page.elements)};
    list.pageSize = qint64(list.all.size());
    list.lastPage = page.last;
    return list;
}

// For a loader: the new first page, and below it what was loaded there before. `order` gives by what the service sorts.
// Where nothing of the last first page is on this one, too much lies between them, and the list begins again.
template <class List, class Key, class Order>
void keepWhatIsBelow(List& first, const Providers& providers, const Loader<List, Key>& loader,
                     const std::type_identity_t<Key>& key, const Order& order) {
    const Loaded<List>* last = providers.known(loader, key);
    if (!first.hasMore() || !last || !last->hasData()) return;
    const List known = **last;
    const auto isOnFirst = [page = first](const auto& each) { return page.has(each.id); };
    if (std::ranges::none_of(known.all, isOnFirst)) return;
    const auto lowest = std::invoke(order, first.all.back());
    for (const auto& each : known.all)
        if (!isOnFirst(each) && !(lowest < std::invoke(order, each))) first.all.push_back(each);
    first.pagesRead = known.pagesRead;
    first.isLoadingMore = known.isLoadingMore;
    first.loadMoreError = known.loadMoreError;
}

// Adds what comes next. It does nothing while that is on its way, and when there is no more; a failure stands in the
// list.
template <class List, class Key>
Task<void> loadMore(Providers providers, const Loader<List, Key>& loader, std::type_identity_t<Key> key,
                    Task<List> (*fetch)(Providers providers, std::type_identity_t<Key> key, qint64 page)) {
    const auto settled = [](Providers providers, const Loader<List, Key>& loader,
                            Key key) -> Task<std::optional<List>> {
        try {
            if (providers.read(loader, key).isLoading) co_await providers.load(loader, key);  // its first page
        } catch (...) {
        }
        const Loaded<List>& now = providers.read(loader, key);
        co_return now.hasData() ? std::optional{*now} : std::nullopt;
    };
    std::optional<List> list = co_await settled(providers, loader, key);
    if (!list || list->isLoadingMore || !list->hasMore()) co_return;
    list->isLoadingMore = true;
    list->loadMoreError.clear();
    providers.setData(loader, key, *list);

    // Where rows have gone, others have moved up to a page that was read before.
    qint64 page = std::min(list->pagesRead, qint64(list->all.size()) / std::max<qint64>(list->pageSize, 1)) + 1;
    List added;
    QString error;
    try {
        for (; added.all.empty() && page <= list->lastPage; ++page) {
            added = co_await fetch(providers, key, page);
            std::erase_if(added.all, [&list](const auto& each) { return list->has(each.id); });
        }
    } catch (...) {
        error = failureMessage(std::current_exception(), "La suite n’a pas pu être chargée.");
    }
    list = co_await settled(providers, loader, key);
    if (!list || !list->isLoadingMore) co_return;  // it has begun again, or its user has left
    for (const auto& each : added.all)
        if (!list->has(each.id)) list->all.push_back(each);
    list->pagesRead = std::max(list->pagesRead, page - 1);
    list->isLoadingMore = false;
    list->loadMoreError = error;
    providers.setData(loader, key, std::move(*list));
}
