/*
 * Lays out a described list as one growing page in a wide window, or as pages of 20 rows in a
 * narrow one. The outer state stands between the screen's data and both layouts: it keeps the last
 * loaded rows for a moment while others load, and drives a search on through rows that aren't
 * loaded yet. insteadOfRows() then decides whether rows or a message appear. The narrow layout has
 * a state of its own for the page number, the scroll position and the asking for missing rows.
 * Choices of the user go back through the setters in the description, and return as a new
 * description.
 */
#include "app/kit/list_page.h"

#include "app/kit/chips.h"
#include "app/kit/landmark.h"
#include "app/kit/loading_effects.h"
#include "app/kit/paging_footer.h"
#include "app/kit/round_button.h"
#include "app/kit/search_field.h"
#include "engine/views/lasting.h"

namespace {

View stacked(std::vector<View> parts, double gap) { return Column{.gap = gap, .children = std::move(parts)}; }

// Decides between "no match" and "nothing here yet". Whether a filter counts is told by its isOn,
// not by comparing its value.
bool isNarrowed(const ListPage& page) {
    return page.search.text.isSet() || std::ranges::any_of(page.filters, &ListFilter::isOn);
}
// Compares values, not chips or callbacks, since those are built anew with each description. A
// different number of filters counts as a change, too.
bool isNarrowedOtherwise(const ListPage& before, const ListPage& now) {
    return before.search.text.value != now.search.text.value ||
           !std::ranges::equal(before.filters, now.filters, {}, &ListFilter::chosen, &ListFilter::chosen);
}
// Captures copies of the search and the filters, so the action doesn't depend on the page that
// made it. The setter may be empty when a page has no search, hence the test.
std::function<void()> showingAll(const ListPage& page) {
    return [search = page.search, filters = page.filters] {
        search.field.setText({});  // it may still wait to be searched for
        if (search.text.set) search.text.set({});
        for (const ListFilter& filter : filters) filter.clear();
    };
}

// Without a hint there is no search, and the empty view tells the layouts so. A page that gives a
// hint must give text.set as well, for it is called untested. Words are trimmed before they are
// kept, so blanks at either end don't make another search. The side is part of the key, which
// gives each side a field of its own.
View searchField(const ListPage& page) {
    if (page.search.hint.isEmpty()) return {};
    const SearchField field{.hint = page.search.hint,
                            .control = page.search.field,
                            .text = page.search.text.value,
                            .takesFocus = page.search.takesFocus,
                            .delay = page.search.delay,
                            .onChanged = [set = page.search.text.set](const QString& text) { set(text.trimmed()); },
                            .isSearching = page.search.isUnderWay};
    return lasting(QString{"recherche %1"}.arg(page.side), field);
}
View addButton(const ListPage& page, const QString& label) {
    return AppButton{.label = label, .icon = "plus", .onTap = page.add.onTap};
}
View filterRows(const ListPage& page) {
    if (page.filters.empty()) return {};
    Column rows{.gap = gap8};
    for (const ListFilter& filter : page.filters) rows.children.push_back(filter.chips);
    return rows;
}
View filtersInOneLine(const ListPage& page) {
    Row line{.gap = gap16};
    for (const ListFilter& filter : page.filters) line.children.push_back(Shrinking{filter.chips});
    return page.filters.empty() ? View{} : line;
}

// "Recherché dans 40 lignes sur 10 000."
QString reachOf(const ListPaging& paging) {
    // With 40 rows loaded and 9960 unsearched, the second number is 40 + 9960 = 10 000.
    return "Recherché dans " + formatCountOf(paging.loaded, "ligne") + " sur " +
           formatCount(paging.loaded + paging.unsearched) + ".";
}
View searchFurther(const ListPaging& paging) {
    return AppButton{.label = "Chercher plus loin", .look = ButtonLook::Outline, .onTap = paging.onMore};
}
// For a search that has no match among the loaded rows while others remain. Loading and failure
// come first, so the button to search on isn't offered during either; otherwise it goes before the
// ways passed in.
View nothingFoundYet(const ListPaging& paging, std::vector<View> ways) {
    if (paging.isLoading) return LoadingView{};
    if (!paging.error.isEmpty()) return loadFailure(paging.error, paging.onMore);
    ways.insert(ways.begin(), searchFurther(paging));
    return MessageState{.icon = "search",
                        .title = "Rien trouvé pour l’instant",
                        .message = reachOf(paging),
                        .actions = std::move(ways)};
}
// Below what was found among the loaded rows.
View searchedSoFar(const ListPaging& paging) {
    if (paging.isLoading || !paging.error.isEmpty())
        return LoadMoreFooter{paging.isLoading, paging.error, {}, paging.onMore};
    return Column{.gap = gap8,
                  .across = Across::Center,
                  .children = {LoadMoreFooter{.endText = reachOf(paging)}, searchFurther(paging)}};
}

// The message in place of the rows, or nothing when there are rows.
View insteadOfRows(const ListPage& page, bool isTable) {
    const ListSource& source = page.rows.source;
    if (!source.state.error.isEmpty()) return loadFailure(source.state.error, source.onRetry);
    if (source.state.isLoading) {
        constexpr int expected = 8;
        // A table draws its own placeholders, told by RowsToCome how many to expect; elsewhere a
        // skeleton of as many rows stands in.
        return isTable ? View{Provide<RowsToCome>{{expected}, page.rows.table}} : ListSkeleton{expected};
    }
    if (page.rows.count > 0) return {};
    if (source.paging.unsearched > 0) return nothingFoundYet(source.paging, noMatchInList(showingAll(page)).actions);
    if (isNarrowed(page)) {
        MessageState none = isTable ? noMatchInTable(showingAll(page)) : noMatchInList(showingAll(page));
        // noMatch switches both texts: a noMatchTitle without it has no effect.
        if (!page.noMatch.isEmpty()) none.title = page.noMatchTitle, none.message = page.noMatch;
        return none;
    }
    MessageState empty = page.empty;
    // The add button is offered only where the page names no actions of its own and adding is
    // possible.
    if (empty.actions.empty() && page.add.onTap)
        empty.actions = {addButton(page, page.add.firstLabel.isEmpty() ? page.add.label : page.add.firstLabel)};
    if (isTable) empty.frame = MessageState::Frame::Outlined;
    return empty;
}

// The table decides the look of the messages too: with one they take the table's form, without one
// the list's.
View wideRows(const ListPage& page) {
    if (const View instead = insteadOfRows(page, bool(page.rows.table))) return instead;
    return page.rows.table ? page.rows.table : LazyColumn{.count = page.rows.count, .gap = gap8, .row = page.rows.row};
}

View refreshButton(std::function<void()> onTap) {
    return IconOnlyButton{.icon = "refresh-cw", .label = "Actualiser", .onTap = std::move(onTap)};
}

// "1 250 ventes au total"
QString countOf(const ListPage& page) {
    const ListPaging& paging = page.rows.source.paging;
    const qint64 total = std::max(paging.total, paging.searched);
    if (page.countedAs.isEmpty()) return {};
    return formatCountOf(total, page.countedAs) + (total > 1 ? " au total" : "");
}

// A low window shows rows first: the search stands beside the title, and what they sum up to comes after them.
bool showsRowsFirst(QSizeF room) {
    constexpr double enoughForAll = 560;
    return room.height() < enoughForAll;
}

View widePage(const ListPage& page, const ScrollControl& scroll, QSizeF room) {
    const bool isLow = showsRowsFirst(room);
    const ListPaging& paging = page.rows.source.paging;
    // Scrolling may load more unless a load is running, the last one failed or a search has rows
    // left. A failure thus waits for a tap instead of being repeated at each scroll, and a search
    // goes on when the user wants it to.
    const bool canGrow = !paging.isLoading && paging.error.isEmpty() && paging.unsearched == 0;
    // Without rows the message in their place already tells about loading, failure and searching
    // on, so a footer would say it twice.
    const View footer = page.rows.count == 0 ? View{}
                        : paging.unsearched > 0
                            ? searchedSoFar(paging)
                            : LoadMoreFooter{paging.isLoading, paging.error, countOf(page), paging.onMore};
    const View search = searchField(page), add = page.add.onTap ? addButton(page, page.add.label) : View{};
    PageHeader header{.title = page.title, .subtitle = isLow ? QString{} : page.subtitle, .actions = page.actions};
    if (search && isLow)
        header.actions.insert(header.actions.begin(), Box{.width = room.width() * 0.4, .child = search});
    // The add button appears once: here when there is no search or the window is low, otherwise
    // beside the search field further down. In a low window 1000 wide, the search takes 400 of the
    // header.
    if (!search || isLow) header.actions.push_back(add);
    header.actions.push_back(refreshButton(page.rows.source.onRetry));
    ScrollPage shown{.header = header, .control = scroll, .onNearEnd = actionIf(canGrow, paging.onMore)};
    if (isLow) {
        shown.gap = gap12;
        shown.sections = {page.lead, filtersInOneLine(page), wideRows(page), footer, page.summary, page.extra,
                          page.foot};
    } else {
        const View head = search ? View{Row{.gap = gap8, .children = {Expanded{search}, add}}} : View{};
        shown.sections = {page.lead,  head,           filterRows(page), page.summary,
                          page.extra, wideRows(page), footer,           page.foot};
    }
    return shown;
}

constexpr int pageSize = 20;

// Shows 20 rows at a time, and asks for more of them when it comes to where there are none.
struct NarrowListPage {
    ListPage page;
    class State;
};

class NarrowListPage::State : public ViewState<NarrowListPage> {
    void opened() override { askForRows(); }
    // The page number is set back before askForRows(), which works from it. The jump waits for the
    // next frame because the landmark must first have been built with the new rows. hasAsked_ is
    // released when the number of rows changes or a load was under way before, so that the next
    // gap can be asked for.
    void updated(const NarrowListPage& previous) override {
        const ListPage& before = previous.page;
        if (before.side != list().side || isNarrowedOtherwise(before, list())) page_ = 1;
        // Rows that arrive late move the first match again, but only while the offset is still the
        // one of the last jump; once the user has scrolled, the position is left alone.
        const bool hasOthers = before.rows.count != list().rows.count;
        if (before.search.text.value != list().search.text.value || (hasOthers && scroll_.offset() == shownAt_))
            afterFrame([this] { showFound(); });
        if (hasOthers || before.rows.source.paging.isLoading) hasAsked_ = false;
        askForRows();
    }

    // In a low window they begin below its edge. They come a moment later than the words, and then move again, unless
    // the user has.
    void showFound() {
        if (!list().search.text.isSet()) return;
        scroll_.jumpTo(*found_);
        shownAt_ = scroll_.offset();
    }

    const ListPage& list() const { return view().page; }
    // The service's total counts only if more can be loaded; otherwise pages could be turned to
    // that never fill. With 45 rows in total and 20 loaded, (45 + 19) / 20 gives 3 pages. An empty
    // list still has one, which keeps the range in page() valid.
    int pageCount() const {
        const ListPaging& paging = list().rows.source.paging;
        const qint64 known = std::max<qint64>(paging.onMore ? paging.total : 0, list().rows.count);
        return std::max(1, int((known + pageSize - 1) / pageSize));
    }
    // page_ may lie beyond the end after the list has shrunk, so read the number through here.
    int page() const { return std::clamp(page_, 1, pageCount()); }
    // Both ends are limited to the loaded rows. On page 3 with 20 rows loaded, 40 and 60 both
    // become 20: an empty range, which rows() shows as loading.
    int firstRow() const { return std::min((page() - 1) * pageSize, list().rows.count); }
    int endRow() const { return std::min(page() * pageSize, list().rows.count); }

    // Fills a page that has fewer than 20 rows although the list has more. On page 2 with 30 of 45
    // rows loaded, 10 are shown and 30 < 45, so it asks; on page 3 with all 45 loaded it doesn't.
    // In a list narrowed here, total equals the rows found, so a search isn't carried on by this.
    void askForRows() {
        const ListPaging& paging = list().rows.source.paging;
        const bool isShort = endRow() - firstRow() < pageSize && list().rows.count < paging.total;
        if (list().rows.count == 0 || !isShort || paging.isLoading || !paging.error.isEmpty() || !paging.onMore) return;
        // Comes after the other tests, so that the flag is set only when rows are really asked
        // for.
        if (std::exchange(hasAsked_, true)) return;
        afterFrame(paging.onMore);
    }

    // page_ must change first, since askForRows() looks at the rows of the new page. Releasing
    // hasAsked_ lets that page ask even if the one before it already did.
    void turnTo(int page) {
        page_ = page;
        hasAsked_ = false;
        scroll_.jumpTo(0);
        askForRows();
        rebuild();
    }
    void refresh() {
        turnTo(1);
        list().rows.source.onRetry();
    }

    View build(Context&) override {
        return Measured{[this](Context& context, QSizeF room) { return pageIn(context, room); }};
    }

    // The search stands beside the title where it can, which leaves more of a low window to the rows.
    View pageIn(Context& context, QSizeF room) {
        constexpr double enoughForBoth = 640;
        const View search = searchField(list());
        // From a width of 640 the search takes half of it beside the title; below that it gets a
        // line of its own under the bar.
        const bool isBesideTitle = search && room.width() >= enoughForBoth;
        std::vector<View> actions = list().actions;
        if (isBesideTitle) actions.insert(actions.begin(), Box{.width = room.width() / 2, .child = search});
        actions.push_back(refreshButton([this] { refresh(); }));
        const View extra = list().search.text.isSet() ? View{} : list().extra;  // Down leads to what was found
        const std::vector<View> parts =
            showsRowsFirst(room)
                ? std::vector{list().lead, filtersInOneLine(list()), rows(), pager(), list().summary, extra,
                              list().foot}
                : std::vector{list().lead, filterRows(list()), list().summary, extra, rows(), pager(), list().foot};
        // The height of what covers the lower edge is added to the padding, so the last part can
        // be scrolled clear of it.
        const View content = Box{.padding = {gap16, gap12, gap16, context.find<CoveredBelow>().height + gap24},
                                 .child = stacked(parts, gap12)};
        // RowsOnPage surrounds the summaries as well as the rows: a PageTotals among them finds it
        // there and sums up this page alone, on page 2 of a long list rows 20 to 39. The bar and
        // the search stay outside the scrolled part.
        return stacked(
            {ScreenTopBar{
                 .title = list().title, .onBack = [context] { popOrGoDashboard(context); }, .actions = actions},
             search && !isBesideTitle ? View{Box{.padding = {gap16, 0, gap16, gap12}, .child = search}} : View{},
             Box{.height = 1, .fill = themeOf(context).hairline},
             Expanded{Scroll{.control = scroll_, .child = Provide<RowsOnPage>{{firstRow(), endRow()}, content}}}},
            0);
    }

    View rows() {
        // The message carries the landmark as well, so a search that finds nothing is brought into
        // sight like one that does.
        if (const View instead = insteadOfRows(list(), false)) return Landmark{found_, instead};
        if (firstRow() == endRow()) return LoadingView{};
        const ListRows& rows = list().rows;
        std::vector<std::pair<QString, TileGroup>> groups;
        for (int i = firstRow(); i < endRow(); ++i) {
            const QString heading = rows.heading ? rows.heading(i) : QString{};
            // Only neighbours are compared, so rows must come sorted by heading: one that returns
            // after another opens a second group. The test for empty must come first, as back()
            // needs an element. Without a heading function all rows share one group and no
            // caption.
            if (groups.empty() || groups.back().first != heading) groups.push_back({heading, {}});
            groups.back().second.tiles.push_back(i == firstRow() ? Landmark{found_, rows.row(i)} : rows.row(i));
        }
        std::vector<View> shown;
        for (const auto& [heading, group] : groups)
            shown.push_back(stacked({heading.isEmpty() ? View{} : SectionCaption{heading}, group}, gap8));
        return stacked(shown, gap16);
    }
    // Below the last page of an unfinished search stands the offer to search on; on its earlier
    // pages nothing does, as more rows can be seen by turning. Otherwise the count is shown.
    View pager() {
        const ListPaging& paging = list().rows.source.paging;
        const bool isAtEnd = page() == pageCount();
        if (list().rows.count == 0) return {};
        const bool isSearchEnd = paging.unsearched > 0 && isAtEnd;
        const View below = isSearchEnd             ? searchedSoFar(paging)
                           : paging.unsearched > 0 ? View{}
                                                   : LoadMoreFooter{.endText = countOf(list())};
        // A single page needs no bar, except to show a failed load and the way to repeat it. At
        // the end of a search searchedSoFar() already shows the failure, which is why the bar then
        // gets an empty text.
        if (pageCount() < 2 && (isSearchEnd || paging.error.isEmpty())) return below;
        const auto turn = [this](int by, bool isThere) {
            return actionIf(isThere, [this, by] { turnTo(page() + by); });
        };
        const View pages = PagerBar{
            page(),       pageCount(), isSearchEnd ? QString{} : paging.error, turn(-1, page() > 1), turn(1, !isAtEnd),
            paging.onMore};
        return stacked({below, pages}, gap16);
    }

    ScrollControl scroll_;
    const std::shared_ptr<Context> found_ = std::make_shared<Context>();  // what comes first
    // Starts at -1, which no jump has produced, so rows that arrive before the first jump don't
    // cause one.
    double shownAt_ = -1;                                                 // the offset that brought it into sight
    int page_ = 1;
    bool hasAsked_ = false;  // once for what is missing, not at every rebuild
};

}  // namespace

class ListPage::State : public ViewState<ListPage> {
    void opened() override { followPaging(); }
    void updated(const ListPage& previous) override {
        // A load that begins with the same words and filters is a refresh or another side, so the
        // old rows go at once. This must happen before followPaging(), which would otherwise start
        // the wait for them.
        const bool beginsAnew = view().rows.source.state.isLoading && !previous.rows.source.state.isLoading;
        if (beginsAnew && !isNarrowedOtherwise(previous, view())) last_.reset();  // those of another depot, say
        followPaging();
    }
    void closed() override {
        if (const auto& onLeft = view().rows.source.onLeft) onLeft();
    }

    // Runs after each update. It asks for the next part of a running search, then keeps the
    // description whenever it isn't loading. asked_ rises when there is none to compare with or
    // the narrowing differs, so rows added to the same list leave it as it is.
    void followPaging() {
        const ListPaging& paging = view().rows.source.paging;
        if (isSearchingFurther() && !paging.isLoading && paging.error.isEmpty()) afterFrame(paging.onMore);

        if (!view().rows.source.state.isLoading) {
            if (!last_ || isNarrowedOtherwise(*last_, view())) ++asked_;
            last_ = view();
            // Otherwise the timer could still fire and drop the rows that have just arrived.
            wait_.stop();
        } else if (last_ && !wait_.isRunning()) {
            // Started once for each wait and not restarted by updates in between: 300 ms after it
            // began the old rows give way to the placeholders.
            wait_ = after(300ms, [this] { last_.reset(), rebuild(); });
        }
    }

    // One tap looks through so many rows at most, up to the next that matches: a whole book takes minutes.
    void searchFurther() {
        constexpr qint64 rowsAtOnce = 200;
        const ListPaging& paging = view().rows.source.paging;
        // The words and the number of matches are noted as they are now, since a change in either
        // ends the search. With 40 rows loaded the limit is 240: parts are loaded one after
        // another until that many are in hand, another row matches or none remain.
        further_ = {view().search.text.value, view().rows.count, paging.loaded + rowsAtOnce};
        paging.onMore();
    }
    bool isSearchingFurther() const {
        const ListPaging& paging = view().rows.source.paging;
        return paging.unsearched > 0 && paging.error.isEmpty() && paging.loaded < further_.end &&
               view().rows.count == further_.found && view().search.text.value == further_.text;
    }

    // While one types, the last rows stay for a moment: mostly the next ones are there by then.
    ListPage shown() {
        ListPage page = last_ && view().rows.source.state.isLoading ? *last_ : view();
        page.lead = view().lead;
        page.search = view().search;
        page.search.field = search_;
        page.search.isUnderWay = view().rows.source.state.isLoading;
        page.filters = view().filters;
        ListPaging& paging = page.rows.source.paging;
        if (paging.unsearched > 0) {
            // Between two parts nothing is loading for a moment; this keeps the footer from
            // showing its button in that gap.
            paging.isLoading |= isSearchingFurther();
            // For an unfinished search, every "more" in the layouts leads to the bounded search
            // instead of loading one part.
            paging.onMore = [this] { searchFurther(); };
        }
        return page;
    }

    View build(Context& context) override {
        if (isWideLayout(context))
            return Provide<RowsAsked>{{asked_}, Measured{[page = shown(), scroll = scroll_](Context&, QSizeF room) {
                                          return widePage(page, scroll, room);
                                      }}};
        const auto& [label, onTap, firstLabel] = view().add;
        std::vector<Action> actions = view().otherActions;
        // The add action goes before the others, and is left out where nothing can be added.
        if (onTap) actions.insert(actions.begin(), {label, "plus", onTap});
        return FloatingActions{NarrowListPage{shown()}, actions};
    }

    std::optional<ListPage> last_;
    const TextControl search_;
    struct {
        QString text;
        int found = 0;
        qint64 end = 0;  // of the rows to look through
    } further_;
    ScrollControl scroll_;
    Timer wait_;
    int asked_ = 0;  // for something else, so far
};
OpenedPart ListPage::open() { return openState<ListPage>(); }

// Somebody else who signs in begins with none.
const Provider<std::shared_ptr<std::any>, bool> lastSearchProvider{[](Ref& ref, const bool&) {
    ref.watch(apiClientProvider);
    return std::make_shared<std::any>();
}};

// Both sides go through searchForm(), the wanted words just once. An empty search would match any
// row with at least one text; matching() returns before it comes to that.
bool isFoundIn(const QStringList& texts, const QString& search) {
    const QString wanted = searchForm(search);
    return std::ranges::any_of(texts, [&wanted](const QString& text) { return searchForm(text).contains(wanted); });
}

View choiceChip(const Context& page, const QString& label, bool isSelected, std::function<void()> onTap) {
    return ChoicePill{.label = label,
                      .isSelected = isSelected,
                      .look = isWideLayout(page) ? ChipLook::Filter : ChipLook::Pill,
                      .onTap = std::move(onTap)};
}

View chipRow(std::vector<View> chips) { return ChipRow{std::move(chips)}; }
