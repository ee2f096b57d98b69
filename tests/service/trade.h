#pragma once

#include <map>
#include <vector>

#include "engine/json.h"
#include "tests/service/stock.h"

// A shop's dealings with its clients and suppliers, and the money that moves.
namespace server {

struct Client {
    Id id;
    QString name, phone, email, town, address, notes;
};

struct Supplier {
    Id id;
    QString name, phone;
};

struct SaleLine {
    Id id, product;
    int quantity;
    Francs cost, price;  // of one piece
    QStringList imeis;
    bool isOffStock = false;  // bought for this sale from `supplier`
    QString supplier;
};

struct Sale {
    Id id;
    QString number;
    DateTime date;
    Id seller;
    MaybeId client;
    std::vector<SaleLine> lines;
    Francs discount = 0;
    double taxRate = 0;  // percent
    bool isCancelled = false;
    QString notes;
    Francs exchanged = 0;  // covered by phones that the client gave

    Francs subtotal() const;
    Francs tax() const;
    Francs total() const;
    Francs cost() const;
    Francs margin() const;
    Francs totalOf(const SaleLine& line) const;  // without its share of the discount, and without tax
};

struct PurchaseLine {
    Id id, product;
    int quantity;
    Francs price;
    std::vector<Id> devices = {};  // that came in with it
};

struct Purchase {
    Id id;
    QString number;
    DateTime date;
    QString supplier;
    std::vector<PurchaseLine> lines;
    QString state;  // "brouillon", "valide" or "annule"
    QString notes;

    Francs total() const;
};

// Owed to the shop ("creance") or by it ("dette"): the unpaid part of a sale or purchase, or noted by hand.
struct Debt {
    Id id;
    bool isOwedToShop;
    Francs amount;
    QDate date;
    std::optional<QDate> due;
    QString party, phone, notes;
    MaybeId client, sale, purchase;
    bool isCancelled = false;
};

struct Payment {
    Id id;
    bool isIncoming;
    Francs amount;
    QString method;
    DateTime date;
    MaybeId client, sale, purchase, debt;
    QString reference, notes;
    bool isInBudget = true;  // false: the budget had counted this money before
    bool isCancelled = false;
};

// A receipt, invoice or proforma made from a sale, or from another shop's order.
struct Document {
    Id id;
    QString number, type;
    Id sale, issuer;
    DateTime date;
    MaybeId order = {};
};

struct OrderLine {
    Id id;
    QString name;
    int quantity;
    Francs price;
    MaybeId listing = {};
};

// Another professional, who may have no account here, orders from a shop.
struct Order {
    Id id;
    QString number;
    DateTime date;
    Client buyer;  // by the account's identifier
    MaybeId buyingShop;
    Id sellingShop;
    std::vector<OrderLine> lines;
    QString state = "en_attente";
    std::optional<DateTime> accepted = {};
    QString notes = {}, reason = {};  // why it was refused
    std::map<Id, Json> reviews = {};  // by account

    Francs total() const;
    bool isPaid() const { return state == "payee" || state == "expediee" || state == "livree"; }
};

// Money out without a sale or a purchase.
struct Expense {
    Id id;
    Francs amount;
    QString reason, method;
    DateTime date;
    bool isCancelled = false;
};

struct CashBox {
    Id id;
    QString name;
    QString type;  // "telephones" and "benefices" fill by themselves, "libre" doesn't
    bool isClosed = false;
};

// Money put into a box by hand, or taken out. A transfer is one of each: out first, in under the next identifier.
struct CashMove {
    Id id, box;
    Francs amount;
    DateTime date;
    QString reason;
    bool isTransfer = false, isCancelled = false;
};

// The owner's means, in money and phones together.
struct Budget {
    Francs declared, elsewhere;  // the part that was in stock and in other boxes when it was declared
    DateTime since, first;       // when it was declared last, and first: profits count from then on
};

}  // namespace server
