/*
 * Shows how much the sellers use the application over a chosen period: totals, a chart by day, the
 * screens opened and the most regular users. The chosen number of days lives in usageDaysProvider;
 * build() watches it and passes it to report(), which watches the usage for that period. The parts
 * are then plain functions of that one record. Parts with too little to show return an empty View.
 */
#include "app/admin/console_parts.h"
#include "app/admin/pages.h"
#include "app/admin/services/platform_figures.h"
#include "app/kit/charts.h"
#include "app/kit/screen.h"

namespace {

View totals(const Usage& usage, int days) {
    return FigureTilesRow{{{.label = "Comptes actifs",
                            .value = formatCount(usage.comptesActifs),
                            .caption = QString{"sur %1 jours"}.arg(days),
                            .tone = FigureTone::Accent},
                           {.label = "Par jour", .value = formatCount(usage.accountsPerDay()), .caption = "en moyenne"},
                           {.label = "Écrans ouverts", .value = formatCount(usage.ouvertures)}}};
}

// The chart is shown from two days on.
View dayByDay(const Usage& usage, const Theme& theme) {
    DayChart chart{.name = "Comptes actifs par jour",
                   .look = ChartLook::Bars,
                   .lines = {{"Comptes actifs", theme.accent}},
                   .amountText = formatCount};
    auto& amounts = chart.lines.front().amounts;
    for (const ActiveAccounts& day : usage.parJour) {
        // Skipped before either list grows, so that days and amounts stay equally long and each
        // amount keeps its day.
        if (!day.jour) continue;
        chart.days.push_back(day.jour->date());
        amounts.push_back(day.comptes);
    }
    // A single bar compares nothing. This also keeps max_element below from being read on an empty
    // list.
    if (amounts.size() < 2) return {};
    const QString most = "Au plus haut : " + formatCount(double(*std::ranges::max_element(amounts)));
    return PageSection{
        {.title = chart.name},
        BorderedCard{.child = Column{.gap = gap8, .children = {Text{most, {.color = theme.mutedText}}, chart}}}};
}

struct ScreenUsageRow {
    ScreenUsage screen;
    // From 0 to 1 as long as the first screen of the list has the most openings; painting clamps
    // it anyway.
    double share;  // compared with the screen that is opened most

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        const TextStyle counts{.size = theme.text.small, .color = theme.mutedText, .maxLines = 1, .equalFigures = true};
        const View texts = Row{.gap = gap8,
                               .children = {Expanded{Text{screenName(screen.ecran), {.weight = 600, .maxLines = 1}}},
                                            Text{formatCountOf(screen.ouvertures, "ouverture") + " · " +
                                                     formatCountOf(screen.comptes, "compte"),
                                                 counts}}};
        // Takes its values by copy, so that painting doesn't depend on this row or the theme still
        // being there.
        const auto paint = [share = std::clamp(share, 0.0, 1.0), full = theme.accent,
                            empty = faded(theme.foreground, 0.08)](QPainter& painter, const QRectF& bounds) {
            const double round = bounds.height() / 2;
            paintBox(painter, bounds, empty, {}, round);
            // A screen that was never opened keeps the empty track. Any other gets at least a full
            // circle: on a track of 300 by 6, a share of 0.5 gives 150, while 0.01 would give 3
            // and is widened to 6, the width that both round ends need.
            if (share > 0)
                paintBox(painter, {bounds.topLeft(), QSizeF{std::max(share * bounds.width(), 2 * round), 2 * round}},
                         full, {}, round);
        };
        return Box{.padding = {gap16, 10},
                   .child = Column{.gap = gap4, .children = {texts, Painted{.size = {0, 6}, .paint = paint}}}};
    }
};

View screens(const Usage& usage) {
    TileGroup rows{.dividers = Dividers::None};
    // Takes the first screen as the most opened one, so it relies on the order of the answer. With
    // 80 openings there, a screen with 20 gets 20 / 80 = 0.25. When the first has none, the shares
    // are 0 and nothing is divided by zero.
    const double most = usage.ecrans.empty() ? 0 : double(usage.ecrans.front().ouvertures);
    for (const ScreenUsage& screen : usage.ecrans)
        rows.tiles.push_back(ScreenUsageRow{screen, most > 0 ? double(screen.ouvertures) / most : 0});
    return rows.tiles.empty() ? View{} : PageSection{{.title = "Les écrans"}, rows};
}

View regulars(const Context& page, const Usage& usage, int days) {
    TileGroup rows;
    for (const RegularUser& user : usage.assidus) {
        // Gives, for 12 days within a period of 30, the 12 counted in words, then "sur 30". The
        // openings follow after the dot.
        const QString habit = QString{"%1 sur %2 · "}.arg(formatCountOf(user.jours, "jour")).arg(days);
        RecordListRow row{.title = user.nom, .subtitle = habit + formatCountOf(user.ouvertures, "écran")};
        // Without an id there is no account to open, so the row stays without a tap.
        if (user.id) row.onTap = [page, id = *user.id] { openAccount(page, id); };
        rows.tiles.push_back(row);
    }
    const View nobody = Text{"Personne sur la période.", {.color = themeOf(page).mutedText}};
    return PageSection{{.title = "Les plus assidus"}, rows.tiles.empty() ? nobody : View{rows}};
}

// The period at first; it is one of the choices that the page offers.
const Provider<int> usageDaysProvider{[](Ref&) { return 30; }};

View report(Context& context, int days) {
    const auto& usage = context.watch(usageProvider, days);
    // Covers both the wait and the failure. Below this line the usage can be read.
    if (!usage.hasData()) return whileLoading(context, "L’utilisation n’a pas pu être chargée.", usageProvider, days);
    // Zero openings replace the whole report by one message, rather than showing tiles of zeros
    // and empty parts.
    if (usage->ouvertures == 0)
        return MessageState{.icon = "chart-column",
                            .title = "Rien de noté",
                            .message =
                                "Aucun écran ouvert sur la période. Les vendeurs doivent avoir la dernière "
                                "version de l’application."};
    return PageBody{Column{.gap = gap24,
                           .children = {totals(*usage, days), dayByDay(*usage, themeOf(context)), screens(*usage),
                                        regulars(context, *usage, days)}}};
}

}  // namespace

View AdminUsageScreen::build(Context& context) const {
    // The page gets the provider itself to set the period, while the body gets its present value.
    // Choosing 7 days thus builds this again, with a report for 7.
    return PeriodPage{.title = "Utilisation",
                      .subtitle = "Ce que les revendeurs ouvrent vraiment.",
                      .days = usageDaysProvider,
                      .choices = {7, 30, 90},
                      .body = report(context, context.watch(usageDaysProvider))};
}
