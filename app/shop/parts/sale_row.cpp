/*
 * Turns a sale into what lists show of it: the buyer's name, a badge and a whole row. In both
 * badges a cancellation outweighs what is due, and what is due outweighs "Payée".
 */
#include "app/shop/parts/sale_row.h"

#include "app/kit/screen.h"

QString buyerOf(const VenteModel& sale) {
    // The client on file comes before the buyer noted on the sale.
    const auto& known = sale.client ? sale.client : sale.acheteur;
    return known ? known->nom : "Client de passage";
}

View SaleStatusBadge::build(Context& context) const {
    const AccentPalette& accents = themeOf(context).accents;
    if (sale.isCancelled()) return AppBadge{"Annulée"};
    return sale.amountDue() > 0 ? AppBadge{"À encaisser", accents.amber} : AppBadge{"Payée", accents.emerald};
}

View SaleRow::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const qint64 due = sale.amountDue();
    RecordListRow row{.title = buyerOf(sale),
                      .subtitle = sale.numero + " - " + formatRelativeTime(sale.saleDate()),
                      .amount = formatMoney(sale.totalVente),
                      .isCancelled = sale.isCancelled(),
                      .badge = due > 0 ? "Reste " + formatMoney(due) : "Payée",
                      .badgeColor = due > 0 ? theme.accents.amber : theme.accents.emerald,
                      .onTap = onTap};
    // In a client's own file the name would be the same on each row, so the number takes its
    // place.
    if (isInClientFile) row.title = sale.numero, row.subtitle = formatDateDayMonthYear(sale.saleDate());
    // Replaces the badge set above, even if something is still due. The margin is in the other
    // branch, so a cancelled sale shows none.
    if (row.isCancelled)
        row.badge = "Annulée", row.badgeColor = QColor{};
    else if (const auto margin = sale.margin(); showsMargin && margin && seesMargins(context.watch(sessionProvider)))
        row.trailing =
            Text{"marge " + formatMoney(margin),
                 {.size = theme.text.small, .weight = 600, .color = *margin < 0 ? theme.destructive : theme.accent}};
    return row;
}
