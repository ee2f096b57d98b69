/*
 * Holds what the administrators' screens share: texts for times and screens, a layout for figure
 * tiles, and a page with a choice of days. PeriodPage doesn't keep the choice: its chips write to
 * the provider it was given, and a caller that watches the same provider builds the new body.
 */
#include "app/admin/console_parts.h"

#include <QLocale>

#include "app/core/destinations.h"
#include "app/kit/chips.h"
#include "app/kit/screen.h"

QString formatSeenTime(const std::optional<DateTime>& time) {
    if (!time) return "—";
    static const QLocale french{QLocale::French, QLocale::France};
    const int days = daysFromToday(*time);
    const QDate date = time->toLocal().date();
    // The quotes in the format keep "er" as plain letters: 1 March gives "1er mars", 2 March "2
    // mars".
    const QString day = days == 0   ? "aujourd’hui"
                        : days == 1 ? "hier"
                                    : french.toString(date, date.day() == 1 ? "d'er' MMM" : "d MMM");
    return day + " " + formatClockTime(*time);
}

// Compares whole paths. A location that no menu has comes back unchanged, except "/", which gets a
// name here.
QString screenName(const QString& location) {
    for (const MenuSection& section : allDestinations())
        for (const Destination& entry : section.entries)
            if (entry.path == location) return entry.label;
    return location == u"/" ? "Tableau de bord" : location;
}

View fourFigures(const Context& context, std::vector<FigureTile> tiles) {
    if (isWideLayout(context)) return FigureTilesRow{std::move(tiles)};
    // Four tiles split into two and two; five would give two and three.
    const auto middle = tiles.begin() + std::ssize(tiles) / 2;
    return Column{.gap = gap12,
                  .children = {FigureTilesRow{{tiles.begin(), middle}}, FigureTilesRow{{middle, tiles.end()}}}};
}

View PeriodPage::build(Context& context) const {
    const bool isWide = isWideLayout(context);
    const int shown = context.watch(days);
    ChipRow chips{.isChoice = true};
    // The handler keeps a reference to the provider, not a copy, so the provider must outlive the
    // page, as a constant of the namespace does.
    for (const int choice : choices)
        chips.chips.push_back(
            ChoicePill{.label = choice == 365 ? QString{"1 an"} : QString{"%1 jours"}.arg(choice),
                       .isSelected = choice == shown,
                       .look = isWide ? ChipLook::Filter : ChipLook::Pill,
                       .onTap = [context, &days = days, choice] { context.providers().set(days, choice); }});
    const View narrow =
        Column{.children = {Box{.padding = {gap16, gap8, gap16, gap12}, .child = chips}, Expanded{body}}};
    return TitledSection{.title = title, .subtitle = subtitle, .actions = {chips}, .body = isWide ? body : narrow};
}
