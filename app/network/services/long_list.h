#pragma once

#include "app/core/paged_list.h"

// Paged lists to which others add while they are read. Their first page is loaded again and again, and what was loaded
// below it stays.

constexpr auto restNotLoaded = "La suite n’a pas pu être chargée.";

// Reads such a list from an answer, which holds the rows alone, or a page of them with its numbers.
template <Record T>
PageModel<T> pageIn(const Json& told, qint64 number) {
    PageModel<T> page = dataIn<PageModel<T>>({{"data", told}});
    page.pageCourante = number;
    return page;
}

// Adds the rows that were loaded below the first page to one that is loaded again. `order` gives by what the service
// sorts. Where the two first pages have no row in common, too much lies between them, and the list begins again.
template <class Page, class Filters, class Order>
void keepWhatIsBelow(PagedListState<Page>& first, const Providers& providers, const PagedList<Page, Filters>& list,
                     const std::type_identity_t<Filters>& filters, const Order& order) {
    const auto* last = providers.peek(list, filters);
    if (first.all->empty() || !first.hasMore() || !last || !last->hasData()) return;
    const auto known = (*last)->all;
    const size_t pageSize = first.all->size();
    const auto lowest = std::invoke(order, first.all->back());
    bool isContinued = false;
    std::vector<typename decltype(Page::elements)::value_type> below;
    for (const auto& each : *known) {
        const bool isOnFirst =
            std::ranges::find(*first.all, each.id, &std::decay_t<decltype(each)>::id) != first.all->end();
        isContinued |= isOnFirst;
        if (!isOnFirst && !(lowest < std::invoke(order, each))) below.push_back(each);
    }
    if (!isContinued) return;
    std::ranges::move(below, std::back_inserter(*first.all));
    // Where rows have gone, others have moved up to a page that was read before.
    first.page.pageCourante = std::min((*last)->page.pageCourante, qint64(first.all->size() / pageSize));
    if (first.page == (*last)->page && *first.all == *known) first = **last;  // what is under way goes on
}
