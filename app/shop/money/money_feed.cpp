#include "app/shop/money/money_feed.h"

#include "app/kit/date_field.h"
#include "app/kit/hidden_amounts.h"
#include "app/kit/screen.h"
#include "app/shop/services/cash.h"

QString movedMoney(qint64 amount, bool isHidden) { return isHidden ? "••••" : formatSignedMoney(double(amount)); }

View MoneyRow::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const RowLayout& layout = context.find<RowLayout>();
    const char* icon = way == Way::In ? "arrow-down-left" : way == Way::Out ? "arrow-up-right" : "arrow-left-right";
    const bool isGain = way == Way::In && !isAside;
    const QColor ink = isGain ? theme.accent : isAside || way == Way::Between ? theme.mutedText : theme.foreground;
    const QString known = joinKnown(facts);
    const View secondary =
        known.isEmpty() ? View{} : Text{known, {.size = theme.text.small, .color = theme.mutedText, .maxLines = 2}};
    const View first =
        Row{.gap = gap12,
            .across = Across::Baseline,
            .children = {Expanded{Text{title, {.weight = 500, .maxLines = 2}}},
                         Text{amount, {.weight = 600, .color = ink, .maxLines = 1, .equalFigures = true}}}};
    const View line = Row{.gap = gap12,
                          .children = {Icon{icon, 18, isGain ? theme.accent : theme.mutedText},
                                       Expanded{Column{.children = {first, secondary}}}}};
    const View row = Box{.minHeight = theme.controlHeight + gap12, .padding = {gap16, gap8}, .child = line};
    const QString spoken = joinKnown({title, joinKnown(facts, ", "), amount}, ", ");
    if (!onCancel) return Spoken{.label = spoken, .hidesChildText = true, .child = row};
    return Tap{.onTap = onCancel,
               .spokenLabel = spoken + ", toucher pour annuler",
               .hidesChildText = true,
               .tooltip = "Annuler",
               .radius = layout.radius,
               .child = row};
}

View MoneyByDay::build(Context&) const {
    std::vector<std::pair<QString, TileGroup>> days;
    for (const auto& [date, row] : lines) {
        const QString day = dayHeading(date);
        auto known = std::ranges::find(days, day, &std::pair<QString, TileGroup>::first);
        if (known == days.end()) known = days.insert(days.end(), {day, {}});
        MoneyRow timed = row;
        if (!clockSuffix(date).isEmpty()) timed.facts.prepend(formatClockTime(*date));
        known->second.tiles.push_back(timed);
    }
    const int count = int(days.size());
    const auto dayView = [days = std::move(days)](int i) {
        const auto& [day, rows] = days[i];
        return keyed(day, Column{.gap = gap8, .children = {SectionCaption{day}, rows}});
    };
    return LazyColumn{.count = count, .gap = gap12, .usualHeight = 240, .row = dayView};
}

// --- the history

namespace {

MoneyByDay::Line lineOf(const MoneyLineModel& line, bool isHidden) {
    const bool isNeutral = line.isNeutral();
    return {line.date,
            {.way = isNeutral          ? MoneyRow::Way::Between
                    : line.montant < 0 ? MoneyRow::Way::Out
                                       : MoneyRow::Way::In,
             .title = line.libelle,
             .facts = {line.detail, line.horsBudget ? "déjà dans le budget" : ""},
             .amount = isNeutral && !isHidden ? formatMoney(std::abs(double(line.montant)))
                                              : movedMoney(line.montant, isHidden),
             .isAside = line.horsBudget}};
}

Task<void> showMore(Context from) {
    noteReadFurther(from, moneyHistoryProvider, {});
    co_await loadMore(from, moneyHistoryProvider, {});
    const auto& history = from.read(moneyHistoryProvider, Nothing{});
    if (history.hasData() && !history->loadMoreError.isEmpty())
        showToast(from, {.title = history->loadMoreError, .isFailure = true});
}

}  // namespace

View MoneyFeed::build(Context& context) const {
    const auto& history = context.watch(moneyHistoryProvider, Nothing{});
    const bool isHidden = context.watch(hideAmountsProvider);
    const SectionTitleRow heading{"Historique"};
    if (!history.hasData())
        return PageSection{
            heading, whileLoading(context, "L’historique n’a pas pu être chargé.", moneyHistoryProvider, Nothing{})};
    if (history->all->empty()) {
        const char* nothing =
            "Rien pour l’instant. Vos ventes, dépenses, dettes encaissées et ajouts d’argent s’afficheront ici.";
        return PageSection{heading, Text{nothing, {.color = themeOf(context).mutedText}}};
    }
    MoneyByDay days;
    for (const MoneyLineModel& line : *history->all) days.lines.push_back(lineOf(line, isHidden));
    const bool isGrowing = history->isLoadingMore;
    const View more = !history->hasMore() ? View{}
                                          : AppButton{.label = isGrowing ? "Chargement…" : "Voir plus",
                                                      .look = ButtonLook::Outline,
                                                      .isBusy = isGrowing,
                                                      .isWide = themeOf(context).isTouch,
                                                      .onTap = [context] { start(showMore(context)); }};
    return PageSection{heading, Column{.gap = gap12, .children = {days, more}}};
}
