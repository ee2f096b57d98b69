/*
 * Builds baskets in memory with the free functions of the basket service and compares the outcome
 * as text, without a window or a server. A test hands in scans, clicks or picked devices, and
 * told() turns the whole list into one string, so that order, quantities, prices and numbers are
 * checked together. Since the functions change the list they are given, the steps of a test build
 * on each other until lines is cleared or assigned anew.
 */
#include "app/shop/services/basket_lines.h"

#include <gtest/gtest.h>

namespace {

const ProduitModel phone{.id = 7, .nom = "Oriva 12", .suiviImei = true}, cable{.id = 9, .nom = "Câble"};
// Keyed by product id. A device without a price of its own falls back on these, so 195000 in an
// expected text means the usual price, and 200000 or 180000 the device's own.
const UsualPrices prices{{7, 195'000}, {9, 2'000}};

// "Oriva 12 x2 200000 [A C]", a line each.
std::string told(const BasketLines& lines) {
    QStringList texts;
    // Taken by value: the numbers are cut short below, and the basket under test must keep them
    // whole for the steps that follow.
    for (BasketLine line : lines) {
        for (QString& number : line.imeis) number.truncate(1);
        texts += QString{"%1 x%2 %3 [%4]%5"}
                     .arg(line.product.nom)
                     .arg(line.quantity)
                     .arg(line.unitPrice)
                     .arg(line.imeis.join(' '), line.imeiWaived ? " sans IMEI" : "");
    }
    return texts.join(", ").toStdString();
}

// Without a price the device has none of its own, which isn't the same as a price of 0.
AppareilModel device(const char* number, std::optional<qint64> price = {}, const char* state = "en_stock") {
    return {.numeroImei = number, .statut = state, .prixVente = price};
}

DetailArticleModel stockOf(std::vector<AppareilModel> devices) {
    return {.produit = phone, .lots = {{.appareils = std::move(devices)}}};
}

// Adds first and then cuts back to the stock, so a false result means that the unit just added
// didn't fit and was taken out again.
bool addCounted(BasketLines& lines, const DetailArticleModel& stock, const UsualPrices& prices) {
    addProduct(lines, stock.produit, prices);
    return keepToStock(lines, stock);
}

}  // namespace

TEST(Basket, GrowsTheLineThatFits) {
    BasketLines lines{{.product = cable, .unitPrice = 900, .offStock = true}};
    addProduct(lines, cable, prices);
    addProduct(lines, cable, prices);
    EXPECT_EQ(told(lines), "Câble x1 900 [], Câble x2 2000 []");

    lines.clear();
    // A and C cost the same and share a line though B came between them. D has no price of its
    // own, so it gets 195000 and a third line.
    addScannedDevice(lines, {"A00000", phone, 200'000}, prices);
    addScannedDevice(lines, {"B00000", phone, 180'000}, prices);
    addScannedDevice(lines, {"C00000", phone, 200'000}, prices);
    addScannedDevice(lines, {"D00000", phone, {}}, prices);
    EXPECT_EQ(told(lines), "Oriva 12 x2 200000 [A C], Oriva 12 x1 180000 [B], Oriva 12 x1 195000 [D]");
    EXPECT_EQ(numbersIn(lines).size(), 4);
    EXPECT_EQ(unitCount(lines), 4);

    lines.clear();
    constexpr qint64 absurd = std::numeric_limits<qint64>::max();
    // A price out of range counts as none: the phone falls back on its usual 195000, while the
    // cable's usual price is itself the absurd one, which leaves 0.
    addScannedDevice(lines, {"A00000", phone, absurd}, prices);
    addProduct(lines, cable, {{9, absurd}});
    addLine(lines, {.product = cable}, {{9, -500}});
    EXPECT_EQ(told(lines), "Oriva 12 x1 195000 [A], Câble x1 0 [], Câble x1 0 []") << "nonsense is no price";
}

TEST(Basket, AUnitThatWaitsForItsNumberIsNoSecondOne) {
    BasketLines lines{{.product = phone, .quantity = 2, .unitPrice = 150'000, .isPriceTyped = true}};
    addScannedDevice(lines, {"A00000", phone, 200'000}, prices);
    lines[0].imeis += "3599";  // typed halfway
    // The line counts 2 units and holds one whole number and a started one. B takes the place of
    // the started one, so the quantity stays 2; only C, for which no unit waits, opens a line.
    addScannedDevice(lines, {"B00000", phone, 200'000}, prices);
    EXPECT_EQ(told(lines), "Oriva 12 x2 150000 [A B]");
    addScannedDevice(lines, {"C00000", phone, 200'000}, prices);
    EXPECT_EQ(told(lines), "Oriva 12 x2 150000 [A B], Oriva 12 x1 200000 [C]");

    lines = {{.product = phone, .imeiWaived = true, .key = 1}, {.product = phone, .imeiWaived = true, .key = 2}};
    EXPECT_TRUE(nameUnnumberedUnit(lines, "D00000", 2));
    EXPECT_TRUE(nameUnnumberedUnit(lines, "E00000", 2));
    EXPECT_FALSE(nameUnnumberedUnit(lines, "F00000"));
    EXPECT_EQ(told(lines), "Oriva 12 x1 0 [E] sans IMEI, Oriva 12 x1 0 [D] sans IMEI");
}

TEST(Basket, NoPhoneIsSoldAtThePriceOfAnother) {
    const DetailArticleModel stock = stockOf({device("A00000", 180'000), device("B00000"), device("C00000")});
    BasketLines lines;
    addScannedDevice(lines, {"A00000", phone, 180'000}, prices);
    // The counted unit gets 195000 and so a line apart from A's. B, scanned next, gives its number
    // to that waiting unit instead of adding a third one.
    addCounted(lines, stock, prices);
    addScannedDevice(lines, {"B00000", phone, {}}, prices);
    EXPECT_EQ(told(lines), "Oriva 12 x1 180000 [A], Oriva 12 x1 195000 [B]");

    lines.clear();
    addCounted(lines, stock, prices);
    addCounted(lines, stock, prices);
    // Two units wait at 195000, but A costs 180000: one of them leaves its line and becomes A's,
    // so the basket still holds 2.
    addScannedDevice(lines, {"A00000", phone, 180'000}, prices);
    EXPECT_EQ(told(lines), "Oriva 12 x1 195000 [], Oriva 12 x1 180000 [A]");
    // Makes a unit wait on A's line at 180000. B names the one waiting at 195000; C then uses up
    // the one beside A, but on a line of its own at 195000.
    changeQuantity(lines[1], +1);
    addScannedDevice(lines, {"B00000", phone, {}}, prices);
    addScannedDevice(lines, {"C00000", phone, {}}, prices);
    EXPECT_EQ(told(lines), "Oriva 12 x1 195000 [B], Oriva 12 x1 180000 [A], Oriva 12 x1 195000 [C]");
}

TEST(Basket, ATypedPriceHoldsForTheNextPhonesButForThoseWithTheirOwn) {
    BasketLines lines{{.product = phone, .unitPrice = 180'000, .isPriceTyped = true}};
    addScannedDevice(lines, {"A00000", phone, {}}, prices);
    // 195000 is just the usual price, so B follows the typed 180000. The 150000 of C differs from
    // the usual one and counts as its own.
    addScannedDevice(lines, {"B00000", phone, 195'000}, prices);
    addScannedDevice(lines, {"C00000", phone, 150'000}, prices);
    EXPECT_EQ(told(lines), "Oriva 12 x2 180000 [A B], Oriva 12 x1 150000 [C]");
    addScannedDevice(lines, {"D00000", phone, 195'000}, {});
    EXPECT_EQ(lines.front().quantity, 3) << "before the usual prices are known";
    lines = {{.product = phone, .isPriceTyped = true}};
    giveUsualPrice(lines.front(), prices);
    EXPECT_EQ(told(lines), "Oriva 12 x1 0 []") << "as it was typed";
}

TEST(Basket, PickedDevicesShareALineWhenTheyCostTheSame) {
    BasketLines lines;
    addPickedDevices(lines, phone,
                     {device("A00000", 200'000), device("B00000", 180'000), device("C00000", 200'000), device("")},
                     prices);
    addPickedDevices(lines, phone, {device("D00000")}, prices);
    EXPECT_EQ(told(lines), "Oriva 12 x2 200000 [A C], Oriva 12 x1 180000 [B], Oriva 12 x1 195000 [D]");
    // Only E is left: A is already in the basket, F is sold and the last one has no number to
    // choose it by.
    EXPECT_EQ(
        freeDevices(stockOf({device("A00000"), device("E00000"), device("F00000", {}, "vendu"), device("")}), lines)
            .size(),
        1u);
}

TEST(Basket, TakesNoMoreThanThereIsInStock) {
    // The reserved device doesn't count, so there are two to sell.
    const DetailArticleModel two = stockOf({device("A00000"), device("B00000"), device("C00000", {}, "reserve")});
    BasketLines lines;
    EXPECT_TRUE(addCounted(lines, two, prices));
    EXPECT_TRUE(addCounted(lines, two, prices));
    EXPECT_FALSE(addCounted(lines, two, prices));
    EXPECT_EQ(told(lines), "Oriva 12 x2 195000 []");

    lines.clear();
    // Only the device without a number can be sold as one whose IMEI is waived, so the second
    // attempt fails although A is still there.
    const DetailArticleModel unnamed = stockOf({device("A00000"), device("")});
    EXPECT_TRUE(addWaivedUnit(lines, unnamed, prices));
    EXPECT_FALSE(addWaivedUnit(lines, unnamed, prices));
    EXPECT_EQ(told(lines), "Oriva 12 x1 195000 [] sans IMEI");
}

TEST(Basket, TakesUpTheLinesOfASale) {
    const VenteModel sale{.articles = {{.quantite = 2, .prixAchatUnitaire = 900, .prixVenteUnitaire = 2'000},
                                       {.prixAchatUnitaire = 150'000,
                                        .prixVenteUnitaire = 190'000,
                                        .produit = phone,
                                        .horsStock = true,
                                        .fournisseurNom = "Pape",
                                        .imeis = {"A00000"}},
                                       {.prixVenteUnitaire = 180'000, .produit = phone}}};
    // A tracked phone that was sold without a number comes back with its IMEI waived; otherwise
    // the line would wait for a number that the sale didn't have.
    const BasketLines lines = linesOf(sale);
    EXPECT_EQ(told(lines), "Oriva 12 x1 190000 [A], Oriva 12 x1 180000 [] sans IMEI")
        << "a line without its product can't be sold again";
    EXPECT_EQ(lines[0].purchaseUnitPrice, 150'000);
    EXPECT_EQ(lines[0].supplierName, "Pape");
}
