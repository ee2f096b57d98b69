#pragma once

#include <any>

#include "app/core/paged_list.h"
#include "app/kit/screen.h"
#include "app/kit/tables.h"

// The shop's record books, described once: a table in a wide window, which grows while it is scrolled; rows of 20 in a
// narrow one. The screen says what is listed, and the page brings the search, the buttons, the waiting and the paging.
//
//     const auto search = chosenIn(context, warrantySearchProvider);
//     const auto list = listed(context, warrantiesProvider, search.value, "Les garanties n’ont pas pu être chargées.");
//     return ListPage{.title = "Garanties",
//                     .search = {"Client ou appareil…", search},
//                     .add = {"Nouvelle garantie", [context] { start(openWarrantyForm(context)); }},
//                     .rows = rowsOf(context, list, warrantiesTable, warrantyRow),
//                     .empty = {.icon = "shield-check", .title = "Aucune garantie", .message = "…"}};

// --- what a list is narrowed by

// A filter's value, which outlives its screen: a provider holds it, alone or as one member of a struct.
template <class T>
struct Chosen {
    T value = {};
    std::function<void(const T&)> set = {};
    bool isSet() const { return value != T{}; }
};
template <class T>
Chosen<T> chosenIn(const Context& page, const Provider<T>& provider);
template <class Whole, class T>
Chosen<T> chosenIn(const Context& page, const Provider<Whole>& provider, T Whole::*part);

struct ListSearch {
    QString hint = {};
    Chosen<QString> text = {};
    Millis delay = 0ms;      // waits for a pause in the typing, where each search asks the service
    TextControl field = {};  // the page's own
    bool isUnderWay = false;
    bool takesFocus = true;  // unless the lead does
};

// What a filter is set to, whatever its kind.
struct AnyChoice {
    std::any value = {};
    bool (*isSame)(const std::any&, const std::any&) = nullptr;
    bool operator==(const AnyChoice& other) const {
        return isSame == other.isSame && (!isSame || isSame(value, other.value));
    }
};
template <class T>
AnyChoice anyChoice(const T& value) {
    return {value, [](const std::any& a, const std::any& b) { return *std::any_cast<T>(&a) == *std::any_cast<T>(&b); }};
}

struct ListFilter {
    View chips;
    bool isOn = false;
    std::function<void()> clear = {};
    AnyChoice chosen = {};
};
template <class T>
using Choices = std::vector<std::pair<QString, std::type_identity_t<T>>>;
template <class T>  // one of a few; chosen once more it shows all again
ListFilter filterBy(const Context& page, const Chosen<T>& kept, const Choices<T>& choices);
template <class T>
ListFilter filterBy(const Chosen<T>& kept, View chips);

// --- what is listed

struct ListPaging {
    qint64 total = 0;   // on the service, or found
    qint64 loaded = 0;  // in hand, before they are searched
    bool hasMore = false;
    qint64 searched = 0;    // the total among which they were found
    qint64 unsearched = 0;  // rows that aren't loaded, and therefore not searched until the user wants more
    std::function<void()> onMore = {};
    bool isLoading = false;
    QString error = {};
};

struct ListSource {
    LoadState state = {};
    std::function<void()> onRetry = {};  // loads the list anew
    std::function<void()> onLeft = {};   // its page was closed
    ListPaging paging = {};
};

template <class Record>
struct Listed {
    SharedRecords<Record> records;  // null until they are known
    ListSource source = {};
    std::shared_ptr<std::any> lastSearch = std::make_shared<std::any>();  // a SearchedSoFar<Record>

    // For lists that the service doesn't narrow: keeps those of the loaded records that are meant, or of which one text
    // holds what is searched for.
    template <class Test>
    Listed only(const Test& isMeant) const;
    template <class Texts>
    Listed matching(const QString& search, const Texts& textsOf) const;
    Listed narrowedTo(SharedRecords<Record> found) const;

    // The result of `totalsOf`, once the records are known. While a search has found nothing yet, it has no sum either.
    template <class Totals>
    std::optional<Totals> summed(Totals (*totalsOf)(const std::vector<Record>&)) const {
        const bool isKnown = records && (!records->empty() || source.paging.unsearched == 0);
        return isKnown ? std::optional{totalsOf(*records)} : std::nullopt;
    }
};

// The rows that a page of the list shows: a narrow window has twenty on each.
struct RowsOnPage {
    int first = 0, end = std::numeric_limits<int>::max();
    bool operator==(const RowsOnPage&) const = default;
};

// What is summed up of these rows alone.
template <class Record, class Totals>
struct PageTotals {
    Listed<Record> list;
    Totals (*totalsOf)(const std::vector<Record>&);
    std::function<View(const std::optional<Totals>& totals)> look;

    View build(Context& context) const {
        const auto [first, end] = context.find<RowsOnPage>();
        const int count = list.records ? int(list.records->size()) : 0;
        if (first == 0 && end >= count) return look(list.summed(totalsOf));
        const auto begin = list.records->begin();
        return look(totalsOf({begin + std::min(first, count), begin + std::min(end, count)}));
    }
};
template <class Page, class Filters>
auto listed(const Context& page, const PagedList<Page, Filters>& list, const std::type_identity_t<Filters>& filters,
            const QString& failureText);
template <class Record, class Key>
Listed<Record> listed(const Context& page, const Loader<std::vector<Record>, Key>& list,
                      const std::type_identity_t<Key>& key, const QString& failureText);

struct ListRows {
    ListSource source = {};
    int count = 0;
    View table = {};  // for a wide window; without it the rows stand there too
    std::function<View(int)> row = {};
    std::function<QString(int)> heading = {};  // what a row stands under in a narrow window: its day, say
};
template <class Record>
using TableOf = std::function<View(const Context& page, const SharedRecords<Record>& records)>;
template <class Record>
using RowOf = std::function<View(const Context& page, const Record& record)>;
template <class Record>
ListRows rowsOf(const Context& page, const Listed<Record>& list, const std::type_identity_t<TableOf<Record>>& table,
                const std::type_identity_t<RowOf<Record>>& row);

// --- the page

struct ListAdd {
    QString label = {};
    std::function<void()> onTap = {};
    QString firstLabel = {};  // while there is nothing yet, if it is called otherwise then
};

struct ListPage {
    int side = 0;  // of lists with two sides, as received and sent: the list begins anew when it changes
    QString title, subtitle = {};
    std::vector<View> actions = {};  // beside the title
    View lead = {};                  // whose records these are, or a choice of the side
    ListSearch search = {};
    ListAdd add = {};
    std::vector<Action> otherActions = {};  // which a narrow window offers beside `add`
    std::vector<ListFilter> filters = {};
    View summary = {}, extra = {};
    ListRows rows = {};
    View foot = {};  // below all rows
    MessageState empty;
    QString noMatch = {};  // told when a search or filter leaves nothing, instead of the usual words
    QString noMatchTitle = "Aucun résultat";
    QString countedAs = {};  // "vente": the foot tells how many there are
    class State;
    static OpenedPart open();
};

// ---

// A search waits for a pause in the typing. Somebody else may have signed in by then, and begins without it.
template <class T>
std::function<void(const T&)> inThisSession(const Context& page, std::function<void(const T&)> set) {
    return [page, set, session = page.read(sessionRevisionProvider)](const T& value) {
        if (page.read(sessionRevisionProvider) == session) set(value);
    };
}

template <class T>
Chosen<T> chosenIn(const Context& page, const Provider<T>& provider) {
    return {page.watch(provider),
            inThisSession<T>(page, [page, &provider](const T& value) { page.providers().set(provider, value); })};
}

template <class Whole, class T>
Chosen<T> chosenIn(const Context& page, const Provider<Whole>& provider, T Whole::*part) {
    return {page.watch(provider).*part, inThisSession<T>(page, [page, &provider, part](const T& value) {
                Whole whole = page.read(provider);
                whole.*part = value;
                page.providers().set(provider, std::move(whole));
            })};
}

bool isFoundIn(const QStringList& texts, const QString& search);  // whatever the case and the accents

// Rows are only added to a list at its end, and each page searches those that it brings.
template <class Record>
struct SearchedSoFar {
    SharedRecords<Record> rows;
    QString search;
    size_t count = 0;
    std::shared_ptr<std::vector<Record>> found = std::make_shared<std::vector<Record>>();
};
extern const Provider<std::shared_ptr<std::any>, bool> lastSearchProvider;  // a wide window may search other texts

View choiceChip(const Context& page, const QString& label, bool isSelected, std::function<void()> onTap);
View chipRow(std::vector<View> chips);

template <class T>
ListFilter filterBy(const Chosen<T>& kept, View chips) {
    return {std::move(chips), kept.isSet(), [kept] { kept.set({}); }, anyChoice(kept.value)};
}

template <class T>
ListFilter filterBy(const Context& page, const Chosen<T>& kept, const Choices<T>& choices) {
    std::vector<View> chips;
    for (const auto& [label, value] : choices) {
        const bool isChosen = kept.value == value;
        const T next = isChosen ? T{} : value;
        chips.push_back(choiceChip(page, label, isChosen, [set = kept.set, next] { set(next); }));
    }
    return filterBy(kept, chipRow(std::move(chips)));
}

template <class Page, class Filters>
auto listed(const Context& page, const PagedList<Page, Filters>& list, const std::type_identity_t<Filters>& filters,
            const QString& failureText) {
    using Record = typename decltype(Page::elements)::value_type;
    const auto& known = page.watch(list, filters);
    ListSource source{.state = loadStateOf(known, failureText),
                      .onRetry = [page, &list, filters] { page.providers().invalidate(list, filters); },
                      .onLeft = [page, &list, filters] { leaveList(page, list, filters); }};
    if (!known.hasData()) return Listed<Record>{{}, source};
    source.paging = {.total = known->page.total,
                     .loaded = std::ssize(*known->all),
                     .hasMore = known->hasMore(),
                     .onMore = [page, &list, filters] { start(loadMore(page, list, filters)); },
                     .isLoading = known->isLoadingMore,
                     .error = known->loadMoreError};
    return Listed<Record>{known->all, source, page.read(lastSearchProvider, isWideLayout(page))};
}

template <class Record, class Key>
Listed<Record> listed(const Context& page, const Loader<std::vector<Record>, Key>& list,
                      const std::type_identity_t<Key>& key, const QString& failureText) {
    const auto& known = page.watch(list, key);
    const qint64 count = known.hasData() ? std::ssize(*known) : 0;
    return {known.data,
            {.state = loadStateOf(known, failureText),
             .onRetry = [page, &list, key] { page.providers().invalidate(list, key); },
             .paging = {.total = count, .loaded = count}}};
}

template <class Record>
Listed<Record> Listed<Record>::narrowedTo(SharedRecords<Record> found) const {
    Listed narrowed{std::move(found), source};
    ListPaging& paging = narrowed.source.paging;
    paging.total = std::ssize(*narrowed.records);
    if (paging.hasMore) paging.unsearched = std::max<qint64>(1, source.paging.total - paging.loaded);
    return narrowed;
}

template <class Record>
template <class Test>
Listed<Record> Listed<Record>::only(const Test& isMeant) const {
    if (!records) return *this;
    std::vector<Record> found;
    std::ranges::copy_if(*records, std::back_inserter(found), isMeant);
    return narrowedTo(std::make_shared<const std::vector<Record>>(std::move(found)));
}

template <class Record>
template <class Texts>
Listed<Record> Listed<Record>::matching(const QString& search, const Texts& textsOf) const {
    using Searched = SearchedSoFar<Record>;
    if (search.isEmpty() || !records) return *this;
    auto* known = std::any_cast<Searched>(lastSearch.get());
    if (!known || known->rows != records || known->search != search)
        known = &lastSearch->emplace<Searched>(Searched{records, search});
    for (; known->count < records->size(); ++known->count)
        if (const Record& next = (*records)[known->count]; isFoundIn(textsOf(next), search))
            known->found->push_back(next);
    Listed found = narrowedTo(known->found);
    found.source.paging.searched = source.paging.total;
    return found;
}

template <class Record>
ListRows rowsOf(const Context& page, const Listed<Record>& list, const std::type_identity_t<TableOf<Record>>& table,
                const std::type_identity_t<RowOf<Record>>& row) {
    const auto records = list.records ? list.records : std::make_shared<const std::vector<Record>>();
    return {.source = list.source,
            .count = int(records->size()),
            .table = table && isWideLayout(page) ? table(page, records) : View{},
            .row = [page, records, row](int index) -> View {
                const Record& record = (*records)[index];
                if constexpr (requires { quint64(record.id); }) return keyed(quint64(record.id), row(page, record));
                return row(page, record);
            }};
}
