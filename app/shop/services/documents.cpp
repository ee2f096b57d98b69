#include "app/shop/services/documents.h"

#include <set>

#include "app/core/lost_writes.h"
#include "app/kit/text_format.h"
#include "app/records/value.h"

namespace {

constexpr Millis pdfPatience = 8s;  // the program can draw one itself, and a client is waiting

ApiClient client(const Providers& providers) { return providers.read(apiClientProvider); }

QString pathOf(qint64 id) { return QString{"/factures/%1"}.arg(id); }

Json queryFor(const InvoiceFilters& filters, qint64 page) {
    Json query = {{"page", page}};
    if (!filters.type.isEmpty()) query["type"] = filters.type;
    if (!filters.search.isEmpty()) query["q"] = filters.search;
    return query;
}

PageModel<FactureModel> pageIn(Json answer) {
    return parsePaginatedPage<FactureModel>(pageEnvelope(std::move(answer)));
}

Task<PageModel<FactureModel>> fetchInvoicesPage(Providers providers, InvoiceFilters filters, qint64 page) {
    co_return pageIn(co_await client(providers).getJson("/factures", queryFor(filters, page)));
}

// --- A document whose answer was lost

Task<FactureModel> postDocument(Providers providers, qint64 sale, QString type) {
    const Json answer =
        co_await client(providers).post(QString{"/factures/depuis-vente/%1"}.arg(sale), {{"type", type}});
    co_return readRecord<FactureModel>(jsonAt(answer, "data"));
}

Task<std::vector<FactureModel>> latestOfType(Providers providers, QString type) {
    co_return pageIn(co_await client(providers).getFresh("/factures", queryFor({type, {}}, 1))).elements;
}

// Documents don't name their sale.
Likeness likeness(const VenteModel& sale, const FactureModel& found) {
    const auto idOf = [](const auto& party) { return party ? party->id : 0; };
    if (found.total != sale.totalVente || idOf(found.client) != idOf(sale.client)) return Likeness::None;
    std::multiset<QString> sold, told;
    qint64 pieces = 0;
    for (const ArticleVente& line : sale.articles) {
        sold.insert(line.imeis.begin(), line.imeis.end());
        pieces += line.quantite;
    }
    for (const ArticleFacture& line : found.articles) {
        if (!line.imei.value_or("").isEmpty()) told.insert(*line.imei);
        pieces -= line.quantite;
    }
    return pieces == 0 && sold == told ? Likeness::Full : Likeness::Some;
}

QString described(const FactureModel& document) { return document.numero + " · " + formatMoney(document.total); }

}  // namespace

const PagedList<PageModel<FactureModel>, InvoiceFilters> invoiceListProvider = pagedList<fetchInvoicesPage>();

const Provider<InvoiceFilters> invoiceFiltersProvider{nothingChosen<InvoiceFilters>};

const Loader<FactureModel, qint64> invoiceByIdProvider{[](Ref ref, qint64 id) -> Task<FactureModel> {
    const ApiClient client = watchShopData(ref);
    co_return readRecord<FactureModel>(jsonAt(co_await client.getJson(pathOf(id)), "data"));
}};

InvoiceTotals invoiceTotals(const std::vector<FactureModel>& invoices) {
    InvoiceTotals totals;
    for (const FactureModel& invoice : invoices) {
        totals.issued += invoice.total;
        if (!invoice.isFullyPaid()) totals.remaining += invoice.total - invoice.montantPaye;
    }
    return totals;
}

Task<FactureModel> documentFromSale(Providers providers, VenteModel sale, QString type) {
    return recordOnce<FactureModel>(providers,
                                    {.place = QString{"/factures/depuis-vente/%1/%2"}.arg(sale.id).arg(type),
                                     .send = [=] { return postDocument(providers, sale.id, type); },
                                     .latest = [=] { return latestOfType(providers, type); },
                                     .likeness = [=](const FactureModel& found) { return likeness(sale, found); },
                                     .text = described,
                                     .begun = sale.saleDate()});  // one lost earlier is the one that is wanted
}

Task<void> deleteInvoice(Providers providers, qint64 id) {
    try {
        co_await client(providers).deleteJson(pathOf(id));
    } catch (const ApiException& failure) {
        if (failure.statusCode != 404) throw;  // gone is gone, as after an answer that was lost
    }
}

namespace {

Task<QByteArray> pdfIn(Task<QByteArray> answer) {
    QByteArray bytes = co_await answer;
    if (!bytes.left(1024).contains("%PDF-")) throw std::runtime_error{"the answer is no PDF"};
    co_return bytes;
}

}  // namespace

Task<QByteArray> fetchInvoicePdf(Providers providers, qint64 id) {
    return pdfIn(client(providers).getBytes(pathOf(id) + "/pdf", pdfPatience));
}

Task<QByteArray> fetchSamplePdf(Providers providers) { return pdfIn(client(providers).getBytes("/factures/apercu")); }
