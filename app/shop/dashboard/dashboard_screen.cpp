/*
 * Composes the dashboard from cards chosen by the user's role, habits and room on the screen. The
 * state's build gathers session and habits, cardsFor puts the cards in order and drops the empty
 * ones, and a wide or narrow page is laid around them; an administrator gets the console instead.
 * The cards for sales and figures watch their own providers, so one can load or fail while the
 * other is shown. Those on the shop's figures share one provider keyed by the chosen period, and
 * reload has to invalidate the keys that the cards watch.
 */
#include "app/shop/dashboard/pages.h"

#include <cmath>

#include "app/admin/services/platform_figures.h"
#include "app/frame/frame_parts.h"
#include "app/kit/hidden_amounts.h"
#include "app/kit/loading_effects.h"
#include "app/kit/round_button.h"
#include "app/kit/screen.h"
#include "app/kit/summary_tiles.h"
#include "app/shop/dashboard/budget_tiles.h"
#include "app/shop/dashboard/daily_tips.h"
#include "app/shop/dashboard/low_stock_card.h"
#include "app/shop/dashboard/quick_action_tiles.h"
#include "app/shop/services/cash.h"
#include "app/shop/services/statistics.h"
#include "app/shop/services/stock.h"

namespace {

// --- the sales of the day

QString compared(qint64 today, qint64 before) {
    // Without a positive amount to compare with there is no percentage, and the division below
    // would have 0 as its divisor.
    if (before <= 0) return "rien";
    // Rounded before the sign is chosen: 150 against 100 gives "+50 %", 100 against 300 gives "−67
    // %", and 1001 against 1000 gives "0 %" without a sign. The sign is written separately, which
    // is why the number is made absolute.
    const auto percent = std::llround(double(today - before) / double(before) * 100);
    return (percent > 0 ? "+" : percent < 0 ? "−" : "") + QString::number(std::abs(percent)) + " %";
}

struct SalesOfTheDayCard {
    View build(Context& context) const {
        const auto& loaded = context.watch(salesOfTheDayProvider, now().date());
        // Data is tested first, so whenever there is some it is shown, even if a load is running.
        // The loaded value can itself be empty, which is an answer and not a failure: the user is
        // then told that the totals are for the owner.
        if (loaded.hasData()) return card(context, *loaded ? figures(**loaded, context) : elsewhere(context));
        if (loaded.isLoading) return CardSkeleton{height};
        return BorderedCard{.child = failure(context)};
    }

private:
    static constexpr double height = 144;

    static View card(const Context& context, const View& content) {
        const View label =
            Text{"Ventes du jour", {.size = themeOf(context).text.small, .color = themeOf(context).mutedText}};
        return BorderedCard{.onTap = wayTo(context, "/ventes"),
                            .child = Column{.gap = gap4, .children = {label, content}}};
    }

    static View figures(const DaySalesComparison& days, const Context& context) {
        const Theme& theme = themeOf(context);
        const auto& [today, yesterday, weekAgo] = days;
        // Inside the lambda, now is a copy of today's chiffreAffaires and hides the function of
        // that name. Both badges compare this same amount with their own day.
        const auto badge = [&, now = today.chiffreAffaires](const QString& when, const DailyStatsPoint& day) {
            return AppBadge{.label = when + " : " + compared(now, day.chiffreAffaires),
                            .variant = BadgeVariant::Contour};
        };
        const QString count =
            today.ventes == 0 ? "Aucune vente enregistrée aujourd’hui" : formatCountOf(today.ventes, "vente");
        const TextStyle amount{.size = theme.text.huge, .weight = 600};
        const View badges =
            Wrap{.gap = gap8, .rowGap = gap8, .children = {badge("Hier", yesterday), badge("Il y a 7 jours", weekAgo)}};
        return Column{.across = Across::Start,
                      .children = {Text{formatMoney(today.chiffreAffaires), amount}, Text{count},
                                   Box{.padding = {0, gap12, 0, 0}, .child = badges}}};
    }

    static View elsewhere(const Context& context) {
        return Text{"Les totaux sont réservés à votre patron. Vos ventes sont dans la liste des ventes.",
                    {.color = themeOf(context).mutedText}};
    }

    static View failure(const Context& context) {
        const View retry =
            AppButton{.label = "Réessayer",
                      .look = ButtonLook::Outline,
                      .size = ButtonSize::Small,
                      .icon = "refresh-cw",
                      .onTap = [context] { context.providers().invalidate(salesOfTheDayProvider, now().date()); }};
        return Row{.gap = gap12,
                   .children = {Expanded{Text{"Les ventes du jour n’ont pas pu être chargées.",
                                              {.color = themeOf(context).mutedText}}},
                                retry}};
    }
};

// --- the shop's figures

StatsDateRange shownPeriod(const Providers& providers) { return rangeOf(providers.read(statsPeriodProvider)); }

// The cards on the shop's figures go through here and so share one key. The period is watched as
// well: choosing another one changes the key, and with it the figures.
const Loaded<TableauDeBord>& watchFigures(const Context& context) {
    return context.watch(shopFiguresProvider, rangeOf(context.watch(statsPeriodProvider)));
}

// A shop is new when all these counts add up to 0. While the figures are loading or have failed
// the answer is false, so an established shop isn't shown the first step in the meantime.
bool isNewShop(const Loaded<TableauDeBord>& figures) {
    return figures.hasData() &&
           figures->referencesSuivies + figures->nombreVentes + figures->nombreCreances + figures->nombreDettes == 0;
}

struct RestockBanner {
    qint64 references = 0;
    // Shared with the placeholder in PeriodFiguresCard, so that the cards below don't shift when
    // the banner takes its place.
    static constexpr double height = 44;
    bool operator==(const RestockBanner&) const = default;

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        const QColor color = theme.destructive;
        const View content =
            Box{.height = height,
                .padding = {gap12, 0},
                .child = Row{.gap = gap8,
                             .children = {Icon{"triangle-alert", 18, color},
                                          Expanded{Text{formatCountOf(references, "référence") + " à réapprovisionner",
                                                        {.weight = 500, .color = color}}},
                                          Icon{"chevron-right", 16, color}}}};
        return Box{
            .fill = faded(color, 0.07),
            .border = {faded(color, 0.25)},
            .radius = theme.cardRadius,
            .child = Tap{.onTap = [context] { openLowStock(context); }, .radius = theme.cardRadius, .child = content}};
    }
};

struct PeriodFiguresCard {
    View build(Context& context) const {
        const auto& figures = watchFigures(context);
        // SalesOrFirstStep uses the same test, so these figures, all still empty, give way when
        // the first step is shown.
        if (isNewShop(figures)) return {};
        const double radius = themeOf(context).cardRadius;
        // Articles under their threshold and those out of stock are added up: 3 and 2 give a
        // banner for 5. Without data the sum is 0 and there is no banner.
        const qint64 low = figures.hasData() ? figures->referencesSousSeuil + figures->referencesEnRupture : 0;
        View restock;
        if (low > 0) restock = RestockBanner{low};
        if (!figures.hasData() && figures.isLoading)  // room is kept for the banner, since most shops lack something
            restock = PulsingPlaceholder{.height = RestockBanner::height, .radius = radius};
        return Column{.gap = gap16, .children = {restock, content(context, figures)}};
    }

private:
    static View content(const Context& context, const Loaded<TableauDeBord>& figures) {
        const QString period = labelOf(context.watch(statsPeriodProvider));
        if (figures.hasData()) return SummaryTiles{*figures, period};
        if (figures.isLoading) return summaryGrid(period, std::vector<View>(4, CardSkeleton{128}));
        // The retry runs after build has returned, so it reads the period at the tap, without
        // watching it, to invalidate the figures now on display.
        MessageState failure = pageLoadFailure(failureMessage(figures.failure, {}), [context] {
            context.providers().invalidate(shopFiguresProvider, shownPeriod(context));
        });
        failure.minHeight = 0;  // the failure stands in one card among others
        return failure;
    }
};

// The owner of a new shop sees the first step before the sales that are still to come.
struct SalesOrFirstStep {
    View build(Context& context) const {
        if (!isNewShop(watchFigures(context))) return SalesOfTheDayCard{};
        const MessageState firstStep{
            .icon = "package-plus",
            .title = "Commencez par votre stock",
            .message =
                "Entrez ce que vous avez en boutique : Tolvi calcule ensuite vos marges et vous prévient quand il "
                "faut racheter.",
            .actions = {AppButton{.label = "Entrer mon stock", .icon = "plus", .onTap = wayTo(context, "/stock")}},
            .frame = MessageState::Frame::Tinted};
        return Column{.gap = gap16, .children = {firstStep, SalesOfTheDayCard{}}};
    }
};

// --- all of it, by role, habit and room

View tipsAndLowStock(const View& lowStock) {
    // Without the low stock card the tips take the whole width. With it, they share the row two to
    // one.
    if (!lowStock) return DailyTipsCard{};
    return Row{.gap = gap16, .across = Across::Stretch, .children = {Expanded{DailyTipsCard{}, 2}, Expanded{lowStock}}};
}

std::vector<View> cardsFor(const std::optional<SessionModel>& session, const QStringList& habits, bool isCompact) {
    // Without a session the user doesn't count as a member and mayUse lets every module through,
    // so the owner's set of cards is built.
    const bool isMember = session && session->hasAccessList();
    const auto mayUse = [&](const char* module) { return !session || session->hasModuleAccess(module); };
    // The smaller position moves its card above the quick actions. Stock at 0 and sales at 2 give
    // budget, actions, sales; the reverse gives sales, actions, budget; equal positions leave both
    // below the actions, budget first.
    const qsizetype stock = habitPosition(habits, "/stock"), sales = habitPosition(habits, "/ventes");
    const View budgetTiles = isMember ? View{} : keyed("budget", BudgetStockTiles{});
    const View salesCard =
        mayUse("ventes") ? keyed("ventes", isMember ? View{SalesOfTheDayCard{}} : SalesOrFirstStep{}) : View{};
    const View lowStock = mayUse("stock") ? View{LowStockCard{}} : View{};
    // budgetTiles and salesCard are each listed twice under opposite conditions, so each gets one
    // place. Whoever changes a condition has to change its twin, or a card shows twice or not at
    // all. The tips have two places as well: a row of their own when compact, otherwise beside the
    // low stock at the end.
    std::vector<View> cards{isMember ? View{TeamAccessCard{*session}} : View{},
                            stock < sales ? budgetTiles : View{},
                            sales < stock ? salesCard : View{},
                            keyed("actions", QuickActionTiles{habits}),
                            stock < sales ? View{} : budgetTiles,
                            sales < stock ? View{} : salesCard,
                            isCompact ? View{DailyTipsCard{}} : View{},
                            isMember ? View{} : View{PeriodFiguresCard{}},
                            isCompact ? lowStock : tipsAndLowStock(lowStock)};
    // Empty views stand for cards that this user or width doesn't get. They have to go, since each
    // would still take a turn in the staggered entrance.
    std::erase_if(cards, [](const View& card) { return !card; });
    return cards;
}

PageHeader headerFor(const std::optional<SessionModel>& session) {
    // The part before the first space. A name that is empty or starts with a space gives the
    // general title.
    const QString firstName = session ? session->utilisateur.nom.section(' ', 0, 0) : QString{};
    const bool isAdministrator = session && session->utilisateur.isAdministrator();
    PageHeader header{
        .title = firstName.isEmpty() ? "Tableau de bord" : "Salam " + firstName,
        .subtitle = isAdministrator ? "Où en est Tolvi aujourd’hui." : "Où en est votre commerce aujourd’hui."};
    if (session && session->hasAccessList() && !isAdministrator)
        header.actions = {AppBadge{.label = "Membre de l’équipe", .variant = BadgeVariant::Contour, .icon = "users"}};
    return header;
}

// Figures and sales are invalidated only for the period and the day on display. The habits are
// loaded again too, but the order of the cards changes only through takeHabits.
void reload(const Providers& providers) {
    providers.invalidate(shopFiguresProvider, shownPeriod(providers));
    providers.invalidate(salesOfTheDayProvider, now().date());
    providers.invalidate(stockAlertsProvider);
    providers.invalidate(budgetProvider);
    providers.invalidate(cashBoxesProvider);
    providers.invalidate(usageHabitsProvider);
    providers.invalidate(platformFiguresProvider);
}

}  // namespace

class DashboardScreen::State final : public ViewState<DashboardScreen> {
    void opened() override {
        coming_ = onReturnTo(context(), [this] { comeBack(); });
        // Nothing happens when the timer ends; build only asks whether it is still running. For
        // these 500 ms, habits that arrive may still set the order.
        settling_ = after(500ms, [] {});
    }

    void comeBack() {
        // Has to come before the rebuild, which orders the cards by habits_.
        takeHabits();
        rebuild();
    }

    // Habits that are loaded late count the next time, since cards must not move under the pointer.
    void takeHabits() {
        const auto* habits = providers().peek(usageHabitsProvider);
        // Without loaded habits the earlier order stays, or the empty list of the start.
        if (habits && habits->hasData()) habits_ = **habits;
    }

    View build(Context& context) override {
        // The result isn't used here. Watching makes the screen build again when the habits
        // arrive, and takeHabits then fetches them if there is still time.
        context.watch(usageHabitsProvider);
        if (settling_.isRunning()) takeHabits();
        const auto& session = context.watch(sessionProvider).session;
        const bool isAdministrator = session && session->utilisateur.isAdministrator();
        // On a narrow page this is called while measuring, after build has returned. It therefore
        // holds copies of the session, the habits and the console instead of references.
        const auto cards = [session, isAdministrator, habits = habits_, console = view().console](bool isCompact) {
            return isAdministrator ? std::vector{console} : cardsFor(session, habits, isCompact);
        };
        if (isWideLayout(context)) return ScrollPage{.header = headerFor(session), .sections = cards(false)};
        return narrowPage(Measured{[header = headerFor(session), cards](Context&, QSizeF room) -> View {
            constexpr double compactWindow = 640;
            // The header enters at 0, and each card takes the number of children before it, so the
            // first card gets 1.
            Column column{.gap = gap16, .children = {StaggeredEntrance{0, header}}};
            // room is what the side padding of narrowPage leaves, so both sides are added back
            // before comparing with the window. With gap16 at 16, a room of 600 counts as 632 and
            // is compact, while 608 counts as 640 and is not.
            for (const View& card : cards(room.width() + 2 * gap16 < compactWindow))
                column.children.push_back(StaggeredEntrance{int(column.children.size()), card});
            return column;
        }});
    }

    View narrowPage(const View& content) {
        const View refresh =
            IconOnlyButton{.icon = "refresh-cw", .label = "Actualiser", .onTap = [this] { reload(providers()); }};
        const Row buttons{.gap = gap4, .children = {refresh, AssistantButton{}, NotificationsButton{}, AccountMenu{}}};
        const View bar = Box{.height = 56,
                             .padding = {gap12, 0},
                             .child = Row{.along = Along::Spread,
                                          .children = {BrandMarkButton{}, Row{.children = {BarButton{}, buttons}}}}};
        // Added to the bottom padding so that the last card can be scrolled clear of what covers
        // the lower edge.
        const double covered = context().find<CoveredBelow>().height;
        return Column{.children = {bar, Expanded{Scroll{.child = Box{.padding = {gap16, gap8, gap16, gap24 + covered},
                                                                     .child = content}}}}};
    }

    QStringList habits_;
    Subscription coming_;
    Timer settling_;
};

OpenedPart DashboardScreen::open() { return openState<DashboardScreen>(); }
