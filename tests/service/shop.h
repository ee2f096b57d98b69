#pragma once

#include "engine/json.h"
#include "tests/service/trade.h"

// One shop. Only facts are kept: what was sold, what was owed, what was paid. States, rests and totals are worked out
// of them each time, so that after any write every answer tells the same story.
namespace server {

struct Balance {
    Francs amount = 0;
    int count = 0;
};

// An entry of the team's journal.
struct Activity {
    Id id;
    QString action, label;
    Id author;
    QString subjectType;
    MaybeId subject;
    Json details;
    DateTime date;
};

class Shop {
public:
    Id id = 0;
    QString name, phone, town, district, address, brandColour, logo, cover;
    Json invoiceTemplate;
    bool isStockVisible = true;
    double rating = 0;
    int reviews = 0, followers = 0;

    std::vector<Brand> brands;
    std::vector<Category> categories;
    std::vector<Product> products;
    std::vector<Depot> depots;
    std::vector<StockItem> stock;
    std::vector<Device> devices;

    std::vector<Client> clients;
    std::vector<Supplier> suppliers;
    std::vector<CashBox> boxes;
    std::optional<Budget> budget;

    // Oldest first.
    std::vector<Movement> movements;
    std::vector<Sale> sales;
    std::vector<Purchase> purchases;
    std::vector<Debt> debts;
    std::vector<Payment> payments;
    std::vector<Document> documents;
    std::vector<Expense> expenses;
    std::vector<CashMove> cashMoves;
    std::vector<Activity> journal;

    Francs paid(const Sale& sale) const;
    Francs paid(const Purchase& purchase) const;
    Francs paid(const Debt& debt) const;
    Francs rest(const Sale& sale) const;
    Francs rest(const Purchase& purchase) const;
    Francs rest(const Debt& debt) const;

    bool isOpen(const Debt& debt) const { return !debt.isCancelled && rest(debt) > 0; }
    bool isLate(const Debt& debt) const;
    QString state(const Debt& debt) const;  // "impayee", "partielle", "soldee", "annulee"
    Balance openDebts(bool owedToShop) const;

    Francs bought(const Client& client) const;
    Francs owed(const Client& client) const;

    int quantity(const StockItem& item) const;
    int reserved(const StockItem& item) const;
    bool isLow(const StockItem& item) const;  // never without a threshold
    Francs averageCost(const StockItem& item) const;
    Francs stockValue() const;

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
