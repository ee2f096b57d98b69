/*
 * Builds the market feed page in two layouts around one FeedChoice: tiles and chips set it, and
 * the lists follow by watching feedChoiceProvider. A wide window shows numbered pages beside the
 * filters, a narrow one a single growing list below shelves of flash sales and arrivals. Both list
 * states hold on to listings already shown, so that a page turn or a reload need not blank the
 * screen. In each, followFeed has to run before the cards are built, since it settles which
 * listings those are.
 */
#include <QApplication>

#include "app/kit/chips.h"
#include "app/kit/landmark.h"
#include "app/kit/loading_effects.h"
#include "app/kit/paging_footer.h"
#include "app/kit/screen.h"
#include "app/kit/text_fields.h"
#include "app/network/market/market_parts.h"
#include "app/network/market/pages.h"
#include "app/network/parts/listing_parts.h"
#include "app/network/services/market.h"
#include "engine/views/tab_stops.h"

namespace {

constexpr auto loadFailed = "Le fil n’a pas pu être chargé.";

// Sets both the kinds and the flash flag and leaves the rest, such as the search text, as it was.
// Going from flash sales to arrivals thus turns isFlashOnly off again, and going to flash sales
// empties the kinds.
FeedChoice ofKind(FeedChoice choice, std::set<TypeAnnonce> kinds, bool isFlashOnly = false) {
    choice.kinds = std::move(kinds);
    choice.isFlashOnly = isFlashOnly;
    return choice;
}

// An entry that leads to one kind of listing.
struct KindEntry {
    const char *title, *subtitle, *icon;
    QColor AccentPalette::*color;
    std::set<TypeAnnonce> kinds;
    bool isFlashOnly = false;

    FeedChoice in(const FeedChoice& choice) const { return ofKind(choice, kinds, isFlashOnly); }
};
// The order counts: NarrowFeed uses the same index here and in its shown_ contexts, 0 for flash
// sales, 1 for arrivals, 2 for searches. The vector is static and constant, so tap handlers may
// keep a reference or pointer to an entry.
const std::vector<KindEntry>& kindEntries() {
    static const std::vector<KindEntry> entries{
        {"Ventes flash", "Les prix qui tombent aujourd’hui", "zap", &AccentPalette::orange, {}, true},
        {"Arrivages",
         "Les lots reçus par les confrères",
         "package-open",
         &AccentPalette::violet,
         {TypeAnnonce::arrivage}},
        {"Recherches", "Ce que le réseau demande maintenant", "search", &AccentPalette::sky, {TypeAnnonce::recherche}}};
    return entries;
}

// --- a wide window: one numbered page at a time, beside its filters

struct EntryTile {
    QString title, subtitle, icon;
    QColor color;
    std::function<void()> onTap;
    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        const QColor ink = readableOn(theme.card, color);
        const View texts =
            Column{.children = {Text{title, {.weight = 600, .maxLines = 1}},
                                Text{subtitle, {.size = theme.text.small, .color = theme.mutedText, .maxLines = 2}}}};
        return BorderedCard{.padding = gap12,
                            .fill = mixed(color, theme.card, 0.06),
                            .onTap = onTap,
                            .spokenLabel = title,
                            .hidesChildText = true,
                            .child = Row{.gap = gap12, .children = {Icon{icon, 20, ink}, Expanded{texts}}}};
    }
};

View entryTiles(const Context& context) {
    const AccentPalette& accents = themeOf(context).accents;
    Grid tiles{.tileWidth = 200, .columns = 4, .gap = gap12, .rowGap = gap12};
    // The choice is read at the tap, not captured here, so a filter set after this build is kept
    // when the kind changes.
    for (const KindEntry& entry : kindEntries())
        tiles.children.push_back(EntryTile{entry.kinds.contains(TypeAnnonce::recherche) ? "Demandes" : entry.title,
                                           entry.subtitle, entry.icon, accents.*entry.color, [context, &entry] {
                                               setFeedChoice(context, entry.in(context.read(feedChoiceProvider)));
                                           }});
    tiles.children.push_back(EntryTile{"Chercher", "Un modèle, une marque, et qui monte en ce moment", "trending-up",
                                       accents.emerald, wayTo(context, "/recherche")});
    return tiles;
}

// Tells that the feed is narrowed by a search, whose field stands on another page.
View searchChip(const Context& context, const FeedChoice& choice) {
    if (searchedText(choice).isEmpty()) return {};
    FeedChoice without = choice;
    without.text.clear();
    return RemovableChip{"« " + searchedText(choice) + " »", [context, without] { setFeedChoice(context, without); }};
}

struct NumberedListings {
    class State;
};

class NumberedListings::State final : public ViewState<NumberedListings> {
    View build(Context& context) override {
        const NumberedFeed asked{context.watch(feedChoiceProvider), context.watch(feedPageNumberProvider)};
        const auto& page = context.watch(feedPageProvider, asked);
        if (!page.hasData() && !page.isLoading)
            return loadFailure(failureMessage(page.failure, loadFailed),
                               loadingAgain(context, feedPageProvider, asked));
        followFeed(asked, page.data);
        // Under the default choice there is no filter to take back. Under another one the head
        // stays, with the chip that removes the search, above a message that offers the whole
        // feed.
        if (page.hasData() && page->isEmpty() && asked.choice == FeedChoice{}) return NothingFound{};
        if (page.hasData() && page->isEmpty())
            return Column{
                .gap = gap12,
                .children = {Landmark{head_, head(asked.choice)}, nothingFound(context, searchedText(asked.choice))}};
        // With data, last_ has just become this page. While loading, it is still the page before
        // and stays until the timer ends; then skeletons take over. On the first load last_ is
        // null, so skeletons come at once.
        const bool showsLast = last_ && (page.hasData() || wait_.isRunning());
        return Column{.gap = gap12,
                      .children = {Landmark{head_, head(asked.choice)}, grid(showsLast ? cards() : skeletons()),
                                   pager(page.hasData() ? page->pageCourante : asked.page)}};
    }

    // The last page stays for a moment, since the next one is mostly there by then.
    void followFeed(const NumberedFeed& asked, const std::shared_ptr<const ListingsPage>& page) {
        // The exchange stores the new request and yields the old one, so the timer starts once for
        // each change and not at every rebuild. Its own rebuild is needed: if the page is still
        // loading after 300 ms, nothing else here would swap the old cards for skeletons.
        if (std::exchange(asked_, asked) != asked) wait_ = after(300ms, [this] { rebuild(); });
        if (!page) return;
        last_ = page;
        lastChoice_ = asked.choice;
    }

    View head(const FeedChoice& choice) {
        // The total belongs to the choice it was loaded for. A count of 48 stays from page 1 to
        // page 2, however long page 2 takes; after a change of filter it stays until the timer
        // ends and is then blank until the new page comes.
        const bool isKnown = last_ && (lastChoice_ == choice || wait_.isRunning());
        const QString count = isKnown ? formatCountOf(last_->total, "annonce") : QString{};
        const View counted = Text{count, {.weight = 500, .maxLines = 1}};
        return Row{.gap = gap12,
                   .children = {Expanded{Wrap{.gap = gap12, .children = {counted, searchChip(context(), choice)}}},
                                Box{.width = 190, .child = FeedOrderField{}}}};
    }

    // The upper bound comes from the last page received, or is 1 if none has come. On page 1 of 5
    // the way back would lead to 0 and fails the test, while the way on leads to 2 and passes.
    View pager(qint64 now) {
        const qint64 last = last_ ? last_->dernierePage : 1;
        const auto turnTo = [&](qint64 page) {
            return actionIf(page >= 1 && page <= last, [this, page] {
                providers().set(feedPageNumberProvider, page);
                scrollToHead();
            });
        };
        return PagerBar{
            .page = int(now), .pageCount = int(last), .onPrevious = turnTo(now - 1), .onNext = turnTo(now + 1)};
    }

    // The focus comes along, if it turned the page, and goes on from there to the listings.
    void scrollToHead() {
        const QWidget* focused = QApplication::focusWidget();
        if (focused && context().part()->holds(*focused)) giveFocus(*head_);
        reveal(*head_->part());
    }

    // Needs last_, which build tests before calling this. The key is the listing's id, not its
    // place on the page.
    std::vector<View> cards() const {
        std::vector<View> cards;
        for (const PublicationModel& listing : last_->elements)
            cards.push_back(keyed(quint64(listing.id), ListingCard{listing}));
        return cards;
    }
    static std::vector<View> skeletons() { return std::vector<View>(6, ListingCardSkeleton{}); }
    static View grid(std::vector<View> cards) {
        return Grid{.tileWidth = 160, .columns = 3, .gap = gap12, .rowGap = gap12, .children = std::move(cards)};
    }

    static View nothingFound(const Context& context, const QString& text) {
        return MessageState{
            .icon = "search",
            .title = "Aucune annonce ne correspond",
            .message =
                "Élargissez les critères, ou publiez une recherche : les confrères qui ont le modèle vous répondront.",
            .actions = {wishButton(context, text), AppButton{.label = "Tout le fil",
                                                             .look = ButtonLook::Outline,
                                                             .onTap = [context] { setFeedChoice(context, {}); }}}};
    }

    std::optional<NumberedFeed> asked_;
    std::shared_ptr<const ListingsPage> last_;
    FeedChoice lastChoice_;
    const std::shared_ptr<Context> head_ = std::make_shared<Context>();
    Timer wait_;
};

View wideFeed(const Context& context) {
    return PageBody{
        Column{.gap = gap24,
               .children = {Column{.children = {entryTiles(context), MarketTrends{}}},
                            // A few listings stay beside the filter that has found them, however far down that is.
                            Row{.gap = gap24,
                                .across = Across::Stretch,
                                .children = {Box{.width = 216, .child = FeedFilterColumn{}},
                                             Expanded{StickyHeader{NumberedListings{}}}}}}}};
}

// --- a narrow window: one list that grows, below the news of the day

QString arrivalsText(Context& context) {
    const auto& market = context.watch(marketProvider);
    const qint64 count = market.hasData() ? market->nouveauxArrivagesAujourdhui : 0;
    if (count == 0) return "Les lots qui viennent d’arriver";
    return count == 1 ? "1 nouveau téléphone aujourd’hui" : QString{"%1 nouveaux téléphones aujourd’hui"}.arg(count);
}

// Loads the next part of the feed by itself. Once that has failed, the user decides whether to try again.
void loadFurther(const Context& context) {
    // Called when the scroll nears its end, and by GrowingListings while a reloaded feed catches
    // up. A stored loadMoreError stops both, so a failed load isn't repeated at each scroll; the
    // retry in the footer calls loadMore directly and so gets past this test.
    const FeedChoice& choice = context.read(feedChoiceProvider);
    const auto& feed = context.read(feedProvider, choice);
    if (feed.hasData() && feed->loadMoreError.isEmpty()) start(loadMore(context, feedProvider, choice));
}

struct GrowingListings {
    class State;
};

// Draws shown_ rather than the feed itself, so the list can stay longer than what a reload has
// brought back so far. The footer speaks of the feed: a skeleton while more is loading, otherwise
// the error with its retry, or the closing words once there is no more.
class GrowingListings::State final : public ViewState<GrowingListings> {
    View build(Context& context) override {
        const FeedChoice& choice = context.watch(feedChoiceProvider);
        const auto& feed = context.watch(feedProvider, choice);
        if (!feed.hasData() && feed.isLoading) return ListingGridSkeleton{};
        if (!feed.hasData())
            return loadFailure(failureMessage(feed.failure, loadFailed), loadingAgain(context, feedProvider, choice));
        if (feed->all->empty()) return NothingFound{choice};
        followFeed(choice, *feed);
        const View foot =
            feed->isLoadingMore
                ? View{ListingGridSkeleton{1}}
                : LoadMoreFooter{.error = feed->loadMoreError,
                                 .endText = feed->hasMore() ? QString{} : "Vous avez tout vu.",
                                 .onRetry = [context, choice] { ::start(loadMore(context, feedProvider, choice)); }};
        return Column{.gap = gap16, .children = {ListingRows{shown_}, foot}};
    }

    // A feed that is loaded anew begins with its first page again. The listings on the screen stay until it has come as
    // far.
    void followFeed(const FeedChoice& choice, const PagedListState<ListingsPage>& feed) {
        // Say 60 listings are on the screen and a reload brings back 20. The choice is the same,
        // more is to come and nothing failed, so the 60 stay and the next part is asked for after
        // the frame. The same happens at 40; at 60 the new list takes over. If the feed ends or
        // fails before that, the shorter list is taken, since it would not catch up by itself.
        const bool isSame = std::exchange(choice_, choice) == choice;
        const bool isComingBack =
            isSame && shown_ && feed.all->size() < shown_->size() && feed.hasMore() && feed.loadMoreError.isEmpty();
        if (isComingBack)
            afterFrame([this] { loadFurther(context()); });
        else
            shown_ = feed.all;
    }

    // Starts as the default choice, which may equal the first one asked for; followFeed therefore
    // tests shown_ too before it compares sizes.
    FeedChoice choice_;
    std::shared_ptr<const std::vector<PublicationModel>> shown_;
};

// A tile for one of the three kinds of listing, which opens the list of them.
struct KindTile {
    const KindEntry& entry;
    std::function<void()> onShow;
    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        const FeedChoice& now = context.watch(feedChoiceProvider);
        // A kind counts as chosen even among others: with arrivals and searches both in the
        // filter, both tiles are lit. The flash entry has no kinds, and an empty set is included
        // in every set, so its flag alone must decide. The sets are sorted, as
        // std::ranges::includes requires.
        const bool isChosen =
            entry.isFlashOnly ? now.isFlashOnly : !now.isFlashOnly && std::ranges::includes(now.kinds, entry.kinds);
        const QColor color = theme.accents.*entry.color;
        const View badge = Box{.width = 44,
                               .height = 44,
                               .fill = isChosen ? color : mixed(color, theme.background, 0.14),
                               .radius = 12,
                               .child = Aligned{.child = Icon{entry.icon, 20, isChosen ? theme.card : color}}};
        const TextStyle style{.size = theme.text.small,
                              .weight = isChosen ? 600 : 400,
                              .color = isChosen ? theme.foreground : theme.mutedText,
                              .align = TextAlign::Center,
                              .shrinks = true};
        // The handler keeps a pointer to the static entry and a copy of onShow, so it doesn't
        // depend on this tile still being there at the tap.
        return Tap{
            .onTap =
                [context, entry = &entry, onShow = onShow] {
                    setFeedChoice(context, entry->in(context.read(feedChoiceProvider)));
                    onShow();
                },
            .role = Role::Tab,
            .isSelected = isChosen,
            .radius = theme.controlRadius,
            .child = Box{
                .padding = gap8,
                .child = Column{.gap = gap4, .across = Across::Center, .children = {badge, Text{entry.title, style}}}}};
    }
};

struct NarrowFeed {
    class State;
};

class NarrowFeed::State final : public ViewState<NarrowFeed> {
    View tiles() {
        Row row{.gap = gap8};
        // Whether a shelf stands on the page is asked at the tap. With no flash sales, shelf
        // returns an empty view, and the first tile leads to the listings at shown_[2] instead.
        // The third tile has no shelf and ends there in either case.
        for (size_t i = 0; i < std::size(shown_); ++i)
            row.children.push_back(Expanded{KindTile{kindEntries()[i], [this, i] {
                                                         const bool hasShelf = shown_[i]->isShown();
                                                         scroll_.glideToTop(*(hasShelf ? shown_[i] : shown_[2]));
                                                     }}});
        return TabGroup{row};
    }
    void showListings() { scroll_.glideToTop(*shown_[2]); }

    // The index picks both the entry and the context that the tiles scroll to, so it must be 0 or
    // 1; 2 is the place of the listings. An empty list drops the whole shelf, whereas loading and
    // failure keep the heading and change the content alone.
    View shelf(int index, const QString& subtitle, const Loader<std::vector<PublicationModel>>& listings) {
        const KindEntry& entry = kindEntries()[size_t(index)];
        const auto& known = context().watch(listings);
        if (known.hasData() && known->empty()) return {};
        const auto retry = [providers = providers(), &listings] { providers.invalidate(listings); };
        const View content =
            !known.hasData() && known.isLoading ? View{ListingStripSkeleton{}}
            : !known.hasData()
                ? View{SectionFailure{entry.title + QString{" : rayon indisponible"}, retry, entry.title}}
            : entry.isFlashOnly ? View{ListingStrip{*known}}
                                : View{ArrivalStrip{*known}};
        const auto showAll = [this, &entry] {
            setFeedChoice(context(), entry.in(context().read(feedChoiceProvider)));
            showListings();
        };
        return Landmark{shown_[index], MarketShelf{.title = entry.title,
                                                   .subtitle = subtitle,
                                                   .icon = entry.icon,
                                                   .color = themeOf(context()).accents.*entry.color,
                                                   .onAll = showAll,
                                                   .content = content}};
    }

    View build(Context& context) override {
        const View filter = Box{.padding = {0, gap8},
                                .fill = themeOf(context).background,
                                .child = FeedFilterButton{[this] { showListings(); }}};
        const View listings = Column{.gap = gap12,
                                     .children = {searchChip(context, context.watch(feedChoiceProvider)),
                                                  feedFilterChips(context), GrowingListings{}}};
        const View content = Column{
            .gap = gap24,
            .children = {tiles(), MarketNews{}, shelf(1, arrivalsText(context), arrivalsProvider),
                         shelf(0, "Les prix qui tombent pour quelques heures", flashSalesProvider), ShopsToFollow{},
                         PageSection{{.title = "Annonces"}, Landmark{shown_[2], StickyHeader{filter, listings}}}}};
        // The bottom padding grows by the height of what covers the lower edge, so the end of the
        // list can still be scrolled into view.
        return Scroll{.control = scroll_,
                      .onNearEnd = [context] { loadFurther(context); },
                      .child = Box{.padding = {gap16, gap8, gap16, gap24 + context.find<CoveredBelow>().height},
                                   .child = content}};
    }

    ScrollControl scroll_;
    const std::shared_ptr<Context> shown_[3]{std::make_shared<Context>(), std::make_shared<Context>(),
                                             std::make_shared<Context>()};
};

}  // namespace

// The choice is held by the provider and not by either layout, so it outlives a switch between
// them when the window changes its width.
View FeedScreen::build(Context& context) const {
    return MarketPage{.tab = feedTab(context.watch(feedChoiceProvider)),
                      .title = "Marché bi",
                      .subtitle = "Ce que le réseau vend, cherche et reçoit aujourd’hui.",
                      .body = isWideLayout(context) ? wideFeed(context) : View{NarrowFeed{}}};
}
