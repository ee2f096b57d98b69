/*
 * Builds the page that lists the shop's documents, with search, a filter by type, totals and a
 * preview of the invoice template. build watches the filters and passes them to listed, and that
 * one result feeds both the totals and the rows. The screen keeps no state of its own: the search
 * and type controls work on the fields of invoiceFiltersProvider, so a change there builds the
 * page again with other filters. Rows are described twice, as a table and as single list rows, and
 * both open a document through openInvoice.
 */
#include "app/shop/documents/pages.h"

#include "app/core/openers.h"
#include "app/kit/figures.h"
#include "app/kit/list_page.h"
#include "app/shop/documents/invoice_pdf.h"
#include "app/shop/services/documents.h"

namespace {

View invoicesTable(const Context& page, const SharedRecords<FactureModel>& invoices) {
    const auto number = [](const FactureModel& invoice) {
        return TableName{invoice.numero, formatDateDayMonthYear(invoice.issueDate())};
    };
    // std::mem_fn makes the data member total callable with a row, as the lambdas of the other
    // columns are. The tap handler copies the page's context, since it runs after this function
    // has returned.
    return DataTableView<FactureModel>{
        .columns = {{.title = "Numéro", .cell = number, .width = 112},
                    {.title = "Type", .text = invoiceLabel, .width = 80},
                    {.title = "Destinataire",
                     .text = [](const FactureModel& invoice) { return invoice.recipientName(); }},
                    {.title = "Total", .amount = std::mem_fn(&FactureModel::total)}},
        .rows = invoices,
        .onRowTap = [page](const FactureModel& invoice) { openInvoice(page, invoice.id); }};
}

View invoiceRow(const Context& page, const FactureModel& invoice) {
    const AccentPalette& accents = themeOf(page).accents;
    // Used only when the invoice is fully paid. Quotations and cancelled documents get an invalid
    // QColor here, so that they don't carry the green of a settled sale.
    const QColor paid = invoice.isQuotation() || invoice.isCancelled() ? QColor{} : accents.emerald;
    // Goes behind the label in the badge. A fully paid document shows its label alone.
    const QString rest = invoice.isFullyPaid() ? QString{} : " - reste " + formatMoney(invoice.amountDue());
    return RecordListRow{.title = invoice.recipientName(),
                         .subtitle = invoice.numero + " - " + formatDateDayMonthYear(invoice.issueDate()),
                         .amount = formatMoney(invoice.total),
                         .badge = invoiceLabel(invoice) + rest,
                         .badgeColor = invoice.isFullyPaid() ? paid : accents.amber,
                         .onTap = [page, id = invoice.id] { openInvoice(page, id); }};
}

// A figure that isn't known yet reads "—".
View totalsBand(const Listed<FactureModel>& invoices, bool isWide) {
    // All three stay empty when summed gives no totals, and the formatting functions receive them
    // in that state.
    std::optional<double> issued, remaining, count;
    if (const auto totals = invoices.summed(invoiceTotals)) {
        issued = totals->issued, remaining = totals->remaining, count = totals->count;
    }
    const char* note = "Totaux calculés sur les documents chargés.";
    // An empty optional compares as less than any number, so an unknown rest is neutral and not an
    // alert. A rest of exactly 0 is neutral too.
    const FigureTone owed = remaining > 0.0 ? FigureTone::Alerte : FigureTone::Neutre;
    // Wide pages show the full amounts; the narrow tiles use the compact format for the same
    // figures.
    if (isWide)
        return FigureStrip{{{"Émis", formatMoney(issued), countOrBlank(count, "document(s)"), FigureTone::Accent},
                            {"Reste à payer", formatMoney(remaining), {}, owed}},
                           note};
    return FigureTilesRow{.tiles = {{.label = "Émis",
                                     .value = formatMoneyCompact(issued),
                                     .caption = countOrBlank(count, "document(s)"),
                                     .tone = FigureTone::Accent},
                                    {.label = "Reste à payer", .value = formatMoneyCompact(remaining), .tone = owed}},
                          .note = note};
}

std::function<void()> previewing(const Context& page) {
    // The closure keeps a copy of the context and starts the preview only when called, so one
    // function serves all the buttons that open it.
    return [page] { start(openInvoiceTemplatePreview(page)); };
}

View previewButton(const Context& page, bool isWide) {
    // The narrow form has no visible text, but still passes a label that says what the icon does.
    if (!isWide) return IconOnlyButton{.icon = "eye", .label = "Aperçu de ma facture", .onTap = previewing(page)};
    return AppButton{.label = "Aperçu", .look = ButtonLook::Outline, .icon = "eye", .onTap = previewing(page)};
}

// Documents are made from a sale, so besides the preview the empty page offers the way to the
// sales.
MessageState nothingYet(const Context& page) {
    return {
        .icon = "receipt-text",
        .title = "Aucun document",
        .message = "Ouvrez une vente et touchez « Reçu ou facture » : c’est le document que votre client emporte.",
        .actions = {
            AppButton{.label = "Voir ma facture", .icon = "eye", .onTap = previewing(page)},
            AppButton{.label = "Voir mes ventes", .look = ButtonLook::Outline, .icon = "shopping-bag", .onTap = [page] {
                          goOrPush(page, "/ventes");
                      }}}};
}

}  // namespace

View InvoiceListScreen::build(Context& context) const {
    // The filters are watched, not just read: that is what brings build back here when the user
    // changes one of them.
    const auto invoices = listed(context, invoiceListProvider, context.watch(invoiceFiltersProvider),
                                 "Les factures n’ont pas pu être chargées.");
    // The first text of each pair is shown, the second is the value put into InvoiceFilters::type.
    const Choices<QString> types{{"Tout", ""}, {"Factures", "facture"}, {"Reçus", "recu"}, {"Proforma", "proforma"}};
    // Each control names its field by a member pointer, so the search and the type filter share
    // one InvoiceFilters without touching each other's part. The totals and the rows use the same
    // invoices, which keeps them in agreement.
    return ListPage{
        .title = "Factures",
        .subtitle = "Des documents numérotés : c’est ce qui vous distingue d’un vendeur de groupe WhatsApp.",
        .actions = {previewButton(context, isWideLayout(context))},
        .search = {"N°, client, téléphone, IMEI, modèle, date…",
                   chosenIn(context, invoiceFiltersProvider, &InvoiceFilters::search), 300ms},
        .filters = {filterBy(context, chosenIn(context, invoiceFiltersProvider, &InvoiceFilters::type), types)},
        .summary = totalsBand(invoices, isWideLayout(context)),
        .rows = rowsOf(context, invoices, invoicesTable, invoiceRow),
        .empty = nothingYet(context),
        .countedAs = "document"};
}
