#include "app/shop/parties/pages.h"

#include "app/kit/chips.h"
#include "app/kit/figures.h"
#include "app/kit/list_page.h"
#include "app/kit/payment_sheet.h"
#include "app/kit/popovers.h"
#include "app/shop/parties/debt_detail.h"
#include "app/shop/parties/debt_settlement.h"
#include "app/shop/services/debts.h"

namespace {

// --- filters

ChoicePill filterChip(const Context& context, const QString& label, ChipLook look, bool isSelected,
                      DebtFilters filters) {
    return {.label = label, .isSelected = isSelected, .look = look, .onTap = [context, filters] {
                context.providers().set(debtFiltersProvider, filters);
            }};
}

ChipRow filterChips(const Context& context, const DebtFilters& now, bool isWide) {
    const ChipLook look = isWide ? ChipLook::Filter : ChipLook::Pill;
    const auto ofType = [&](const char* label, const QString& type) {
        return filterChip(context, label, look, now.type == type, {type, now.state});
    };
    // A second tap on a chip takes its filter off again.
    const auto ofState = [&](const char* label, EtatDette state) {
        const bool isSelected = now.state == state;
        return filterChip(context, label, isWide ? ChipLook::OutlinedFilter : look, isSelected,
                          {now.type, isSelected ? EtatDette::tout : state});
    };
    ChipRow row{{ofType("Tout", ""), ofType("On me doit", "creance"), ofType("Je dois", "dette")}};
    if (isWide) row.chips.push_back(FilterBarDivider{});
    // Each width offers two of them, and shows the one in force.
    const auto offer = [&](const ChoicePill& chip, bool isOffered) {
        if (isOffered || chip.isSelected == true) row.chips.push_back(chip);
    };
    offer(ofState("Ouvertes", EtatDette::ouvertes), isWide);
    ChoicePill late = ofState(isWide ? "Échues" : "En retard", EtatDette::enRetard);
    if (!isWide) late.icon = "clock";
    offer(late, true);
    offer(ofState("Réglées", EtatDette::reglees), !isWide);
    return row;
}

// --- balances

// A figure that isn't known yet reads "—".
struct Balances {
    std::optional<double> receivable, receivables, owed, owedOnes;
};
Balances knownBalances(Context& context) {
    const auto& known = context.watch(debtBalancesProvider);
    if (!known.hasData()) return {};
    return {known->creances, known->nombreCreances, known->dettes, known->nombreDettes};
}

struct BalancesStrip {
    View build(Context& context) const {
        const auto [receivable, receivables, owed, owedOnes] = knownBalances(context);
        const auto net = receivable && owed ? std::optional{*receivable - *owed} : std::nullopt;
        return FigureStrip{{{"On vous doit", formatMoney(receivable), countOrBlank(receivables, "ouverte(s)"),
                             receivable ? FigureTone::Positif : FigureTone::Neutre},
                            {"Vous devez", formatMoney(owed), countOrBlank(owedOnes, "ouverte(s)"),
                             owed > 0.0 ? FigureTone::Alerte : FigureTone::Neutre},
                            {"Position nette", formatMoney(net), "Créances moins dettes",
                             net.value_or(0) < 0 ? FigureTone::Negatif : FigureTone::Neutre}}};
    }
};

struct BalanceTiles {
    View build(Context& context) const {
        const auto [receivable, receivables, owed, owedOnes] = knownBalances(context);
        return FigureTilesRow{.tiles = {{.label = "On vous doit",
                                         .value = formatMoneyCompact(receivable),
                                         .caption = countOrBlank(receivables, "ouverte(s)"),
                                         .tone = receivable > 0.0 ? FigureTone::Accent : FigureTone::Neutre},
                                        {.label = "Vous devez",
                                         .value = formatMoneyCompact(owed),
                                         .caption = countOrBlank(owedOnes, "ouverte(s)"),
                                         .tone = owed > 0.0 ? FigureTone::Alerte : FigureTone::Neutre}}};
    }
};

// --- the table of a wide window

struct DueCell {
    DetteModel debt;
    View build(Context& context) const {
        const QString day = formatDateDayMonthYear(debt.dueDate());
        if (!debt.echue) return Text{day, {.maxLines = 1}};
        const TextStyle alarming{
            .weight = 500, .color = themeOf(context).destructive, .maxLines = 2, .lineHeight = 1.3};
        return Measured{[day, alarming](Context&, QSizeF room) {
            return Text{day + (room.width() < 136 ? "\néchue" : " · échue"), alarming};
        }};
    }
};

struct StateCell {
    DetteModel debt;
    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        if (debt.isSettled()) return AppBadge{"Soldée", theme.accents.emerald};
        if (debt.isCancelled()) return AppBadge{"Annulée"};
        if (debt.statut == u"partielle") return AppBadge{"Partielle", theme.accents.amber};
        return AppBadge{"Impayée", theme.destructive};
    }
};

View actionsCell(const Context& page, const DetteModel& debt) {
    if (!debt.isOpen()) return {};
    const View settle = AppButton{.label = "Régler",
                                  .look = ButtonLook::Outline,
                                  .size = ButtonSize::Small,
                                  .icon = "banknote",
                                  .onTap = [page, debt] { start(recordPaymentFlow(page, debt)); }};
    const View others =
        ActionsMenuButton{{{"Échéance", "calendar", [page, debt] { start(changeDueDateFlow(page, debt)); }},
                           {.label = "Annuler la dette",
                            .icon = "ban",
                            .onTap = [page, debt] { start(confirmCancelDebt(page, debt)); },
                            .isDestructive = true}}};
    return Aligned{.x = 1, .child = Row{.gap = gap4, .children = {settle, others}}};
}

// Whose debt it is, or was.
QString wayOf(const DetteModel& debt) {
    if (debt.isReceivable()) return debt.isOpen() ? "Vous doit" : "Vous devait";
    return debt.isOpen() ? "Vous lui devez" : "Vous lui deviez";
}

View debtsTable(const Context& page, const SharedRecords<DetteModel>& debts) {
    const auto who = [](const DetteModel& debt) {
        return TableName{debt.tiers.value_or("Non précisé"), joinKnown({wayOf(debt), detailsOf(debt)})};
    };
    const auto strong = [](const DetteModel&) { return TextStyle{.weight = 500}; };
    const auto actions = [page](const DetteModel& debt) { return actionsCell(page, debt); };
    return DataTableView<DetteModel>{
        .columns = {{.title = "Qui", .cell = who, .share = 3},
                    {.title = "Montant", .amount = std::mem_fn(&DetteModel::montant), .share = 2, .givesWay = 1},
                    {.title = "Reste", .amount = std::mem_fn(&DetteModel::resteAPayer), .look = strong, .share = 2},
                    {.title = "Échéance",
                     .cell = [](const DetteModel& debt) { return DueCell{debt}; },
                     .width = 144,
                     .leastWidth = 88},
                    {.title = "Statut", .cell = [](const DetteModel& debt) { return StateCell{debt}; }, .width = 76},
                    {.cell = actions, .width = 122}},
        .rows = debts,
        .onRowTap = [page](const DetteModel& debt) { start(openDebtActions(page, debt)); }};
}

// --- the rows of a narrow one

View debtRow(const Context& page, const DetteModel& debt) {
    const Theme& theme = themeOf(page);
    const QString due = debt.dueDate() ? " - échéance " + formatDateDayMonthYear(debt.dueDate()) : "";
    const QColor amountColor = !debt.isOpen()        ? theme.mutedText
                               : debt.isReceivable() ? theme.accent
                                                     : theme.destructive;
    const QColor badgeColor = debt.isCancelled()     ? QColor{}
                              : debt.isSettled()     ? theme.accents.emerald
                              : debt.echue           ? theme.destructive
                              : debt.montantPaye < 1 ? QColor{}
                                                     : theme.accents.amber;
    const View settle = !debt.isOpen() ? View{}
                                       : AppButton{.label = settlingLabel(debt),
                                                   .look = ButtonLook::Outline,
                                                   .size = ButtonSize::Small,
                                                   .onTap = [page, debt] { start(recordPaymentFlow(page, debt)); }};
    return RecordListRow{.title = debt.tiers.value_or(debt.isReceivable() ? "Client" : "Fournisseur"),
                         .subtitle = joinKnown({wayOf(debt) + due, detailsOf(debt)}),
                         .amount = formatMoney(debt.resteAPayer),
                         .amountColor = amountColor,
                         .badge = debt.statusLabel(),
                         .badgeColor = badgeColor,
                         .trailing = settle,
                         .onTap = [page, debt] { start(openDebtActions(page, debt)); }};
}

// ---

MessageState nothingYet(bool isWide) {
    if (isWide)
        return {.icon = "handshake",
                .title = "Aucune dette",
                .message = "Notez qui vous doit et ce que vous devez : fini le cahier qui se perd."};
    return {.icon = "handshake",
            .title = "Aucune dette en cours",
            .message = "Les paiements partiels de vos ventes et achats apparaîtront ici automatiquement."};
}

}  // namespace

View DebtsScreen::build(Context& context) const {
    const bool isWide = isWideLayout(context);
    const auto filters = chosenIn(context, debtFiltersProvider);
    const auto search = chosenIn(context, debtSearchProvider);
    const auto debts = listed(context, debtsListProvider, filters.value, "Les dettes n’ont pas pu être chargées.");
    return ListPage{
        .title = "Dettes et créances",
        .subtitle = "Suivi dans les deux sens : le solde entre les deux dit où en est votre trésorerie.",
        .search = {isWide ? "Nom du client ou du fournisseur…" : "Client, fournisseur, note…", search},
        .add = {"Nouvelle dette", wayTo(context, "/dettes/nouvelle"), isWide ? "Noter une dette" : "Ajouter une dette"},
        .filters = {filterBy(filters, filterChips(context, filters.value, isWide))},
        .summary = isWide ? View{BalancesStrip{}} : BalanceTiles{},
        .rows = rowsOf(context, debts.matching(search.value, searchedTextsOf), debtsTable, debtRow),
        .empty = nothingYet(isWide)};
}
