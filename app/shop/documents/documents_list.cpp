#include "app/shop/documents/documents_list.h"

#include "app/core/navigation.h"
#include "app/kit/buttons.h"
#include "app/kit/cards.h"
#include "app/kit/chips.h"
#include "app/kit/figures.h"
#include "app/kit/list_page.h"
#include "app/kit/search_field.h"
#include "app/kit/tables.h"
#include "app/kit/text_format.h"
#include "app/kit/theme.h"
#include "app/openers/documents.h"
#include "app/shop/services/documents.h"

namespace {

using Invoices = std::vector<FactureModel>;

void show(const Context& page, const InvoiceFilters& filters) { page.providers().set(invoiceFiltersProvider, filters); }

ChipRow typeChips(const Context& page, const InvoiceFilters& now, bool isWide) {
    const auto chip = [&](const char* label, const QString& type) -> View {
        return ChoicePill{.label = label,
                          .isSelected = now.type == type,
                          .look = isWide ? ChipLook::Filter : ChipLook::Pill,
                          .onTap = [page, type] {
                              show(page, {type, page.read(invoiceFiltersProvider).search});
                          }};
    };
    return {{chip("Tout", ""), chip("Factures", "facture"), chip("Reçus", "recu"), chip("Proforma", "proforma")}};
}

View invoicesTable(const Context& page, const Invoices& invoices) {
    const auto number = [](const FactureModel& invoice) {
        return TableName{invoice.numero, formatDateDayMonthYear(invoice.issueDate())};
    };
    return DataTableView<FactureModel>{
        .columns = {{.title = "Numéro", .cell = number, .share = 2},
                    {.title = "Type",
                     .text = [](const FactureModel& invoice) { return documentTypeLabel(invoice.type); }},
                    {.title = "Destinataire",
                     .text = [](const FactureModel& invoice) { return invoice.recipientName(); },
                     .share = 2},
                    {.title = "Total", .amount = std::mem_fn(&FactureModel::total)}},
        .rows = invoices,
        .onRowTap = [page](const FactureModel& invoice) { openInvoice(page, invoice.id); }};
}

View invoiceRow(const Context& page, const FactureModel& invoice) {
    const AccentPalette& accents = themeOf(page).accents;
    const QString rest =
        invoice.isFullyPaid() ? QString{} : " - reste " + formatMoney(invoice.total - invoice.montantPaye);
    return RecordListRow{.title = invoice.recipientName(),
                         .subtitle = invoice.numero + " - " + formatDateDayMonthYear(invoice.issueDate()),
                         .amount = formatMoney(invoice.total),
                         .badge = documentTypeLabel(invoice.type) + rest,
                         .badgeColor = invoice.isFullyPaid() ? accents.emerald : accents.amber,
                         .onTap = [page, id = invoice.id] { openInvoice(page, id); }};
}

View totalsBand(const Invoices& invoices) {
    const InvoiceTotals totals = invoiceTotals(invoices);
    return FigureTilesRow{.tiles = {{.label = "Émis",
                                     .value = formatMoneyCompact(totals.issued),
                                     .caption = QString::number(invoices.size()) + " document(s)",
                                     .tone = FigureTone::Accent},
                                    {.label = "Reste à payer",
                                     .value = formatMoneyCompact(totals.remaining),
                                     .tone = totals.remaining > 0 ? FigureTone::Alerte : FigureTone::Neutre}},
                          .note = "Totaux calculés sur les documents chargés."};
}

std::function<void()> previewing(const Context& page) {
    return [page] { start(openInvoiceTemplatePreview(page)); };
}

View previewButton(const Context& page, bool isWide) {
    if (!isWide) return IconOnlyButton{.icon = "eye", .label = "Aperçu de ma facture", .onTap = previewing(page)};
    return AppButton{.label = "Aperçu", .look = ButtonLook::Outline, .icon = "eye", .onTap = previewing(page)};
}

MessageState nothingYet(const Context& page) {
    return {
        .icon = "receipt-text",
        .title = "Aucun document",
        .message = "Ouvrez une vente et touchez « Reçu ou facture » : c'est le document que votre client emporte.",
        .actions = {
            AppButton{.label = "Voir ma facture", .icon = "eye", .onTap = previewing(page)},
            AppButton{.label = "Voir mes ventes", .look = ButtonLook::Outline, .icon = "shopping-bag", .onTap = [page] {
                          goOrPush(page, "/ventes");
                      }}}};
}

}  // namespace

View InvoiceListScreen::build(Context& context) const {
    const bool isWide = isWideLayout(context);
    const InvoiceFilters filters = context.watch(invoiceFiltersProvider);
    const auto list = context.watch(invoiceListProvider, filters);
    const Invoices invoices = list.hasData() ? list->page.elements : Invoices{};
    const View search = SearchField{.hint = "N°, client, téléphone, IMEI, modèle, date...",
                                    .text = filters.search,
                                    .takesFocus = isWide,
                                    .delay = 300ms,
                                    .onChanged = [context](const QString& text) {
                                        show(context, {context.read(invoiceFiltersProvider).type, text.trimmed()});
                                    }};

    const ListPage page{
        .title = "Factures",
        .subtitle = "Des documents numérotés : c’est ce qui vous distingue d’un vendeur de groupe WhatsApp.",
        .actions = {previewButton(context, isWide)},
        .search = search,
        .filters = typeChips(context, filters, isWide),
        .summary = totalsBand(invoices),
        .source = sourceOf(context, invoiceListProvider, filters, "Les factures n'ont pas pu être chargées."),
        .rows = rowsOf(context, invoices, invoicesTable, invoiceRow),
        .empty = nothingYet(context),
        .isFiltered = filters != InvoiceFilters{},
        .onClearFilters = [context] { show(context, {}); },
        .countedAs = "document"};
    return page;
}
