#pragma once

#include "app/core/api_client.h"
#include "app/records/page.h"

// Lists that the service gives page by page, and that grow while they are scrolled. Screens watch one like any loader;
// every write to shop data has it begin again with its first page.
//
//     Task<PageModel<VenteModel>> fetchSalesPage(Providers providers, SalesFilters filters, qint64 page);
//     const PagedList<PageModel<VenteModel>, SalesFilters> salesListProvider = pagedList<fetchSalesPage>();

template <class Page>
struct PagedListState {
    Page page;  // the latest, with the elements of all pages so far
    bool isLoadingMore = false;
    QString loadMoreError = {};

    bool hasMore() const { return page.pageCourante < page.dernierePage; }
    bool operator==(const PagedListState&) const = default;
};

template <class Page, class Filters>
struct PagedList : Loader<PagedListState<Page>, Filters> {
    Task<Page> (*fetch)(Providers, Filters, qint64 page);
    const char* failureText;  // when a later page can't be loaded for no reason of the service's
};

template <auto fetch>
constexpr auto pagedList(const char* failureText = "La suite de la liste n'a pas pu être chargée.");

// Adds the next page. It does nothing while one is on its way, and when there is none; a failure stands in the state.
template <class Page, class Filters>
Task<void> loadMore(Providers providers, const PagedList<Page, Filters>& list, std::type_identity_t<Filters> filters);

// Shows a changed record in its place at once, whether or not the list can be loaded again.
template <class Page, class Filters, class Record>
void showChanged(const Providers& providers, const PagedList<Page, Filters>& list,
                 const std::type_identity_t<Filters>& filters, const Record& changed);

// ---

template <auto fetch, class Page, class Filters>
constexpr PagedList<Page, Filters> pagedListOf(Task<Page> (*)(Providers, Filters, qint64), const char* failureText) {
    const auto loadFirst = [](Ref ref, Filters filters) -> Task<PagedListState<Page>> {
        ref.watch(apiClientProvider);
        ref.watch(shopDataRevisionProvider);
        co_return PagedListState<Page>{co_await fetch(ref, filters, 1)};
    };
    return {{loadFirst}, fetch, failureText};
}

template <auto fetch>
constexpr auto pagedList(const char* failureText) {
    return pagedListOf<fetch>(fetch, failureText);
}

template <class Page, class Filters>
Task<void> loadMore(Providers providers, const PagedList<Page, Filters>& list, std::type_identity_t<Filters> filters) {
    const auto current = [&] { return providers.read(list, filters); };
    if (!current().hasData() || current().isLoading) co_return;
    PagedListState<Page> state = *current();
    if (state.isLoadingMore || !state.hasMore()) co_return;

    providers.setData(list, filters, {state.page, true});
    const auto grown = current().data;
    try {
        Page next = co_await list.fetch(providers, filters, state.page.pageCourante + 1);
        next.elements.insert(next.elements.begin(), state.page.elements.begin(), state.page.elements.end());
        state = {std::move(next)};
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
    if (current().data == grown) providers.setData(list, filters, std::move(state));
}

template <class Page, class Filters, class Record>
void showChanged(const Providers& providers, const PagedList<Page, Filters>& list,
                 const std::type_identity_t<Filters>& filters, const Record& changed) {
    const auto known = providers.read(list, filters).data;
    if (!known) return;
    PagedListState<Page> state = *known;
    const auto shown = std::ranges::find(state.page.elements, changed.id, &Record::id);
    if (shown == state.page.elements.end()) return;
    *shown = changed;
    providers.setData(list, filters, std::move(state));
    providers.invalidate(list, filters);
}
