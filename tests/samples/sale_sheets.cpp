/*
 * Opens the sheets of a sale with prepared contents, one sample for each. A task loads what its
 * sheet needs from the providers, mostly a product found by name, then builds the line, phone or
 * deal and waits on the sheet's opener. The table at the end ties a sample name to its task
 * through opened<>, so a new sheet needs both a task and a row there.
 */
#include "app/openers/counter.h"
#include "app/shop/counter/payment_choice.h"
#include "app/shop/counter/sale_client_picker.h"
#include "app/shop/counter/sale_line_editor.h"
#include "app/shop/counter/trade_in.h"
#include "app/shop/parts/device_selection.h"
#include "app/shop/services/catalogue.h"
#include "app/shop/services/stock.h"
#include "tests/samples/opened_sheet.h"

// The sheets that a sale opens, each above an empty page.

namespace {

// The name must be one that the catalogue holds, spelt exactly alike, since the item found is read
// at once.
Task<ProduitModel> product(Context from, QString name) {
    const auto catalogue = co_await from.providers().load(catalogueProvider, QString{});
    co_return ProduitModel{*std::ranges::find(catalogue, name, &ProduitModel::nom)};
}

// Joins the devices of all lots into one list, in the order of the lots. A product without lots
// gives an empty list.
Task<std::vector<AppareilModel>> devicesOf(Context from, qint64 product) {
    const DetailArticleModel stock = co_await from.providers().load(articleDetailProvider, product);
    std::vector<AppareilModel> devices;
    for (const LotModel& lot : stock.lots) devices.insert(devices.end(), lot.appareils.begin(), lot.appareils.end());
    co_return devices;
}

Task<void> newLine(Context from) {
    co_await openSaleLineEditor(from, {.onPickFromStock = [](const ArticleStockModel&) {}});
}

Task<void> lineOffStock(Context from) {
    const ProduitModel phone = co_await product(from, "Oriva 13");
    // Two phones but a single number, so one is still without. Each costs 10'000 more than it
    // sells for, which makes a loss of 20'000 on the line.
    co_await openSaleLineEditor(from, {.line = BasketLine{.product = phone,
                                                          .quantity = 2,
                                                          .unitPrice = 260'000,
                                                          .imeis = {"356938035643809"},
                                                          .offStock = true,
                                                          .purchaseUnitPrice = 270'000}});
}

Task<void> lineInStock(Context from) {
    const ProduitModel phone = co_await product(from, "Kalyo K15");
    // Neither numbers nor a purchase price are given here, unlike the line off stock.
    co_await openSaleLineEditor(from, {.line = BasketLine{.product = phone, .quantity = 1, .unitPrice = 95'000}});
}

Task<void> deviceSelection(Context from) {
    const ProduitModel phone = co_await product(from, "Kalyo K15");
    co_await openDevicePicker(from, formatProductLabel(phone), co_await devicesOf(from, phone.id));
}

// No deal has been made yet, so the editor starts from nothing but the amount.
Task<void> tradeIn(Context from) { co_await openTradeInEditor(from, 260'000, std::nullopt); }

Task<void> tradeInListed(Context from) {
    const TradeInPhone phone{.product = co_await product(from, "Kalyo K15"),
                             .imei = "356938035643809",
                             .condition = "occasion",
                             .defects = {"Écran rayé", "Batterie faible", "Châssis cabossé", "Haut-parleur faible"}};
    // The same phone stands in the deal twice, and the deal's 300'000 exceeds the 260'000 passed
    // before it by 40'000.
    co_await openTradeInEditor(from, 260'000, TradeInDeal{{phone, phone}, 300'000});
}

Task<void> tradeInStockEntry(Context from) {
    // Condition and defects keep their defaults; only the product and its number are known.
    const TradeInPhone phone{.product = co_await product(from, "Kalyo K15"), .imei = "356938035643809"};
    co_await openTradeInStockEntry(from, phone);
}

Task<void> saleForm(Context from) {
    const ProduitModel phone = co_await product(from, "Kalyo K15"), cable = co_await product(from, "Câble USB-C 1 m");
    // Sells for 2 x 95'000 = 190'000 what was bought for 2 x 80'000 = 160'000, with one of the two
    // numbers noted. The cable beside it has only a quantity.
    const BasketLine bought{.product = phone,
                            .quantity = 2,
                            .unitPrice = 95'000,
                            .imeis = {"356938035643809"},
                            .offStock = true,
                            .purchaseUnitPrice = 80'000,
                            .supplierName = "Grossiste de Touba Sandaga",
                            .warranty = LineWarranty{"hors_ecran", 90}};
    co_await openSaleForm(from, {.lines = {bought, {.product = cable, .quantity = 3}}});
}

Task<void> payment(Context from) {
    // A new PaymentChoice for each opening, so nothing chosen in an earlier one carries over.
    co_await openPaymentSheet(from, 1'245'000, false, std::make_shared<PaymentChoice>());
}

Task<void> client(Context from) { co_await openSaleClientPicker(from); }

const Sample samples[]{{"sale-line", opened<newLine>},
                       {"sale-line-off-stock", opened<lineOffStock>},
                       {"sale-line-in-stock", opened<lineInStock>},
                       {"sale-devices", opened<deviceSelection>},
                       {"sale-trade-in", opened<tradeIn>},
                       {"sale-trade-in-listed", opened<tradeInListed>},
                       {"sale-trade-in-stock", opened<tradeInStockEntry>},
                       {"sale-client", opened<client>},
                       {"sale-form", opened<saleForm>},
                       {"sale-payment", opened<payment>}};

}  // namespace
