#pragma once

#include <map>
#include <optional>
#include <QStringList>
#include <vector>

#include "engine/date_time.h"
#include "engine/json.h"

// What a shop knows. Only facts are kept: what was sold, what was owed, what was paid. States, rests and totals are
// worked out of them each time, so that after any write every answer tells the same story.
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
    Id brand, category;
    Francs cost, price;
};

struct Client {
    Id id;
    QString name, phone, email, town, address, notes;
};

struct SaleLine {
    Id id, product;
    int quantity;
    Francs cost, price;  // of one piece
    QStringList imeis;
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

    Francs subtotal() const;
    Francs tax() const;
    Francs total() const;
    Francs cost() const;
    Francs margin() const;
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
    bool isCancelled = false;
};

struct DebtBalance {
    Francs amount = 0;
    int count = 0;
};

class Shop {
public:
    Id id = 0;
    QString name, phone, town, district, address, brandColour;
    Json invoiceTemplate;
    bool isStockVisible = true;

    std::vector<Brand> brands;
    std::vector<Category> categories;
    std::vector<Product> products;
    std::vector<Client> clients;
    std::vector<Sale> sales;  // oldest first, like all that follow
    std::vector<Debt> debts;
    std::vector<Payment> payments;

    Francs paid(const Sale& sale) const;
    Francs paid(const Debt& debt) const;
    Francs rest(const Sale& sale) const;
    Francs rest(const Debt& debt) const;

    bool isOpen(const Debt& debt) const { return !debt.isCancelled && rest(debt) > 0; }
    bool isLate(const Debt& debt) const;
    QString state(const Debt& debt) const;  // "impayee", "partielle", "soldee", "annulee"
    DebtBalance balance(bool owedToShop) const;

    Francs bought(const Client& client) const;
    Francs owed(const Client& client) const;

    // Identifiers are never used again, whatever they name.
    Id newId() { return ++lastId_; }

private:
    Id lastId_ = 9000;
};

// The record with this identifier, or null.
template <class Record>
Record* find(std::vector<Record>& records, MaybeId id) {
    for (Record& record : records)
        if (record.id == id) return &record;
    return nullptr;
}
template <class Record>
const Record* find(const std::vector<Record>& records, MaybeId id) {
    return find(const_cast<std::vector<Record>&>(records), id);
}

}  // namespace server
