#include "app/shop/counter/scanned_phones.h"

#include "app/kit/screen.h"
#include "app/shop/counter/sale_form_state.h"

static Task<void> find(Providers providers, QString number, Promise<PhoneForSale> phone) {
    try {
        phone.resolve(co_await findPhoneForSale(providers, number));
    } catch (...) {
        phone.reject(std::current_exception());
    }
}

ScannedPhones::Outcome ScannedPhones::outcome() const {
    Outcome told = outcome_;
    if (!isInSale(scannedDeviceNumber(lookedUp_))) told.confirmation.clear();
    return told;
}

bool ScannedPhones::isInSale(const QString& number) const { return numbersIn(sale_.draft().lines).contains(number); }

void ScannedPhones::beginSale() {
    field.setText({});
    outcome_ = {};
    refused_.clear();
}

// --- what comes in

void ScannedPhones::scan(const QString& number) {
    if (!sale_.isBusy()) return add(number);
    meanwhile_ += number;
    field.setText(number);
}

void ScannedPhones::addTyped() {
    if (!isBusy_) add(field.text());
}

// The sale goes on without a number that was refused already.
bool ScannedPhones::completeTyped() {
    const QString typed = field.text();
    if (typed.isEmpty() || typed == refused_ || isBusy_) return true;
    add(typed);
    return refused_ != typed;
}

void ScannedPhones::typed() {
    if (field.text().isEmpty()) tell({});
}

void ScannedPhones::sellOffStock() {
    const QString number = outcome_.offStockNumber;
    field.setText({});
    tell({});
    sale_.addByHand(number);
}

bool ScannedPhones::takeScansMeanwhile() {
    const QStringList numbers = std::exchange(meanwhile_, {});
    for (const QString& number : numbers) scan(number);
    return !numbers.isEmpty();
}

void ScannedPhones::refuseScansMeanwhile() {
    const QStringList numbers = std::exchange(meanwhile_, {});
    if (numbers.isEmpty()) return;
    field.setText({});
    showToast(sale_.context(), {.title = "Scanné pendant l’enregistrement, à scanner de nouveau :",
                                .description = numbers.join(", "),
                                .isFailure = true});
}

// --- what becomes of it

void ScannedPhones::add(const QString& number) {
    typing_.begin();
    waiting_.push_back({number, sale_.form().pendingAddition()});
    const QString clean = scannedDeviceNumber(number);
    if (validateImeiOrSerial(clean).isEmpty()) start(find(sale_.context(), clean, waiting_.back().phone));
    if (!isBusy_) sale_.start(lookUpAll());
}

Task<void> ScannedPhones::lookUpAll() {
    isBusy_ = true;
    while (!waiting_.empty()) {
        const Scan scan = waiting_.front();
        waiting_.pop_front();
        field.setText(scan.number);
        lookedUp_ = field.text();
        co_await lookUp(scan.phone);
        if (!sale_.isShown()) co_return;
        isBusy_ = !waiting_.empty();
        sale_.rebuild();
    }
}

Task<void> ScannedPhones::lookUp(Promise<PhoneForSale> found) {
    if (sale_.showInStock(lookedUp_)) {
        field.setText({});
        co_return tell({});
    }
    const QString number = scannedDeviceNumber(lookedUp_);
    if (const QString refusal = validateImeiOrSerial(number); !refusal.isEmpty()) co_return refuse(refusal);
    if (isInSale(number)) co_return refuse("Ce téléphone est déjà dans la vente.");
    tell({});
    PhoneForSale phone{.inStock = sale_.ownPhone(number)};
    bool isAnswered = true;
    try {
        if (!phone.inStock) phone = co_await found;
    } catch (...) {
        isAnswered = false;
        phone.refusal = failureMessage(std::current_exception(), "La recherche n’a pas abouti. Vérifiez la connexion.");
    }
    if (!sale_.isShown()) co_return;
    if (phone.inStock) {
        sale_.addScanned(*phone.inStock);
        co_return accept(number, formatProductLabel(phone.inStock->produit) + " ajouté à la vente.");
    }
    if (phone.refusal.isEmpty() && sale_.nameUnnumbered(number)) co_return accept(number, "Numéro ajouté à la vente.");
    refuse(!phone.refusal.isEmpty() ? phone.refusal
           : isSerialNumber(number)
               ? "Ce numéro de série n’est pas dans votre stock. Pour un téléphone, scannez l’IMEI."
               : "Ce téléphone n’est pas dans votre stock.");
    if (phone.refusal.isEmpty()) outcome_.offStockNumber = number;
    if (!isAnswered) refused_.clear();
}

// Text typed meanwhile stays in the field. A phone without a usual price is asked for it.
void ScannedPhones::accept(const QString& number, const QString& confirmation) {
    if (const QString text = field.text(); text.startsWith(lookedUp_)) field.setText(text.mid(lookedUp_.size()));
    refused_.clear();
    if (!typing_.isElsewhereThan(field) && !sale_.askForPriceOf(number)) field.focus();
    tell({.confirmation = confirmation});
}

// The refused number stays in the field, and the next scan replaces it. When that scan is waiting already, a notice
// tells the refusal.
void ScannedPhones::refuse(const QString& why) {
    refused_ = lookedUp_;
    sale_.form().dropPostponed();  // the user has to see first why
    if (!waiting_.empty()) showToast(sale_.context(), {.title = why, .description = lookedUp_, .isFailure = true});
    tell({.refusal = why});
    if (!typing_.isElsewhereThan(field)) field.focus();
    if (field.text() == lookedUp_) field.selectAll();
}

void ScannedPhones::tell(Outcome outcome) {
    outcome_ = std::move(outcome);
    sale_.rebuild();
}
