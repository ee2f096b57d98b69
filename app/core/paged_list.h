#pragma once

#include "app/core/loading.h"

// Lists that the service gives page by page, and that grow while they are scrolled. Screens watch one like any loader;
// every write to shop data has it loaded again, as far as it was read.
//
//     Task<PageModel<VenteModel>> fetchSalesPage(Providers providers, SalesFilters filters, qint64 page);
//     const PagedList<PageModel<VenteModel>, SalesFilters> salesListProvider = pagedList<fetchSalesPage>();

template <class Page>
struct PagedListState {
    using Records = decltype(Page::elements);
    Page page;  // the latest: its numbers and sums
    // The records of all pages so far. They grow at their end for everybody who holds them: a copy for each page would
    // cost the more the further one scrolls.
    std::shared_ptr<Records> all;
    size_t firstCount;  // of these, on the first page
    bool isLoadingMore = false;
    QString loadMoreError = {};

    explicit PagedListState(Page first = {})
        : page{std::move(first)},
          all{std::make_shared<Records>(std::exchange(page.elements, {}))},
          firstCount{all->size()} {}
    bool hasMore() const { return page.pageCourante < page.dernierePage; }
    void add(Page next);
    template <class Change>  // other than by growing: a page that is on its way is asked for again
    void changeRecords(const Change& change) {
        isLoadingMore = false;
        all = std::make_shared<Records>(*all);
        change(*all);
    }
    bool operator==(const PagedListState& other) const {
        return page == other.page && *all == *other.all && isLoadingMore == other.isLoadingMore &&
               loadMoreError == other.loadMoreError;
    }
};

template <class Page, class Filters>
struct PagedList : Loader<PagedListState<Page>, Filters> {
    Task<Page> (*fetch)(Providers, Filters, qint64 page);
    const char* failureText;  // when a later page can't be loaded for no reason of the service's
};

template <auto fetch>
constexpr auto pagedList(const char* failureText = "La suite de la liste n’a pas pu être chargée.");

// The first value of a provider that holds a screen's filters. They stay as the user left them until somebody else
// signs in.
//     const Provider<SalesFilters> salesFiltersProvider{nothingChosen<SalesFilters>};
template <class Filters>
Filters nothingChosen(Ref& ref) {
    ref.watch(apiClientProvider);
    return {};
}

// Adds the next page. It does nothing while one is on its way, and when there is none; a failure stands in the state.
template <class Page, class Filters>
Task<void> loadMore(Providers providers, const PagedList<Page, Filters>& list, std::type_identity_t<Filters> filters);

// Loads again whatever is old, except the list that somebody has just scrolled far down: that takes many requests.
void refreshAroundReader(const Providers& providers);

// Loading more notes by itself who scrolls that far.
template <class Page, class Filters>
void noteReadFurther(const Providers& providers, const PagedList<Page, Filters>& list,
                     const std::type_identity_t<Filters>& filters);

// Keeps its first page alone, once nobody reads it any more: whoever comes back begins there.
template <class Page, class Filters>
void leaveList(const Providers& providers, const PagedList<Page, Filters>& list,
               const std::type_identity_t<Filters>& filters);

// --- after a write, with the record that its answer carries: what is on the screen shows it at once, whether or not it
// can be loaded again

template <class Page, class Filters, class Record>
void showChanged(const Providers& providers, const PagedList<Page, Filters>& list,
                 const std::type_identity_t<Filters>& filters, const Record& changed);

// The same for a new one, which comes first. False when the list has it already, or isn't there.
template <class Page, class Filters, class Record>
bool showAdded(const Providers& providers, const PagedList<Page, Filters>& list,
               const std::type_identity_t<Filters>& filters, const Record& added);

// For code that needs several pages at once. They are asked for one after the other.
template <class T>
using PageSource = std::function<Task<PageModel<T>>(qint64 page)>;

template <class T>  // all pages up to `last` as one; those in `known` aren't asked for again
Task<PageModel<T>> allPages(PageSource<T> source, qint64 last, PageModel<T> known = {.pageCourante = 0});

template <class T>
Task<std::optional<T>> findInPages(PageSource<T> source, std::function<bool(const T&)> isWanted);

// The same in a list that is in order: halving it finds an old record with few requests. `isBefore` tells which records
// stand before the place looked for; single ones that are out of order do no harm.
template <class T>
Task<std::optional<T>> findInOrder(PageSource<T> source, std::function<bool(const T&)> isWanted,
                                   std::function<bool(const T&)> isBefore);

// Changes what any other loader shows:
//     showChange(providers, clientDetailProvider, id, [&](ClientDetail& file) { file.client = changed; });
template <class T, class Key>
void showChange(const Providers& providers, const Loader<T, Key>& loader, const std::type_identity_t<Key>& key,
                const std::type_identity_t<std::function<void(T& data)>>& change);

// ---

using ListIdentity = void (*)();  // a list's way to fetch a page
void noteReadFurther(const Providers& providers, ListIdentity list, std::function<void(const Providers&)> keep);
void noteLeft(const Providers& providers, ListIdentity list);

// How many rows at the head of the next page are known: those down to the last known one. Equal ones tell nothing.
template <class Record>
size_t countRepeated(const std::vector<Record>& known, const std::vector<Record>& next) {
    const auto isOnlyOne = [&known](const auto& rows) { return std::ranges::count(rows, known.back()) == 1; };
    if (known.empty() || !isOnlyOne(known) || !isOnlyOne(next)) return 0;
    return std::ranges::find(next, known.back()) - next.begin() + 1;
}

// Where rows have come meanwhile, the next page begins with some that are known. Only an identifier tells them for
// sure: two expenses may be equal.
template <class Page>
void PagedListState<Page>::add(Page next) {
    page = std::move(next);
    Records added = std::exchange(page.elements, {});
    if constexpr (requires { added.front().id; })
        for (const auto& known : *all) std::erase_if(added, [&](const auto& row) { return row.id == known.id; });
    else
        added.erase(added.begin(), added.begin() + countRepeated(*all, added));
    std::ranges::move(added, std::back_inserter(*all));
}

template <auto fetch, class Page, class Filters>
constexpr PagedList<Page, Filters> pagedListOf(Task<Page> (*)(Providers, Filters, qint64), const char* failureText) {
    const auto load = [](Ref ref, Filters filters) -> Task<PagedListState<Page>> {
        watchShopData(ref);
        ref.watch(todayProvider);  // filters such as "this week" mean others then
        const auto shown = ref.lastData<PagedListState<Page>>();
        const qint64 last = shown ? shown->page.pageCourante : 1;
        PagedListState<Page> list{co_await fetch(ref, filters, 1)};
        for (qint64 next = 2; next <= last && list.hasMore() && ref.isCurrent(); ++next)
            list.add(co_await fetch(ref, filters, next));
        co_return list;
    };
    return {{load}, fetch, failureText};
}

template <auto fetch>
constexpr auto pagedList(const char* failureText) {
    return pagedListOf<fetch>(fetch, failureText);
}

template <class Page, class Filters>
Task<void> loadMore(Providers providers, const PagedList<Page, Filters>& list, std::type_identity_t<Filters> filters) {
    const auto current = [&] { return providers.read(list, filters); };
    if (!current().hasData()) co_return;
    try {
        if (current().isLoading) co_await providers.load(list, filters);  // its first page, once more
    } catch (...) {
    }
    if (!current().hasData()) co_return;  // its user may have left meanwhile
    PagedListState<Page> state = *current();
    if (state.isLoadingMore || !state.hasMore()) co_return;

    if (state.page.pageCourante > 1) noteReadFurther(providers, list, filters);  // two may fill the window
    state.isLoadingMore = true;
    state.loadMoreError.clear();
    providers.setData(list, filters, state);
    const auto growing = current().data;
    std::optional<Page> next;
    try {
        next = co_await list.fetch(providers, filters, state.page.pageCourante + 1);
    } catch (const ApiException& failure) {
        state.loadMoreError = failure.message;
    } catch (...) {
        state.loadMoreError = list.failureText;
    }
    // The list may have begun again meanwhile: then it has no use for this page, unless its new first one fails.
    try {
        co_await providers.load(list, filters);
    } catch (...) {
    }
    if (current().data != growing) co_return;
    if (next) state.add(*std::move(next));
    state.isLoadingMore = false;
    providers.setData(list, filters, std::move(state));
}

template <class Page, class Filters>
void noteReadFurther(const Providers& providers, const PagedList<Page, Filters>& list,
                     const std::type_identity_t<Filters>& filters) {
    noteReadFurther(providers, ListIdentity(list.fetch), [&list, filters](const Providers& providers) {
        const auto* known = providers.peek(list, filters);
        const bool isGood = known && known->hasData() && !known->isLoading && !known->hasFailed();
        if (isGood) providers.setData(list, filters, **known);
    });
}

template <class Page, class Filters>
void leaveList(const Providers& providers, const PagedList<Page, Filters>& list,
               const std::type_identity_t<Filters>& filters) {
    noteLeft(providers, ListIdentity(list.fetch));
    const auto* known = providers.peek(list, filters);
    if (!known || !known->hasData() || known->isLoading || (*known)->page.pageCourante < 2) return;
    PagedListState<Page> first = **known;
    first.changeRecords([&first](auto& all) { all.resize(std::min(all.size(), first.firstCount)); });
    first.page.pageCourante = 1;
    providers.setData(list, filters, std::move(first));
}

template <class Page, class Filters, class Record>
void showChanged(const Providers& providers, const PagedList<Page, Filters>& list,
                 const std::type_identity_t<Filters>& filters, const Record& changed) {
    showChange(providers, list, filters, [&changed](PagedListState<Page>& state) {
        state.changeRecords([&changed](std::vector<Record>& all) {
            const auto shown = std::ranges::find(all, changed.id, &Record::id);
            if (shown != all.end()) *shown = changed;
        });
    });
}

template <class Page, class Filters, class Record>
bool showAdded(const Providers& providers, const PagedList<Page, Filters>& list,
               const std::type_identity_t<Filters>& filters, const Record& added) {
    bool isNew = false;
    showChange(providers, list, filters, [&](PagedListState<Page>& state) {
        isNew = std::ranges::find(*state.all, added.id, &Record::id) == state.all->end();
        if (!isNew) return;
        state.changeRecords([&added](std::vector<Record>& all) { all.insert(all.begin(), added); });
        ++state.page.total;
    });
    return isNew;
}

template <class T, class Key>
void showChange(const Providers& providers, const Loader<T, Key>& loader, const std::type_identity_t<Key>& key,
                const std::type_identity_t<std::function<void(T& data)>>& change) {
    if (!providers.isOwnerHere()) return;  // what is on the screen now is another shop's
    const Loaded<T>* known = providers.peek(loader, key);
    if (!known || !known->hasData()) return;
    T data = **known;
    change(data);
    providers.setData(loader, key, std::move(data));
    providers.invalidate(loader, key);
}

template <class T>
Task<PageModel<T>> allPages(PageSource<T> source, qint64 last, PageModel<T> known) {
    while (known.pageCourante < std::min(last, known.dernierePage)) {
        PageModel<T> next = co_await source(known.pageCourante + 1);
        next.pageCourante = known.pageCourante + 1;
        const bool isEnd = next.isEmpty();
        next.elements.insert(next.elements.begin(), std::make_move_iterator(known.elements.begin()),
                             std::make_move_iterator(known.elements.end()));
        known = std::move(next);
        if (isEnd) break;
    }
    co_return known;
}

template <class T>
Task<std::optional<T>> findInPages(PageSource<T> source, std::function<bool(const T&)> isWanted) {
    for (qint64 number = 1;; ++number) {
        const PageModel<T> page = co_await source(number);
        const auto found = std::ranges::find_if(page.elements, isWanted);
        if (found != page.elements.end()) co_return *found;
        if (page.isEmpty() || number >= page.dernierePage) co_return std::nullopt;
    }
}

// Most of what is looked for is near the beginning, so each step reaches only eight times as far as the one before.
template <class T>
Task<std::optional<T>> findInOrder(PageSource<T> source, std::function<bool(const T&)> isWanted,
                                   std::function<bool(const T&)> isBefore) {
    for (qint64 first = 1, number = 1, last = 0;;) {
        const PageModel<T> page = co_await source(number);
        const auto found = std::ranges::find_if(page.elements, isWanted);
        if (found != page.elements.end()) co_return *found;
        if (last == 0) last = page.dernierePage;
        if (first >= last) co_return std::nullopt;
        const bool isFurther = 2 * std::ranges::count_if(page.elements, isBefore) > std::ssize(page.elements);
        // This page is looked at once more in the end: the record may come to it from the one before meanwhile.
        isFurther ? first = number + 1 : last = number;
        number = std::min((first + last) / 2, 8 * first);
    }
}
