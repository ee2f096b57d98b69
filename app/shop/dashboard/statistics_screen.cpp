/*
 * Shows the statistics of a range of days, in one layout for wide windows and another for narrow
 * ones. Two shared providers hold the choice: a named period, and the user's own days, which win
 * while they are set. The controls write to these providers, the screen watches them through
 * shownDays, and the resulting range is the key under which figures and daily points are loaded.
 * Each loaded part goes from a placeholder to its content or to a failure card, apart from the
 * narrow chart, which simply stays away. The rankings take no range, so a change of period leaves
 * them alone.
 */
#include "app/shop/dashboard/pages.h"

#include "app/core/phone_numbers.h"
#include "app/kit/charts.h"
#include "app/kit/chips.h"
#include "app/kit/date_field.h"
#include "app/kit/figures.h"
#include "app/kit/loading_effects.h"
#include "app/kit/screen.h"
#include "app/kit/summary_tiles.h"
#include "app/kit/tables.h"
#include "app/shop/dashboard/statement.h"
#include "app/shop/services/statistics.h"

namespace {

// --- the days shown: a period, or the user's own

StatsDateRange shownDays(Context& context) {
    const auto& own = context.watch(statsOwnDaysProvider);
    return own ? *own : rangeOf(context.watch(statsPeriodProvider));
}

QString nameOf(const StatsDateRange& days) {
    return "du " + formatDateDayMonthYear(days.from) + " au " + formatDateDayMonthYear(days.to);
}

struct PeriodChips {
    View build(Context& context) const {
        const bool hasOwnDays = context.watch(statsOwnDaysProvider).has_value();
        const Periode shown = context.watch(statsPeriodProvider);
        ChipRow row{.isChoice = true};
        for (const Periode period : membersOf<Periode>())
            row.chips.push_back(ChoicePill{.label = labelOf(period),
                                           .isSelected = !hasOwnDays && period == shown,
                                           .look = isWideLayout(context) ? ChipLook::Filter : ChipLook::Pill,
                                           .onTap = [context, period] {
                                               // Both values have to be set. If the own days
                                               // stayed, shownDays would go on returning them and
                                               // the chip would seem to do nothing.
                                               context.providers().set(statsOwnDaysProvider, {});
                                               context.providers().set(statsPeriodProvider, period);
                                           }});
        return row;
    }
};

// Two fields for dates, which take effect only when the user applies them.
struct OwnDaysFields {
    StatsDateRange shown;
    class State;
};

// Keeps a draft of the two dates apart from the range that is shown. The draft starts as that
// range and reaches the provider through apply.
class OwnDaysFields::State final : public ViewState<OwnDaysFields> {
    void opened() override { typed_ = view().shown; }
    void updated(const OwnDaysFields& previous) override {
        // The draft is replaced only when the shown range has really changed, for example through
        // a chip. Without this test, any other update of the page would wipe out dates not yet
        // applied.
        if (previous.shown != view().shown) typed_ = view().shown;
    }
    // Puts the dates in order, so "Du" 20 March and "Au" 5 March become 5 to 20 March.
    void apply() {
        const auto [from, to] = std::minmax(typed_.from, typed_.to);
        // Here from and to are references into typed_ itself. The braces build a whole new range
        // before it is assigned; setting the two fields one after the other would overwrite a date
        // that is still to be read.
        typed_ = {from, to};
        providers().set(statsOwnDaysProvider, typed_);
    }
    // The member pointer tells which end of the range the field reads and writes, so one function
    // serves both. The rebuild lets the button compare the draft with the shown range again.
    View field(const char* label, QDate StatsDateRange::*day) {
        return PeriodDateField{label, {typed_.*day, [this, day](const QDate& date) {
                                           typed_.*day = date;
                                           rebuild();
                                       }}};
    }
    View build(Context&) override {
        const AppButton button{.label = "Appliquer",
                               .look = ButtonLook::Secondary,
                               .icon = "check",
                               .onTap = actionIf(typed_ != view().shown, [this] { apply(); })};
        return Wrap{.gap = gap12,
                    .rowGap = gap12,
                    .across = Across::End,
                    .children = {field("Du", &StatsDateRange::from), field("Au", &StatsDateRange::to), button}};
    }

    StatsDateRange typed_;
};

struct SaveReportButton {
    StatsDateRange days;
    class State;
};

// Freezes the range that the button holds when it is tapped. The named guard keeps the button busy
// until the outcome has been told.
class SaveReportButton::State final : public ViewState<SaveReportButton> {
    Task<void> save() {
        const auto busy = markMeanwhile(isBusy_);
        co_await tellOutcome(context(), saveReport(providers(), view().days),
                             "Rapport enregistré : la période est figée telle quelle.");
    }
    View build(Context&) override {
        return AppButton{.label = "Figer en rapport",
                         .look = ButtonLook::Outline,
                         .icon = "save",
                         .isBusy = isBusy_,
                         .onTap = [this] { start(save()); }};
    }

    bool isBusy_ = false;
};

// Reading without watching is enough, because the screen's build has already watched through
// shownDays whichever values are read here. The statement is named after the dates if they are the
// user's own, otherwise after the period.
View statementButton(const Context& context, const StatsDateRange& days) {
    const bool isOwn = context.read(statsOwnDaysProvider).has_value();
    return StatementButton{days, isOwn ? nameOf(days) : labelOf(context.read(statsPeriodProvider))};
}

// --- what the service tells of them

// Shows the loaded data, or `shape` while they are loading, or why they can't be loaded.
template <class Source, class... Key>
View whenLoaded(Context& context, const View& shape, const auto& show, const Source& source, const Key&... key) {
    const auto& found = context.watch(source, key...);
    if (found.hasData()) return show(*found);
    const LoadState state = loadStateOf(found, "Les statistiques n’ont pas pu être chargées.");
    if (state.isLoading) return shape;
    // When one part has failed, the others mostly have, too.
    const auto retryAll = [context] { noteShopDataChange(context); };
    return BorderedCard{.child = loadFailure(state.error, retryAll)};
}

// The profit is blue, unless the shop's own colour is close to that.
QColor profitColor(const Theme& theme) {
    const int apart = std::abs(theme.accent.hslHue() - theme.accents.sky.hslHue());
    return std::min(apart, 360 - apart) < 35 ? theme.accents.orange : theme.accents.sky;
}

// The first line is the revenue and the second the profit, and the loop relies on that order. Each
// point adds one day and one amount to both lines, which keeps the three lists equally long.
DayChart chartOf(const std::vector<DailyStatsPoint>& points, ChartLook look, const Theme& theme) {
    DayChart chart{.name = "Courbe du chiffre d’affaires et du bénéfice",
                   .look = look,
                   .lines = {{"Chiffre d’affaires", theme.accent}, {"Bénéfice", profitColor(theme)}}};
    for (const DailyStatsPoint& point : points) {
        chart.days.push_back(point.jour.date());
        chart.lines[0].amounts.push_back(point.chiffreAffaires);
        chart.lines[1].amounts.push_back(point.benefice);
    }
    return chart;
}

// A loss counts as activity too: a day with no revenue but a profit of -500 still gets the chart.
bool hasSales(const std::vector<DailyStatsPoint>& points) {
    return std::ranges::any_of(points, [](auto& day) { return day.chiffreAffaires > 0 || day.benefice != 0; });
}

struct Activity {
    std::vector<DailyStatsPoint> points;

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        BorderedCard card{.title = "Activité de la période",
                          .subtitle = "Chiffre d’affaires et bénéfice réel, jour par jour."};
        if (hasSales(points)) {
            const DayChart chart = chartOf(points, ChartLook::Curves, theme);
            // The legend takes the chart's own lines, so names and colours can't drift apart.
            card.child = Column{.gap = gap12, .children = {chart, ChartLegend{chart.lines}}};
        } else {
            card.child = MessageState{.message = "Aucune vente enregistrée sur la période.", .minHeight = 314};
        }
        return card;
    }
};

// --- the best, of whatever time the service takes

View topModels(const std::vector<TopModelRow>& models) {
    SimpleTable table{.headings = {"Modèle", "Unités", "CA", "Bénéfice"},
                      .shares = {3, 1, 2, 2},
                      .emptyText = "Aucune vente enregistrée."};
    for (const TopModelRow& row : models)
        table.rows.push_back({(row.nom + " " + row.modele.value_or("")).trimmed(), formatCount(row.unites),
                              formatMoneyCompact(row.chiffreAffaires), formatMoneyCompact(row.benefice)});
    return BorderedCard{.title = "Modèles les plus rentables",
                        .subtitle = "Depuis toujours. Classé par bénéfice, pas par volume vendu.",
                        .child = table};
}

View topClients(const std::vector<TopClientRow>& clients) {
    SimpleTable table{.headings = {"Client", "Achats", "Total"},
                      .shares = {3, 1, 2},
                      .emptyText = "Aucun client enregistré sur des ventes terminées."};
    // Each row gets its note in the same pass, so the phone numbers stay in step with the clients.
    for (const TopClientRow& row : clients) {
        table.rows.push_back({row.nom, formatCount(row.achats), formatMoneyCompact(row.total)});
        table.notes.push_back(formatPhone(row.telephone));
    }
    return BorderedCard{
        .title = "Meilleurs clients", .subtitle = "Depuis toujours. Ceux qui font revenir le chiffre.", .child = table};
}

// --- a wide window

View widePage(Context& context, const StatsDateRange& days) {
    const PageHeader header{.title = "Statistiques",
                            .subtitle = "Choisissez une période : les chiffres sont calculés sur vos ventes terminées.",
                            .actions = {statementButton(context, days), SaveReportButton{days}}};
    const View period = Column{.gap = gap12, .children = {PeriodChips{}, OwnDaysFields{days}}};
    // The name is made now and captured by value, as this function has only the figures to work
    // with.
    const auto tiles = [name = nameOf(days)](const TableauDeBord& figures) -> View {
        return SummaryTiles{figures, name};
    };
    const auto activity = [](const std::vector<DailyStatsPoint>& points) -> View { return Activity{points}; };
    const View rankingShape = CardSkeleton{520};
    // The rankings are watched here, with the page's context, and not inside the measured part,
    // which merely arranges the finished views: one column below 860, two from there on.
    const std::vector<View> rankings{whenLoaded(context, rankingShape, topModels, topModelsProvider),
                                     whenLoaded(context, rankingShape, topClients, topClientsProvider)};
    const View best = Measured{[rankings](Context&, QSizeF room) {
        const int columns = room.width() < 860 ? 1 : 2;
        return Grid{.columns = columns, .gap = gap16, .rowGap = gap16, .children = rankings};
    }};
    return ScrollPage{
        .header = header,
        .sections = {period,
                     whenLoaded(context, summaryGrid(nameOf(days), std::vector<View>(4, CardSkeleton{140})), tiles,
                                shopFiguresProvider, days),
                     whenLoaded(context, CardSkeleton{400}, activity, salesByDayProvider, days), best}};
}

// --- a narrow one

struct FiguresList {
    TableauDeBord figures;

    // A text that can't be read as a date is shown as it is, and a missing one as nothing.
    static QString readable(const std::optional<QString>& day) {
        return dateIn(day) ? formatDateDayMonthYear(dateIn(day)) : day.value_or("");
    }
    static View pair(FigureTile left, FigureTile right) { return FigureTilesRow{{std::move(left), std::move(right)}}; }

    View build(Context& context) const {
        const TableauDeBord& now = figures;
        const auto toneIf = [](bool isAlarming) { return isAlarming ? FigureTone::Alerte : FigureTone::Neutre; };
        // Profit and margin rate share one tone, so both turn to the alert together. A profit of
        // exactly zero stays neutral.
        const FigureTone gain = toneIf(now.benefice < 0);
        // With 100 000 sold and 130 000 collected this gives 0 instead of -30 000, and the tile
        // stays neutral.
        const qint64 toCollect =
            // Payments of older debts can make the difference negative.
            std::max<qint64>(0, now.chiffreAffaires - now.montantEncaisse);
        const View dates = !now.debutPeriode
                               ? View{}
                               : Text{"Du " + readable(now.debutPeriode) + " au " + readable(now.finPeriode),
                                      {.size = themeOf(context).text.small, .color = themeOf(context).mutedText}};
        return Column{
            .gap = gap8,
            .children = {
                dates,
                FigureTilesRow{{{.label = "Chiffre d’affaires",
                                 .value = formatMoney(now.chiffreAffaires),
                                 .tone = FigureTone::Accent}}},
                pair({.label = "Bénéfice", .value = formatMoney(now.benefice), .tone = gain},
                     {.label = "Taux de marge",
                      .value = QString::number(now.tauxMarge, 'f', 1).replace('.', ',') + " %",
                      .tone = gain}),
                pair({.label = "Coût d’achat", .value = formatMoney(now.coutAchat)},
                     {.label = "Ventes", .value = formatCount(now.nombreVentes)}),
                pair({.label = "Encaissé", .value = formatMoney(now.montantEncaisse)},
                     {.label = "Reste à encaisser", .value = formatMoney(toCollect), .tone = toneIf(toCollect > 0)})}};
    }
};

// Shows no chart for days without any sale.
View dayByDay(Context& context, const StatsDateRange& days) {
    const auto& found = context.watch(salesByDayProvider, days);
    if (!found.hasData() || !hasSales(*found)) return {};
    return PageSection{{.title = "Jour par jour"}, chartOf(*found, ChartLook::Bars, themeOf(context))};
}

// Offers no fields for own dates, but days applied in a wide window still hold here, since both
// layouts get the same range. The chart is prepared before the figures arrive and is placed
// between them and the amounts of the moment.
View narrowPage(Context& context, const StatsDateRange& days) {
    const View choice = Row{.gap = gap8, .children = {Expanded{PeriodChips{}}, statementButton(context, days)}};
    const auto list = [chart = dayByDay(context, days)](const TableauDeBord& figures) -> View {
        const FigureTone owed = figures.dettes > 0 ? FigureTone::Alerte : FigureTone::Neutre;
        const View now = Column{
            .gap = gap8,
            .children = {SectionCaption{"En ce moment"},
                         FiguresList::pair({.label = "On vous doit", .value = formatMoney(figures.creances)},
                                           {.label = "Vous devez", .value = formatMoney(figures.dettes), .tone = owed}),
                         FiguresList::pair({.label = "Unités en stock", .value = formatCount(figures.unitesEnStock)},
                                           {.label = "Valeur du stock", .value = formatMoney(figures.valeurStock)})}};
        return Column{.gap = gap16, .children = {FiguresList{figures}, chart, now}};
    };
    const View figures = whenLoaded(context, CardSkeleton{400}, list, shopFiguresProvider, days);
    return TitledSection{.title = "Statistiques",
                         .body = PageBody{Column{.gap = gap12, .children = {choice, figures}}}};
}

}  // namespace

// The range is worked out once and handed down, so the figures, the chart and the statement button
// all speak of the same days.
View StatisticsScreen::build(Context& context) const {
    const StatsDateRange days = shownDays(context);
    return isWideLayout(context) ? widePage(context, days) : narrowPage(context, days);
}
