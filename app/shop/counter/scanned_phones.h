#pragma once

#include <deque>

#include "app/kit/code_scan.h"
#include "app/kit/form.h"
#include "app/shop/services/imei.h"

class SaleFormState;

// The numbers that are scanned or typed for a sale, whose phones are looked up and added to it. Scans may come faster
// than the service answers: it is asked at once, and the phones are added one after the other.
class ScannedPhones {
public:
    explicit ScannedPhones(SaleFormState& sale) : sale_{sale} {}

    struct Outcome {
        QString confirmation = {}, refusal = {}, offStockNumber = {};
    };
    const TextControl field;  // the number that is looked up, and what is typed
    Outcome outcome() const;  // of the latest
    bool isBusy() const { return isBusy_; }

    void scan(const QString& number);
    void addTyped();
    bool completeTyped();  // the same at the end of the sale; false when the number is refused
    void typed();
    void sellOffStock();
    void beginSale();

    // A scan while the sale is being recorded is for the next client.
    bool takeScansMeanwhile();  // into the sale that is begun now; false when there were none
    void refuseScansMeanwhile();

private:
    struct Scan {
        QString number;
        PendingInput search;
        Promise<PhoneForSale> phone = {};
    };

    void add(const QString& number);
    Task<void> lookUpAll();
    Task<void> lookUp(Promise<PhoneForSale> found);
    void accept(const QString& number, const QString& confirmation);
    void refuse(const QString& why);
    void tell(Outcome outcome);
    bool isInSale(const QString& number) const;

    SaleFormState& sale_;
    std::deque<Scan> waiting_;
    QStringList meanwhile_;
    QString lookedUp_, refused_;
    Outcome outcome_;
    TypingMeanwhile typing_;
    bool isBusy_ = false;
};
