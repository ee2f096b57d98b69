#pragma once

#include <optional>
#include <QStringList>

#include "engine/date_time.h"

// A shop's products, and the depots they lie in.
namespace server {

using Id = qint64;
using Francs = qint64;
using MaybeId = std::optional<Id>;

struct Brand {
    Id id;
    QString name;
};

struct Category {
    Id id;
    QString name, slug;
};

struct Product {
    Id id;
    QString name, model;
    std::optional<int> storage;  // gigabytes
    QStringList colours;
    bool hasImei;  // each piece has a number of its own
    MaybeId brand, category;
    Francs cost, price;
};

struct Depot {
    Id id;
    QString name, location;
    bool isDefault = false;
};

// One piece with a number of its own. It stays on record when it is sold or lost.
struct Device {
    Id id, product, depot;
    QString imei;  // empty until somebody notes it
    QString colour, condition;
    std::optional<int> battery;
    QStringList defects;
    Francs cost, price;
    DateTime entered;
    QString supplier;
    QString state = "en_stock";  // or "reserve", "vendu", "retourne", "perdu", "sav"
    QString photo;

    bool isHere() const { return state == "en_stock" || state == "reserve"; }
};

// A product that a depot keeps. Pieces with a number are counted from the devices.
struct StockItem {
    Id id, depot, product;
    int pieces = 0, threshold = 0;
    QStringList photos;
};

struct Movement {
    Id id, depot, product;
    QString type;  // "entree", "sortie", "ajustement", "transfert" or "retour"
    int quantity, before, after;
    Francs price;
    DateTime date;
    QString reason, reference, party;
    MaybeId client;
};

}  // namespace server
