#include "app/shop/services/documents.h"

#include <set>

#include "app/core/write_once.h"
#include "app/kit/text_format.h"

namespace {

constexpr Millis pdfPatience = 2s;  // the client is waiting, and the program can draw the document itself

QString pathOf(qint64 id) { return QString{"/factures/%1"}.arg(id); }

Task<PageModel<FactureModel>> fetchInvoicesPage(Providers providers, InvoiceFilters filters, qint64 page) {
    return ApiClient{providers}.get<PageModel<FactureModel>>(
        "/factures", {{"page", page}, {"type", filters.type}, {"q", filters.search}});
}

// --- A document whose answer was lost

// Documents don't name their sale, so the goods and the client are compared.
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
    return pieces == 0 && sold == told ? Likeness::Unmistakable : Likeness::Similar;
}

QString described(const FactureModel& document) { return document.numero + " · " + formatMoney(document.total); }

}  // namespace

const PagedList<PageModel<FactureModel>, InvoiceFilters> invoiceListProvider = pagedList<fetchInvoicesPage>();

const Provider<InvoiceFilters> invoiceFiltersProvider{nothingChosen<InvoiceFilters>};

const Loader<FactureModel, qint64> invoiceByIdProvider{
    [](Ref ref, qint64 id) { return watchShopData(ref).get<FactureModel>(pathOf(id)); }};

// Documents don't name their sale: those of one sale tell the same of it, and differ in their type. Two of a type are
// of two sales that are alike, unless they name a device, which is sold only once.
static auto soldOn(const FactureModel& invoice) {
    std::multiset<std::tuple<QString, QString, qint64, qint64>> goods;
    for (const ArticleFacture& line : invoice.articles)
        goods.insert({line.description, line.imei.value_or(""), line.quantite, line.total});
    return std::tuple{invoice.recipientName(), invoice.total, invoice.amountDue(), goods};
}

InvoiceTotals invoiceTotals(const std::vector<FactureModel>& invoices) {
    InvoiceTotals totals;
    using Sold = decltype(soldOn({}));
    std::map<std::pair<Sold, QString>, int> papers;  // of each type
    std::set<std::pair<Sold, int>> owed;
    for (const FactureModel& invoice : invoices) {
        ++totals.count;
        totals.issued += double(invoice.total);
        if (invoice.isFullyPaid()) continue;
        const Sold sold = soldOn(invoice);
        const bool namesDevice = std::ranges::any_of(
            invoice.articles, [](const ArticleFacture& line) { return !line.imei.value_or("").isEmpty(); });
        const int number = namesDevice ? 1 : ++papers[{sold, invoice.type.value_or("")}];
        if (owed.emplace(sold, number).second) totals.remaining += double(invoice.amountDue());
    }
    return totals;
}

Task<FactureModel> documentFromSale(Providers providers, VenteModel sale, QString type) {
    const QString path = QString{"/factures/depuis-vente/%1"}.arg(sale.id);
    return recordOnce<FactureModel>(providers,
                                    {.path = path,
                                     .body = {{"type", type}},
                                     .likeness = [=](const FactureModel& found) { return likeness(sale, found); },
                                     .text = described,
                                     // A document whose answer was lost earlier is the one that is wanted.
                                     .begun = sale.saleDate(),
                                     .listedAt = "/factures",
                                     .query = {{"type", type}},
                                     .key = path + '/' + type});
}

Task<void> deleteInvoice(Providers providers, qint64 id) { return changeOnce(providers, {"DELETE", pathOf(id)}); }

static Task<QByteArray> pdfIn(Task<QByteArray> answer) {
    QByteArray bytes = co_await answer;
    if (!bytes.left(1024).contains("%PDF-")) throw std::runtime_error{"the answer is no PDF"};
    co_return bytes;
}

Task<QByteArray> fetchInvoicePdf(Providers providers, qint64 id) {
    return pdfIn(ApiClient{providers}.getBytes(pathOf(id) + "/pdf", pdfPatience));
}

Task<QByteArray> fetchSamplePdf(Providers providers) {
    return pdfIn(ApiClient{providers}.getBytes("/factures/apercu"));
}
