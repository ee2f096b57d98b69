#include "app/shop/counter/scanned_phones.h"

#include <QApplication>
#include <QKeyEvent>

#include "app/kit/screen.h"
#include "app/shop/counter/open_sale.h"

ScannedPhones::Outcome ScannedPhones::outcome() const {
    return outcome_.confirmation.isEmpty() || isInSale(outcome_.number) ? outcome_ : Outcome{};
}

bool ScannedPhones::isInSale(const QString& number) const { return numbersIn(sale_.draft().lines).contains(number); }

void ScannedPhones::add(QString text) {
    const quint64 line = sale_.lineInHand();
    field.setText({});
    field.focus();
    tell({});
    if (sale_.showInStock(text)) return;
    const QString number = scannedDeviceNumber(text);
    if (const QString refusal = validateImeiOrSerial(number); !refusal.isEmpty())
        return refuse(text, {.number = text, .refusal = refusal});
    if (isInSale(number) || onTheirWay_.contains(number))
        return refuse(text, {.number = text, .refusal = "Ce téléphone est déjà dans la vente."});
    start(lookUp(number, line));
}

// The sale goes on without a number that was refused already, but not while an article that was named is to be chosen.
bool ScannedPhones::completeTyped() {
    const QString typed = field.text();
    if (typed.isEmpty() || typed == outcome_.number) return true;
    add(typed);
    return field.text().isEmpty() && sale_.stockSearch.text() != typed.trimmed();
}

void ScannedPhones::typed() { field.text().isEmpty() ? tell({}) : sale_.rebuild(); }

bool ScannedPhones::postpones(const QKeyEvent& key) {
    const bool isBeforeLine = field.hasFocus() && sale_.draft().lines.empty() && !onTheirWay_.isEmpty();
    if (key.key() != Qt::Key_Tab || !isBeforeLine || !sale_.form().postpones(sale_.context(), [] {})) return false;
    const std::unique_ptr<QEvent> again{key.clone()};  // which waits, and those behind it
    QCoreApplication::sendEvent(QApplication::focusWidget(), again.get());
    return true;
}

void ScannedPhones::sellOffStock() {
    field.setText({});
    sale_.addByHand(std::exchange(outcome_, {}).number);
}

Task<void> ScannedPhones::lookUp(QString number, quint64 line) {
    const auto sale = sale_.shared_from_this();  // kept until then
    const PendingInput phone = sale->form().pendingAddition();
    onTheirWay_ += number;
    Task<PhoneForSale> found = sale->findPhone(number);
    const Turn turn = co_await nextTurn(turns_);
    PhoneForSale known;
    Outcome outcome{.number = number};
    try {
        known = co_await found;
    } catch (...) {
        outcome.number.clear();  // so that it is looked up again
        known.refusal = failureMessage(std::current_exception(), "La recherche n’a pas abouti. Vérifiez la connexion.");
    }
    onTheirWay_.removeOne(number);
    if (!sale->isShown()) co_return;
    if (known.inStock) {
        sale->addScanned(*known.inStock);
        outcome.confirmation = formatProductLabel(known.inStock->produit) + " ajouté à la vente.";
    } else if (known.refusal.isEmpty() && sale->nameUnnumbered(number, line)) {
        outcome.confirmation = "Numéro ajouté à la vente.";
    } else {
        outcome.isForSale = known.refusal.isEmpty();
        outcome.refusal = !outcome.isForSale ? known.refusal
                          : isSerialNumber(number)
                              ? "Ce numéro de série n’est pas dans votre stock. Pour un téléphone, scannez l’IMEI."
                              : "Ce téléphone n’est pas dans votre stock.";
        co_return refuse(number, outcome);
    }
    tell(outcome);
    // A phone without a usual price is asked for it, unless somebody types already.
    const auto isUnpriced = [&number](const BasketLine& line) {
        return line.unitPrice < 1 && line.imeis.contains(number);
    };
    if (field.hasFocus() && field.text().isEmpty()) sale->askForMissing(isUnpriced);
}

// The next scan replaces the number in the field. Where another one stands there or is on its way, a notice tells why.
void ScannedPhones::refuse(const QString& text, Outcome why) {
    sale_.form().dropPostponed();  // the user has to see it first
    if (!field.text().isEmpty() || !onTheirWay_.isEmpty())
        return showToast(sale_.context(), {.title = why.refusal, .description = text, .isFailure = true});
    field.setText(text);
    field.selectAll();
    tell(std::move(why));
}

void ScannedPhones::tell(Outcome outcome) {
    outcome_ = std::move(outcome);
    sale_.rebuild();
}
