/*
 * Gives the fixed table of goods that both sample shops sell, with the numbers of their brands and
 * categories. SampleShop::addCatalogue() makes a Product of each row, whose id is its place
 * counted from 1. Other code picks rows by place, so their order is part of the data.
 */
#pragma once

#include "tests/service/stock.h"

// The sample shop's products. The makers are invented.
namespace server::sample {

// A storage of 0 means that there is none, and the product's own is then left unset.
struct ProductRow {
    Id brand, category;
    const char *name, *model;
    int storage;
    Francs cost, price;
};

// These serve as ids of the shop's brands. NoBrand never becomes one: a product with it has its
// brand left unset.
enum { Kalyo = 1, Nimba, Oriva, Velto, NoBrand };
// Phone and Tablet decide that a product has IMEIs, and so is kept as single devices, not counted
// pieces.
enum { Phone = 1, Tablet, Watch, Earphones, Accessory, Part };

// Phones fill places 0 to 17 and tablets 18 and 19, as addStock() draws its devices from the first
// 20. addOrders() relies on the phones too, and on the cable at 28. A phone or tablet needs more
// than 7,500 between cost and price, the most that saleLine() takes off.
inline constexpr ProductRow catalogue[]{
    {Oriva, Phone, "Oriva 11", "OR-1101", 64, 95'000, 120'000},
    {Oriva, Phone, "Oriva 12", "OR-1202", 128, 165'000, 195'000},
    {Oriva, Phone, "Oriva 13", "OR-1303", 128, 225'000, 260'000},
    {Oriva, Phone, "Oriva 13 Plus", "OR-1313", 256, 310'000, 355'000},
    {Oriva, Phone, "Oriva 14", "OR-1404", 256, 390'000, 440'000},
    {Kalyo, Phone, "Kalyo K05", "KK-05", 64, 48'000, 60'000},
    {Kalyo, Phone, "Kalyo K15", "KK-15", 128, 78'000, 95'000},
    {Kalyo, Phone, "Kalyo K35", "KK-35", 128, 132'000, 155'000},
    {Kalyo, Phone, "Kalyo Z2", "KZ-2", 256, 235'000, 275'000},
    {Kalyo, Phone, "Kalyo Z3 Max", "KZ-3M", 512, 455'000, 520'000},
    {Nimba, Phone, "Nimba N9", "NN-9", 64, 52'000, 66'000},
    {Nimba, Phone, "Nimba N10", "NN-10", 128, 71'000, 88'000},
    {Nimba, Phone, "Nimba N12 Plus", "NN-12P", 256, 108'000, 130'000},
    {Nimba, Phone, "Nimba Lueur 8", "NL-8", 32, 39'000, 50'000},
    {Velto, Phone, "Velto V1", "VV-1", 32, 34'000, 45'000},
    {Velto, Phone, "Velto V20", "VV-20", 64, 57'000, 72'000},
    {Velto, Phone, "Velto V50", "VV-50", 128, 118'000, 140'000},
    {Velto, Phone, "Velto V60 Plus", "VV-60P", 256, 172'000, 205'000},
    {Kalyo, Tablet, "Kalyo Tab 8", "KT-8", 32, 82'000, 100'000},
    {Oriva, Tablet, "Oriva Slate 10", "OS-10", 64, 195'000, 230'000},
    {Kalyo, Watch, "Kalyo Pouls 3", "KP-3", 0, 24'000, 35'000},
    {Oriva, Watch, "Oriva Montre 2", "OM-2", 0, 98'000, 125'000},
    {Nimba, Earphones, "Nimba Perles", "", 0, 8'500, 14'000},
    {Kalyo, Earphones, "Kalyo Perles 2", "", 0, 27'000, 38'000},
    {Oriva, Earphones, "Oriva Bulles 2", "", 0, 61'000, 78'000},
    {NoBrand, Earphones, "Écouteurs filaires", "", 0, 1'200, 2'500},
    {NoBrand, Accessory, "Chargeur rapide 20 W", "", 0, 4'500, 8'000},
    {NoBrand, Accessory, "Chargeur double USB", "", 0, 2'000, 4'000},
    {NoBrand, Accessory, "Câble USB-C 1 m", "", 0, 900, 2'000},
    {NoBrand, Accessory, "Câble pour Oriva 1 m", "", 0, 1'300, 3'000},
    {NoBrand, Accessory, "Coque silicone Oriva 13", "", 0, 1'500, 4'000},
    {NoBrand, Accessory, "Coque renforcée Kalyo K15", "", 0, 1'800, 4'500},
    {NoBrand, Accessory, "Verre trempé 6,1 pouces", "", 0, 500, 2'000},
    {NoBrand, Accessory, "Verre trempé 6,7 pouces", "", 0, 500, 2'000},
    {Nimba, Accessory, "Batterie externe 10 000 mAh", "", 0, 7'500, 12'000},
    {NoBrand, Accessory, "Carte mémoire 64 Go", "", 0, 4'000, 7'000},
    {NoBrand, Accessory, "Support de voiture", "", 0, 1'800, 4'000},
    {Oriva, Part, "Écran Oriva 11", "", 0, 18'000, 30'000},
    {Kalyo, Part, "Écran Kalyo K15", "", 0, 14'000, 24'000},
    {Oriva, Part, "Batterie Oriva 12", "", 0, 9'000, 16'000},
};

}  // namespace server::sample
