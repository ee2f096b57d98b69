/*
 * Opens the sheets of a device in stock, each as a sample with a name. The sheet samples take
 * their device from firstDevice and change their own copy where a special case is wanted, so the
 * stock stays as it was. The last sample fills the queue of entries that wait for a connection and
 * shows its banner.
 */
#include "app/shop/stock/device_sheets.h"
#include "app/records/value.h"
#include "app/shop/services/stock.h"
#include "app/shop/services/stock_entry_queue.h"
#include "app/shop/stock/device_card.h"
#include "app/shop/stock/pending_entries.h"
#include "engine/views/layout.h"
#include "tests/samples/opened_sheet.h"

// One device and its sheets; entries that wait for a connection.

namespace {

struct SampleDevice {
    qint64 stockId;
    ProduitModel product;
    AppareilModel device;
};
// Loads the details of one article after another and stops at the first whose devices are tracked
// by number. Such an article must have a device in its first lot, and a stock must be selected.
// With no tracked article it throws, as there would be nothing to show.
Task<SampleDevice> firstDevice(Context from) {
    const auto depot = co_await from.providers().load(selectedStockProvider);
    const StockToSell stock = co_await from.providers().load(stockToSellProvider);
    for (const auto& sellable : stock.articles) {
        const DetailArticleModel detail =
            co_await from.providers().load(articleDetailProvider, sellable->article.produitId);
        if (detail.produit.suiviImei) co_return SampleDevice{depot->id, detail.produit, detail.lots[0].appareils[0]};
    }
    throw std::logic_error{"no device in stock"};
}

Task<void> card(Context from) {
    SampleDevice sample = co_await firstDevice(from);
    // Set by hand, so that the card has a battery level and several defects to show whatever the
    // stock holds.
    sample.device.batterie = 88;
    sample.device.defauts = {"Écran rayé", "Dos fissuré", "Haut-parleur faible"};
    co_await openDeviceCard(from, sample.stockId, sample.product, sample.device);
}
Task<void> cardWithoutNumber(Context from) {
    SampleDevice sample = co_await firstDevice(from);
    // Only the number is taken away; the card must do without it.
    sample.device.numeroImei.reset();
    co_await openDeviceCard(from, sample.stockId, sample.product, sample.device);
}
Task<void> condition(Context from) {
    SampleDevice sample = co_await firstDevice(from);
    sample.device.defauts = {"Écran rayé", "Dos fissuré"};
    co_await openDeviceConditionSheet(from, sample.stockId, sample.device);
}
Task<void> number(Context from) {
    const SampleDevice sample = co_await firstDevice(from);
    co_await openDeviceNumberSheet(from, sample.stockId, sample.product, sample.device);
}
// One that goes out with the next connection, and one that the service refuses: its device is there already.
Task<void> keepEntries(Context from) {
    const SampleDevice sample = co_await firstDevice(from);
    // Uses the number of a device that is in stock already, which is what gets it refused. The
    // device must have a number, as it is read without a check.
    const StockMovement known{
        .produitId = sample.product.id, .quantite = 1, .imeis = {{.numero = *sample.device.numeroImei}}};
    const QString label = formatProductLabel(sample.product);
    co_await keepEntry(from, {sample.stockId, bodyOf(known)}, label + " · 1 appareil");
    // Sent between the two entries on purpose: the first is tried and refused, while the second is
    // added afterwards and still waits.
    co_await sendPendingEntries(from);
    const StockMovement other{.produitId = sample.product.id, .quantite = 12};
    co_await keepEntry(from, {sample.stockId, bodyOf(other)}, label + " · 12 appareils");
}
View pendingEntries() {
    // The banner is the picture here. OpenedSheet only serves to run keepEntries, which opens no
    // sheet.
    return Column{.across = Across::Stretch, .children = {PendingEntriesBanner{}, OpenedSheet{keepEntries}}};
}

// The names are those to ask for when a picture is wanted.
const Sample samples[]{{"device-card", opened<card>},
                       {"device-card-without-number", opened<cardWithoutNumber>},
                       {"device-condition", opened<condition>},
                       {"device-number", opened<number>},
                       {"pending-entries", pendingEntries}};

}  // namespace
