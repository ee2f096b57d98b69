#pragma once

#include "app/core/paged_list.h"
#include "app/kit/message_state.h"
#include "app/kit/screen_state.h"
#include "app/kit/theme.h"

// The shop's record books, described once: a table in a wide window, which grows while it is scrolled; cards of 20 in a
// narrow one. The screen loads, searches and filters, and hands over what is left.

struct ListPaging {
    qint64 total = 0;        // on the service
    qint64 loaded = 0;       // in hand, before they are searched
    bool isPartial = false;  // found among the rows in hand: the others are asked for until a page is full
    std::function<void()> onMore = {};
    bool isLoading = false;
    QString error = {};
};

struct ListSource {
    LoadState state = {};
    std::function<void()> onRetry = {};  // loads the list anew
    ListPaging paging = {};
};
template <class Page, class Filters>
ListSource sourceOf(const Context& page, const PagedList<Page, Filters>& list, std::type_identity_t<Filters> filters,
                    const QString& failureText);

struct ListRows {
    int count = 0;
    View table = {};  // for a wide window; without it the rows stand there too
    std::function<View(int)> row = {};
    std::function<QString(int)> heading = {};  // what a row stands under in a narrow window: its day, say
};
template <class Record>
ListRows rowsOf(const Context& page, std::vector<Record> records,
                View (*table)(const Context& page, const std::vector<Record>& records),
                View (*row)(const Context& page, const Record& record));

struct ListPage {
    int side = 0;  // from which the records are seen: from another one the list begins at its first page
    QString title, subtitle = {};
    std::vector<View> actions = {};    // beside the title
    View lead = {};                    // whose records these are, or from which side they are seen
    View search = {}, addButton = {};  // side by side
    View filters = {}, summary = {}, extra = {};
    View foot = {};  // below all rows

    ListSource source = {};
    ListRows rows = {};
    MessageState empty;
    bool isFiltered = false;  // then it says that nothing matches
    std::function<void()> onClearFilters = {};
    QString countedAs = {};  // "vente": a wide window tells at the foot how many there are
    class State;
    static OpenedPart open();
};

// One page of records, without search or pager.
struct PagedListScreen {
    QString title;
    View topBar = {};  // instead of the one with the title
    View header = {};
    LoadState state = {};
    std::function<void()> onRetry;
    int rowCount = 0;
    std::function<View(int)> row;
    MessageState empty;
    View floating = {};  // above the list's lower right corner
    View build(Context& context) const;
};

// ---

template <class Page, class Filters>
ListSource sourceOf(const Context& page, const PagedList<Page, Filters>& list, std::type_identity_t<Filters> filters,
                    const QString& failureText) {
    const auto& known = page.read(list, filters);
    ListSource source{.state = loadStateOf(known, failureText),
                      .onRetry = [page, &list, filters] { page.providers().invalidate(list, filters); }};
    if (known.hasData())
        source.paging = {.total = known->page.total,
                         .loaded = qint64(known->page.elements.size()),
                         .onMore = [page, &list, filters] { start(loadMore(page, list, filters)); },
                         .isLoading = known->isLoadingMore,
                         .error = known->loadMoreError};
    return source;
}

template <class Record>
ListRows rowsOf(const Context& page, std::vector<Record> records,
                View (*table)(const Context& page, const std::vector<Record>& records),
                View (*row)(const Context& page, const Record& record)) {
    const auto kept = std::make_shared<const std::vector<Record>>(std::move(records));
    return {int(kept->size()), isWideLayout(page) ? table(page, *kept) : View{},
            [page, kept, row](int index) { return row(page, (*kept)[index]); }};
}
