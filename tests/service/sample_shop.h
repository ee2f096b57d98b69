#pragma once

#include <random>

#include "tests/service/shop.h"

namespace server {

// The sellers of a sample shop, and how many records of each kind it has.
struct SampleTrade {
    std::vector<Id> sellers;
    int clients, phones, sales, purchases, debts;
};

// Makes up three months of a shop's life: the same each time, dated back from today.
class SampleShop {
public:
    SampleShop(Id id, SampleTrade trade);
    Shop make();

private:
    void addCatalogue();
    void addPeople();
    void addStock();
    void addKnownDebts();
    void addSales();
    void addSale(const DateTime& date);
    void addMovementsAndPurchases();
    void addPurchase(const DateTime& date, std::map<Id, int>& left);
    void addDebtByHand();
    void addDocuments();
    void addMoney();
    void addJournal();

    SaleLine saleLine(const DateTime& date);
    Device& addDevice(Id product, const DateTime& entered);
    Payment& pay(Francs amount, const DateTime& date);
    void payLater(const Debt& debt);
    DateTime daysAgo(int days, int hour = 10) const;
    QString phone();

    int below(int limit) { return int(random_() % unsigned(limit)); }
    bool oneIn(int count) { return below(count) == 0; }
    template <class List>
    const auto& oneOf(const List& list) {
        return list[below(int(list.size()))];
    }

    Shop shop_;
    SampleTrade trade_;
    Id floor_, backRoom_;  // the depots
    DateTime now_;
    std::mt19937 random_;
    Id lastLine_ = 0;
};

}  // namespace server
