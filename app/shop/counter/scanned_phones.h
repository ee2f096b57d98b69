#pragma once

#include "app/kit/code_scan.h"
#include "app/shop/services/imei.h"
#include "engine/turns.h"

class OpenSale;

// The numbers that are scanned or typed for a sale, whose phones are looked up and added to it. Scans may come faster
// than the service answers: it is asked at once, and the phones are added one after the other.
class ScannedPhones {
public:
    explicit ScannedPhones(OpenSale& sale) : sale_{sale} {}

    struct Outcome {
        QString number = {}, confirmation = {}, refusal = {};
        bool isForSale = false;  // though it isn't in stock
    };
    const TextControl field;  // free for the next number at once; one that is refused comes back
    Outcome outcome() const;  // of the latest
    const QStringList& onTheirWay() const { return onTheirWay_; }

    void add(QString text);
    bool completeTyped();  // the same at the end of the sale; false when it is refused or names an article
    void typed();
    bool postpones(const QKeyEvent& key);  // which leads on to the first phone's line, while that is still to come
    void sellOffStock();

private:
    Task<void> lookUp(QString number, quint64 line);
    void refuse(const QString& text, Outcome why);
    void tell(Outcome outcome);
    bool isInSale(const QString& number) const;

    OpenSale& sale_;
    QStringList onTheirWay_;
    const std::shared_ptr<Turns> turns_ = std::make_shared<Turns>(1);
    Outcome outcome_;
};
