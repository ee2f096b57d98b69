/*
 * Draws the frame around the market's pages and moves between its tabs. The pages share one feed
 * choice held by the providers: a tab is a path, and for listings and arrivals also a change of
 * that choice, made through setFeedChoice before the path is opened. setFeedChoice marks what is
 * already loaded for the new choice as stale, then stores it and goes back to the first page.
 * MarketPage gives a wide window a header with actions and tabs, and a narrow one a top bar.
 * MarketShelf draws a coloured section inside such a page.
 */
#include "app/core/destinations.h"
#include "app/kit/chips.h"
#include "app/kit/screen.h"
#include "app/network/market/market_parts.h"
#include "app/network/services/listing_facts.h"
#include "app/network/services/recent_searches.h"

// Listings and arrivals share the path "/fil", so the tab is told from the choice. Arrivals among
// several kinds is enough, but a choice of flash listings alone counts as Listings even then.
MarketTab feedTab(const FeedChoice& choice) {
    return !choice.isFlashOnly && choice.kinds.contains(TypeAnnonce::arrivage) ? MarketTab::Arrivals
                                                                               : MarketTab::Listings;
}

// Does nothing when the key was not loaded before, since whoever watches it next starts the load,
// nor when a load is already under way, which would otherwise be started twice.
template <class T, class Key>
static void loadAgain(const Providers& providers, const Loader<T, Key>& loader, const Key& key) {
    const Loaded<T>* known = providers.peek(loader, key);
    if (known && !known->isLoading) providers.invalidate(loader, key);
}

// The feed is loaded again even when the same choice is made once more.
void setFeedChoice(const Providers& providers, const FeedChoice& choice) {
    loadAgain(providers, feedProvider, choice);
    loadAgain(providers, feedPageProvider, NumberedFeed{choice});
    providers.set(feedChoiceProvider, choice);
    // The number of the page belonged to the former choice, which may have had more pages than
    // this one.
    providers.set(feedPageNumberProvider, qint64{1});
}

std::function<void()> searchOf(const Context& context, const QString& model) {
    return [context, model] {
        searchFor(context, model);
        goOrPush(context, "/recherche");
    };
}

namespace {

constexpr auto editorPath = "/publier";

bool mayPublish(const Context& context) { return context.watch(readerProvider).publishesForShop; }

// The context and the model are taken by value, because the coroutine goes on after the tap that
// started it has returned.
Task<void> publishWish(Context from, QString model) {
    co_await pushLocation(from, editorPath, ListingDraft{.type = "recherche", .titre = model});
}

// Listings drops the filters and Arrivals narrows to that one kind, keeping the rest of the
// choice. Search and Shops leave the choice as it is.
void openTab(const Providers& providers, MarketTab tab) {
    FeedChoice choice = providers.read(feedChoiceProvider);
    if (tab == MarketTab::Listings) setFeedChoice(providers, withoutFilters(choice));
    if (tab == MarketTab::Arrivals) {
        choice.isFlashOnly = false;
        choice.kinds = {TypeAnnonce::arrivage};
        setFeedChoice(providers, choice);
    }
    // Indexed by MarketTab, so the order has to follow the enum: Arrivals is 2 and gives "/fil",
    // like Listings at 0.
    static constexpr const char* paths[]{"/fil", "/recherche", "/fil", "/boutiques"};
    goOrPush(providers, paths[int(tab)]);
}

}  // namespace

View wishButton(const Context& context, const QString& model, ButtonLook look) {
    if (!mayPublish(context)) return {};
    return AppButton{.label = "Publier une recherche", .look = look, .icon = "megaphone", .onTap = [context, model] {
                         start(publishWish(context, model));
                     }};
}

View MarketPage::build(Context& context) const {
    const IconOnlyButton refresh{.icon = "refresh-cw", .label = "Actualiser", .onTap = [context] {
                                     context.providers().loadAgainWhatIsWatched();
                                 }};
    // A narrow layout shows neither the tabs nor the ways to publish and to the dashboard, so tab
    // has no effect there.
    if (!isWideLayout(context))
        return Column{
            .children = {ScreenTopBar{.title = title, .subtitle = subtitle, .actions = {refresh}}, Expanded{body}}};
    const AppButton publish{.label = "Publier", .icon = "circle-plus", .onTap = wayTo(context, editorPath)};
    const std::vector<View> actions{AppButton{.label = "Espace pro",
                                              .look = ButtonLook::Outline,
                                              .icon = "layout-dashboard",
                                              .onTap = wayTo(context, dashboardPath)},
                                    mayPublish(context) ? View{publish} : View{}, refresh};
    // Labels and icons stand in the order of MarketTab, as the index of a tab is cast straight to
    // it and back.
    const SegmentTabs tabs{.labels = {"Annonces", "Chercher", "Arrivages", "Boutiques"},
                           .selected = int(tab),
                           .onChanged = [context](int index) { openTab(context, MarketTab(index)); },
                           .icons = {"newspaper", "search", "package-open", "store"}};
    const PageHeader header{.title = title, .subtitle = subtitle, .actions = actions};
    return HeaderPage{.header = Column{.gap = gap12, .children = {header, tabs}}, .body = body, .maxWidth = 1280};
}

namespace {

struct ShowAllPill {
    QString title;
    QColor color;
    std::function<void()> onTap;

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        const QColor ink = readableOn(theme.card, color);
        // Taller under a finger than under a mouse. Half of it is the radius, so 40 gives 20 and
        // round ends.
        const double height = theme.isTouch ? 40 : 32;
        const View content = Row{.gap = gap4,
                                 .children = {Text{"Voir tout", {.weight = 500, .color = ink, .maxLines = 1}},
                                              Icon{"chevron-right", 16, ink}}};
        return Tap{.onTap = onTap,
                   .spokenLabel = "Voir tout : " + title,
                   .hidesChildText = true,
                   .radius = height / 2,
                   .child = Box{.height = height,
                                .padding = {gap12, 0, gap8, 0},
                                .border = {faded(color, 0.35)},
                                .radius = height / 2,
                                .child = content}};
    }
};

}  // namespace

View MarketShelf::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const View badge = Box{.width = 40,
                           .height = 40,
                           .fill = color,
                           .radius = 10,
                           .child = Aligned{.child = Icon{icon, 20, readableOn(color, theme.card)}}};
    const View texts =
        Column{.children = {Text{title, {.size = theme.text.large, .weight = 600, .maxLines = 1}},
                            Text{subtitle, {.size = theme.text.small, .color = theme.mutedText, .maxLines = 1}}}};
    const View head = Row{
        .gap = gap12, .children = {badge, Expanded{texts}, onAll ? View{ShowAllPill{title, color, onAll}} : View{}}};
    // The negative padding widens the band by gap16 on both sides and the inner box takes the same
    // amount back, so the fill and the hairlines reach past the page's column while the content
    // stays in line with it. Changing one of the two means changing the other.
    return Box{.padding = {-gap16, 0},
               .child = Box{.padding = gap16,
                            .fill = isTinted ? mixed(color, theme.card, 0.06) : theme.card,
                            .border = {theme.hairline, 1, Qt::TopEdge | Qt::BottomEdge},
                            .child = Column{.gap = gap12, .children = {head, content}}}};
}
