#include "app/shop/parties/pages.h"

#include "app/kit/figures.h"
#include "app/kit/list_page.h"
#include "app/kit/popovers.h"
#include "app/shop/parties/purchase_form.h"
#include "app/shop/parties/purchase_view.h"
#include "app/shop/parts/pending_cancellations.h"
#include "app/shop/services/purchases.h"

namespace {

std::function<void()> showing(const Context& page, const AchatModel& purchase) {
    return [page, purchase] { start(openPurchase(page, purchase)); };
}

// --- cancelling

QString pathOf(const AchatModel& purchase) { return QString{"/achats/%1"}.arg(purchase.id); }

Task<void> cancel(Context page, AchatModel purchase) {
    if (!co_await confirmCancellation(page, purchase)) co_return;
    const auto cancelled = [](Task<AchatModel> answer) -> Task<void> { co_await answer; };
    Task<void> cancellation = cancelled(cancelPurchase(page, purchase));
    co_await tellOutcome(page, notingCancellation(page, pathOf(purchase), std::move(cancellation)), "Achat annulé.");
}

// --- totals; what isn't known yet reads "—"

constexpr auto whatTotalsCount = "Totaux calculés sur cette page, achats annulés exclus.";

View totalsOn(const std::optional<PurchaseTotals>& totals, bool isWide) {
    const auto [bought, count, toValidate, owed] = totals.value_or(PurchaseTotals{});
    const auto known = [&](double figure) { return totals ? std::optional{figure} : std::nullopt; };
    const auto alarming = [](double figure) { return figure > 0 ? FigureTone::Alerte : FigureTone::Neutre; };
    const QString howMany = countOrBlank(known(count), "achat(s)");
    if (isWide)
        return FigureStrip{{{"Acheté", formatMoney(known(bought)), howMany},
                            {"Reste à payer", formatMoney(known(owed)), {}, alarming(owed)}},
                           whatTotalsCount};
    return FigureTilesRow{
        .tiles = {{.label = "Acheté",
                   .value = formatMoneyCompact(known(bought)),
                   .caption = howMany,
                   .tone = FigureTone::Accent},
                  {.label = "À valider", .value = formatCount(known(toValidate)), .tone = alarming(toValidate)},
                  {.label = "Reste à payer", .value = formatMoneyCompact(known(owed)), .tone = alarming(owed)}},
        .note = whatTotalsCount};
}

// --- the table of a wide window

struct StateCell {
    AchatModel purchase;
    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        if (purchase.isValidated()) return AppBadge{"Validé", theme.accents.emerald};
        return purchase.isPending() ? AppBadge{"Brouillon"} : AppBadge{"Annulé", theme.destructive};
    }
};

struct ActionsCell {
    Context page;
    AchatModel purchase;

    View build(Context& context) const {
        if (!purchase.isPending() && !purchase.isValidated()) return {};
        const bool isBeingCancelled = context.watch(pendingCancellationsProvider).contains(pathOf(purchase));
        const View validate = AppButton{.label = "Valider",
                                        .size = ButtonSize::Small,
                                        .icon = "check",
                                        .onTap = actionIf(!isBeingCancelled, showing(page, purchase))};
        const Action cancelling{.label = "Annuler l’achat",
                                .icon = "ban",
                                .onTap = [page = page, purchase = purchase] { start(cancel(page, purchase)); },
                                .isDestructive = true};
        const View others =
            isBeingCancelled ? View{Spinner{18, themeOf(context).mutedText}} : ActionsMenuButton{{cancelling}};
        return Aligned{.x = 1,
                       .child = Row{.gap = gap4, .children = {purchase.isPending() ? validate : View{}, others}}};
    }
};

View purchasesTable(const Context& page, const SharedRecords<AchatModel>& purchases) {
    const Theme& theme = themeOf(page);
    const auto number = [](const AchatModel& purchase) {
        return TableName{purchase.numero, formatLongDateFr(purchase.purchaseDate())};
    };
    const auto supplier = [](const AchatModel& purchase) { return purchase.fournisseur.value_or("—"); };
    const auto total = [muted = theme.mutedText](const AchatModel& purchase) {
        const bool counts = purchase.isPending() || purchase.isValidated();
        return TextStyle{.weight = 500, .color = counts ? QColor{} : muted};
    };
    // Of a draft it is what will be owed.
    const auto rest = [](const AchatModel& purchase) {
        return purchase.isPending() ? purchase.resteAPayer : amountOwedOn(purchase);
    };
    const auto owed = [rest, paid = theme.mutedText, owed = theme.destructive](const AchatModel& purchase) {
        return TextStyle{.weight = 500, .color = purchase.isPending() || rest(purchase) < 1 ? paid : owed};
    };
    return DataTableView<AchatModel>{
        .columns = {{.title = "Numéro", .cell = number, .width = 112},
                    {
                        .title = "Fournisseur",
                        .text = supplier,
                    },
                    {.title = "Articles",
                     .text = [](const AchatModel& purchase) { return formatCount(purchase.articles.size()); },
                     .width = 56,
                     .isAmount = true,
                     .givesWay = 1},
                    {.title = "Total", .amount = std::mem_fn(&AchatModel::total), .look = total, .givesWay = 2},
                    {.title = "Reste dû", .amount = rest, .look = owed},
                    {.title = "Statut",
                     .cell = [](const AchatModel& purchase) { return StateCell{purchase}; },
                     .width = 80},
                    {.cell =
                         [page](const AchatModel& purchase) {
                             return ActionsCell{page, purchase};
                         },
                     .width = 126}},
        .rows = purchases,
        .onRowTap = [page](const AchatModel& purchase) { showing(page, purchase)(); }};
}

// --- the rows of a narrow one

View purchaseRow(const Context& page, const AchatModel& purchase) {
    const Theme& theme = themeOf(page);
    const QString supplier = purchase.fournisseur.value_or(QString{});
    const QString date = purchase.purchaseDate() ? formatRelativeTime(purchase.purchaseDate()) : QString{};
    RecordListRow row{.title = supplier.isEmpty() ? purchase.numero : supplier,
                      .subtitle = joinKnown({supplier.isEmpty() ? QString{} : purchase.numero, date}, " - "),
                      .amount = formatMoney(purchase.total),
                      .onTap = showing(page, purchase)};
    if (purchase.isPending()) {
        row.badge = "À valider";
        row.badgeColor = theme.accents.amber;
        row.trailing = AppButton{.label = "Valider",
                                 .look = ButtonLook::Outline,
                                 .size = ButtonSize::Small,
                                 .onTap = showing(page, purchase)};
    } else if (!purchase.isValidated()) {
        row.badge = "Annulé";
        row.isCancelled = true;
    } else if (const qint64 owed = amountOwedOn(purchase); owed > 0) {
        row.badge = "Reste " + formatMoney(owed);
        row.badgeColor = theme.destructive;
    } else {
        row.badge = "Réglé";
        row.badgeColor = theme.accents.emerald;
    }
    return row;
}

MessageState nothingYet(bool isWide) {
    if (isWide)
        return {.icon = "truck",
                .title = "Aucun achat",
                .message = "Notez ce que vous achetez : le stock entre au bon prix et la marge suit."};
    return {.icon = "truck",
            .title = "Aucun achat",
            .message = "Un achat validé fait entrer la marchandise en stock et ouvre la dette fournisseur."};
}

}  // namespace

View PurchasesScreen::build(Context& context) const {
    const bool isWide = isWideLayout(context);
    const auto state = chosenIn(context, purchaseStateProvider), search = chosenIn(context, purchaseSearchProvider);
    const auto purchases = listed(context, purchasesListProvider, state.value, "Les achats n’ont pas pu être chargés.")
                               .matching(search.value, searchedTextsOf);
    const auto totals = [isWide](const std::optional<PurchaseTotals>& totals) { return totalsOn(totals, isWide); };
    const Choices<QString> states{
        {"Tout", ""}, {"À valider", "brouillon"}, {"Validés", "valide"}, {"Annulés", "annule"}};
    return ListPage{
        .title = "Achats",
        .subtitle = "La validation d’un achat fait entrer le stock, enregistre les IMEI et ouvre la dette fournisseur.",
        .search = {isWide ? "Numéro d’achat ou fournisseur…" : "Fournisseur ou numéro…", search},
        .add = {"Nouvel achat", [context] { start(openNewPurchase(context)); }, isWide ? "Enregistrer un achat" : ""},
        .filters = {filterBy(context, state, states)},
        .summary = PageTotals<AchatModel, PurchaseTotals>{purchases, totalsOf, totals},
        .rows = rowsOf(context, purchases, purchasesTable, purchaseRow),
        .empty = nothingYet(isWide),
        .countedAs = "achat"};
}
