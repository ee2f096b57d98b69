/*
 * Carries a basket line into its text fields and back. show writes a field only where its meaning
 * differs from the line, so calling it after each keystroke doesn't disturb the typing; readInto
 * goes the other way.
 */
#include "app/shop/counter/line_fields.h"

#include "app/kit/device_number.h"
#include "app/kit/input_filters.h"

QStringList LineFields::typedNumbers() const {
    QStringList typed;
    for (const TextControl& field : numbers)
        if (const QString number = normalizeDeviceIdentifier(field.text()); !number.isEmpty()) typed += number;
    return typed;
}

void LineFields::show(const BasketLine& line) {
    if (typedNumber(price.text()).value_or(0) != line.unitPrice) {
        price.setText(line.unitPrice < 1 ? "" : groupDigitsWithDots(QString::number(line.unitPrice)));
        if (price.hasFocus()) price.selectAll();  // whoever is about to type another one replaces it
    }
    if (!line.product.suiviImei) return;
    constexpr qint64 emptyOnes = 10;  // further fields appear as these are filled
    // With 50 units and 3 numbers known there are 13 fields; with 4 units and 3 numbers there are
    // 4.
    const qint64 count = std::min(line.quantity, line.imeis.size() + emptyOnes);
    numbers.resize(std::min<size_t>(numbers.size(), count));
    while (std::ssize(numbers) < count) numbers.emplace_back(line.imeis.value(qsizetype(numbers.size())));
    if (typedNumbers() == line.imeis) return;
    for (size_t i = 0; i < numbers.size(); ++i) numbers[i].setText(line.imeis.value(qsizetype(i)));
}

void LineFields::readInto(BasketLine& line) const {
    const qint64 typed = typedNumber(price.text()).value_or(0);
    // Has to compare before the price is overwritten below. Once set, the flag stays, even if the
    // old price is typed again.
    line.isPriceTyped |= line.unitPrice != typed;
    line.unitPrice = typed;
    if (line.product.suiviImei) line.imeis = typedNumbers();
}
