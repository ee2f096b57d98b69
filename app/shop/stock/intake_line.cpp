/*
 * Holds what is typed for one model and keeps its device rows in step. The quantity leads: its
 * listener runs syncDeviceRows, which adds rows or sets them aside, so a device is added or
 * removed by way of setQuantity. Scanned numbers reach addNumber, which parks them in waiting_
 * until modelChosen finds a tracked model and hands them out. The line's price flows down to rows
 * without one of their own, while settlePrice and shareOwnPrices carry row prices back up.
 * changed() raises the revision and tells the owner, and typed() gathers what is to be sent.
 */
#include "app/shop/stock/intake_line.h"

#include <cmath>
#include <QRegularExpression>

#include "app/kit/input_filters.h"
#include "app/kit/text_fields.h"
#include "app/kit/text_format.h"
#include "app/shop/parts/device_labels.h"
#include "app/shop/services/imei.h"
#include "engine/views/awaited.h"

namespace {

quint64 nextKey() {
    static quint64 last = 0;
    return ++last;
}

// The focus is at a device without a number. A mistyped one is none: it gives way to the scan.
bool isAwaited(const StockIntakeLine::Row& row) { return !row->isNumbered && row->number.hasFocus(); }

}  // namespace

StockIntakeLine::StockIntakeLine(SensMouvement kind, Owner owner)
    : kind{kind}, key{nextKey()}, owner_{std::move(owner)} {
    // The listeners can hold a plain this, because their subscriptions are members of the line.
    typing_.push_back(quantity.listen([this] {
        syncDeviceRows();
        changed();
    }));
    typing_.push_back(purchasePrice.listen([this] {
        for (const Row& row : rows_) followPrice(row);
        changed();
    }));
}

void StockIntakeLine::changed() {
    ++revision_;
    owner_.onChanged();
}

// --- the model

void StockIntakeLine::modelChosen() {
    // At the first choice lastModel_ is empty and so differs from the id: the fields are cleared
    // then, too. Choosing the same model again keeps them.
    if (std::exchange(lastModel_, model()->id) != model()->id) colour.set({}), simType.set({});
    if (const QString number = scannedDeviceNumber(scanned.text()); !number.isEmpty()) waiting_.prepend(number);
    if (scanned.hasFocus()) askPrice();  // its field goes
    scanned.setText({});
    // The rows must exist before the numbers are handed out, or the first number would add a row
    // beside the one the quantity already stands for.
    syncDeviceRows();
    waiting_.removeDuplicates();
    // The list is emptied before it is walked. With a quantity of 1 and three different numbers,
    // the first fills the only row and the other two add one each, so the quantity ends at 3. For
    // a model without device numbers they go on waiting.
    if (isTracked())
        for (const QString& number : std::exchange(waiting_, {})) addNumber(number);
    changed();
}

// The leading :: is needed, since the plain name would find this method.
bool StockIntakeLine::isTablet() const { return model() && ::isTablet(*model()); }

bool StockIntakeLine::simTypeApplies() const {
    // Anchored at the start of the name: "iPhone 14 Pro" and "Google Pixel 10" match, "iPhone 13"
    // and "Pixel 9" don't.
    static const QRegularExpression withBoth{R"(^(iPhone (1[4-9]|2\d|Air)|(Google )?Pixel (1\d|[2-9]\d))\b)",
                                             QRegularExpression::CaseInsensitiveOption};
    return isEntry() && model() && withBoth.match(model()->nom).hasMatch();
}

// --- its devices

void StockIntakeLine::syncDeviceRows() {
    // Bounds the rows, not the quantity: 2000 typed gives 500 rows. With 500 numbered devices the
    // bound is 501, so one more can still be scanned.
    constexpr qint64 mostRows = 500;
    // There is always a row for the next scan.
    const qint64 most = std::max<qint64>(mostRows, numberedDeviceCount() + 1);
    const size_t wanted = isTracked() ? std::clamp<qint64>(quantityValue(), 0, most) : 0;
    while (rows_.size() < wanted) rows_.push_back(nextRow());
    // Rows are set aside from the end and nextRow takes them back from the end, which restores
    // their order. A, B, C with the quantity emptied become C, B, A in spare_; typing 3 brings
    // back A, B, C.
    while (rows_.size() > wanted) {
        spare_.push_back(rows_.back());
        rows_.pop_back();
    }
    settlePrice();
}

StockIntakeLine::Row StockIntakeLine::nextRow() {
    if (!spare_.empty()) {
        const Row row = spare_.back();
        spare_.pop_back();
        // The line's price may have changed while the row was set aside.
        followPrice(row);
        return row;
    }
    const auto row = std::make_shared<IntakeDeviceRow>();
    followPrice(row);
    // Weak pointers, since the row owns this subscription and the line owns the row: strong ones
    // would keep both alive for good. weak_from_this also needs the line to be held by a
    // shared_ptr.
    row->typing = row->number.listen([weakLine = weak_from_this(), weakRow = std::weak_ptr{row}] {
        const auto line = weakLine.lock();
        const Row row = weakRow.lock();
        if (!line || !row) return;
        row->checkRefusal.clear();
        row->saveRefusal.clear();
        line->latest_ = row;
        line->owner_.onNumber(row);
    });
    return row;
}

void StockIntakeLine::remove(const Row& row) {
    // The argument may refer to an element of rows_, which the erase below moves or destroys. The
    // copy also keeps the row alive until its number is cleared.
    const Row removed = row;
    std::erase(rows_, removed);
    spare_.clear();
    setQuantity(quantityValue() - 1);
    removed->number.setText({});  // the same number may now be typed elsewhere
}

void StockIntakeLine::addNumber(const QString& number) {
    if (!isTracked()) {
        waiting_ += number;
        return changed();
    }
    const auto has = [&](const QString& number) {
        return std::ranges::find(rows_, number, [](const Row& row) { return row->cleanNumber(); });
    };
    auto row = has(number);  // it may come twice: once as it is typed, and once after Enter
    if (row == rows_.end()) {
        // Sets code_ directly, because setCode would clear the numbers of the rows.
        if (isTablet() && isSerialNumber(number) && numberedDeviceCount() == 0) code_ = DeviceCode::SerialNumber;
        // The device in focus comes first, then the first row with an empty number, then a new
        // row.
        row = std::ranges::find_if(rows_, isAwaited);
        if (row == rows_.end()) row = has("");
        if (row == rows_.end()) {
            // Otherwise addRow could bring back a spare row with its former number. The line after
            // it relies on the quantity's listener having added the row by then.
            spare_.clear();
            addRow();
            row = rows_.end() - 1;
        }
        (*row)->number.setText(number);
        if (isWithoutNumbers_ && (*row)->hasOwnPrice) shareOwnPrices();  // it leaves the others its part
    }
    isWithoutNumbers_ = isWithoutNumbers_ && wantsNumber();
}

void StockIntakeLine::forgetWaiting(const QString& number) {
    waiting_.removeAll(number);
    changed();
}

bool StockIntakeLine::shows(const Row& row) const {
    // Something is typed, but it doesn't count as a number yet.
    const bool isUnfinished = !row->isNumbered && !row->cleanNumber().isEmpty();
    return !hidesRows() || row == latest_ || isUnfinished || !row->refusal.isEmpty() || showsPriceOf(row);
}

// --- where a scanned number belongs

QStringList StockIntakeLine::numbers() const {
    QStringList numbers = waiting_ + QStringList{scannedDeviceNumber(scanned.text())};
    for (const Row& row : rows_) numbers += row->cleanNumber();
    // Rows without a number and an empty scan field add empty strings, which are dropped here.
    numbers.removeAll({});
    return numbers;
}

bool StockIntakeLine::isOfSameModel(const QString& imei) const {
    return std::ranges::any_of(numbers(),
                               [&](const QString& other) { return other.left(modelDigits) == imei.left(modelDigits); });
}

bool StockIntakeLine::isOfSameName(const StockIntakeLine& line) const {
    return model() && line.model() && model()->nom == line.model()->nom;
}

bool StockIntakeLine::wantsNumber() const {
    return std::ranges::any_of(rows_, [](const Row& row) { return row->cleanNumber().isEmpty(); });
}

bool StockIntakeLine::isTypedInto() const { return std::ranges::any_of(rows_, isAwaited); }

std::optional<DeviceCode> StockIntakeLine::codeAsked() const {
    if (!model()) return isForPhones ? std::optional{DeviceCode::Imei} : std::nullopt;
    return codeAskedOf(*model(), code_);
}

bool StockIntakeLine::countsSerialNumbers() const {
    // A single valid IMEI on the line is enough to make this false.
    return (!model() || isTracked()) && codeAsked() != DeviceCode::Imei && std::ranges::none_of(numbers(), isValidImei);
}

bool StockIntakeLine::wantsFirstNumber() const {
    return !model() && !validateImeiOrSerial(scannedDeviceNumber(scanned.text()), codeAsked()).isEmpty();
}

bool StockIntakeLine::wantsModel() const { return !model() && !isValidImei(scannedDeviceNumber(scanned.text())); }

int StockIntakeLine::numberedDeviceCount() const {
    // Counts the rows marked as numbered, so a half-typed number doesn't count.
    return int(std::ranges::count_if(rows_, [](const Row& row) { return row->isNumbered; }));
}

void StockIntakeLine::setCode(DeviceCode code) {
    // Choosing the current kind again must not wipe the numbers.
    if (code == code_) return;
    code_ = code;
    for (const Row& row : rows_) row->number.setText({});
    forgetRefusals();
    changed();
}

void StockIntakeLine::setWithoutNumbers(bool isWithout) {
    isWithoutNumbers_ = isWithout;
    // Prices are merged only if some device has its own; otherwise the line's price already holds
    // for all.
    if (isWithout && std::ranges::any_of(rows_, &IntakeDeviceRow::hasOwnPrice, &Row::operator*)) shareOwnPrices();
    latest_.reset();
    if (isWithout) forgetRefusals();
    changed();
}

// --- amounts

// Devices without a number can't be told apart, so each counts with the mean of their prices.
void StockIntakeLine::shareOwnPrices() {
    const auto isBlank = [](const Row& row) { return row->price.text().isEmpty(); };
    // With a price missing there is no fair mean, so all prices stay as they are.
    if (std::ranges::any_of(rows_, isBlank)) return;
    double sum = 0;
    int count = 0;
    for (const Row& row : rows_) {
        row->hasOwnPrice = true;  // and comes back with it, once it gets a number
        if (row->cleanNumber().isEmpty()) sum += double(typedNumber(row->price.text()).value_or(0)), ++count;
    }
    // Two devices at 100 000 and 150 000 give 125 000. When all have numbers, count is 0 and the
    // line's price stays. The rows were marked as having their own price before this, or the price
    // listener would overwrite them.
    if (count > 0) purchasePrice.setNumber(std::llround(sum / count));
}

bool StockIntakeLine::showsPriceOf(const Row& row) const {
    const bool isAlone = hidesRows() && !row->cleanNumber().isEmpty() && (row->hasOwnPrice || row == latest_);
    return perDevicePricesShown() || isAlone;
}

void StockIntakeLine::priceTyped(const Row& row) {
    const bool isFirst = row == rows_.front() && perDevicePricesShown();
    const QString price = row->price.text();
    // Emptying the box or typing the line's price makes the device follow the line again. If the
    // first is at 180 000 and the third is set to 150 000, a later change of the first reaches the
    // second but not the third.
    row->hasOwnPrice = !isFirst && !price.isEmpty() && price != purchasePrice.text();
    if (isFirst) purchasePrice.setText(price);
}

// Once the others have a price, it is the device's own.
void StockIntakeLine::askPrice(const QString& number) const {
    const auto row = std::ranges::find(rows_, number, [](const Row& row) { return row->cleanNumber(); });
    const bool isOwn = row != rows_.end() && row != rows_.begin() && unitPrice() && showsPriceOf(*row);
    isOwn ? askAnew((*row)->price) : askAnew(purchasePrice);
}

void StockIntakeLine::followPrice(const Row& row) const {
    if (!row->hasOwnPrice) row->price.setText(purchasePrice.text());
}

// When one device is left, its own price becomes the line's, since only the line's price is shown then.
void StockIntakeLine::settlePrice() {
    // The size is checked first, so front() is never called on an empty list and the mark is only
    // removed from a last remaining row.
    if (rows_.size() != 1 || !std::exchange(rows_.front()->hasOwnPrice, false)) return;
    purchasePrice.setText(rows_.front()->price.text());
}

void StockIntakeLine::askModel(const Context& page) {
    const auto answer = std::make_shared<Awaited>(page);
    // The model is checked when this runs, which may be after a scan that recognised it. The
    // shared pointer keeps the line alive until then.
    const std::function<void()> ask = [answer, own = shared_from_this()] {
        if (answer->arrives() && !own->model())
            own->form.accepts({{own->chosenModel, "Choisissez le modèle concerné."}});
    };
    if (!form.postponesScan(page, ask)) ask();
}

// A device that was scanned is one.
void StockIntakeLine::askAmounts() const { numbers().isEmpty() ? askAnew(quantity) : askPrice(); }

qint64 StockIntakeLine::quantityValue() const { return quantity.number().value_or(0); }
void StockIntakeLine::setQuantity(qint64 value) { quantity.setText(QString::number(value)); }
std::optional<qint64> StockIntakeLine::unitPrice() const { return purchasePrice.number(); }
qint64 StockIntakeLine::fees() const { return delivery.number().value_or(0) + repair.number().value_or(0); }

QString StockIntakeLine::costPreview() const {
    const qint64 count = quantityValue();
    if (fees() < 1 || count < 1) return {};
    // Fees of 7 000 on 3 devices give 2 333 each; with a price of 180 000 the preview says 182
    // 333.
    const qint64 share = std::llround(double(fees()) / double(count));
    // With a price per device there is no single cost to show, only the share.
    const std::optional<qint64> price = perDevicePricesShown() ? std::nullopt : unitPrice();
    if (price) return "Prix de revient : " + formatMoney(share + *price) + (count > 1 ? " l’unité" : "");
    return "Partagé sur " + formatCountOf(count, "appareil") + " : +" + formatMoney(share) + " chacun";
}

// --- in words

QString StockIntakeLine::label(const QString& otherwise) const {
    return model() ? formatProductLabel(*model()) : otherwise;
}

QString StockIntakeLine::facts() const {
    const qint64 count = quantityValue();
    return joinKnown(
        {formatCountOf(count, "appareil"), *colour, simLabel(*simType), unitPrice() ? formatMoney(*unitPrice()) : ""});
}

// --- what is sent

// Declares all rows. When devices may come in without a number, only those with one are declared.
std::vector<int> StockIntakeLine::declaredRows() const {
    std::vector<int> declared;
    for (int i = 0; i < int(rows_.size()); ++i)
        if (!hidesRows() || !rows_[i]->cleanNumber().isEmpty()) declared.push_back(i);
    return declared;
}

StockLine StockIntakeLine::typed() const {
    StockLine line{.quantity = quantity.text()};
    if (model()) line.productId = model()->id;
    if (!isEntry()) return line;
    line.purchasePrice = purchasePrice.text();
    line.delivery = delivery.text();
    line.repair = repair.text();
    line.colour = (*colour).value_or(QString{});
    if (isTracked()) line.condition = condition.condition();
    // Must follow the condition, whose assignment would overwrite the SIM type.
    if (simTypeApplies()) line.condition.typeSim = *simType;
    line.code = codeAsked();
    for (const int i : declaredRows()) {
        const Row& row = rows_[i];
        // A price is sent with a device only if its box is shown and the amount differs from the
        // line's.
        const std::optional<qint64> price = showsPriceOf(row) ? typedNumber(row->price.text()) : std::nullopt;
        line.devices.push_back(
            {.numero = row->number.text(), .prixAchat = price == unitPrice() ? std::nullopt : price});
    }
    return line;
}

StockIntakeLine::Row StockIntakeLine::rowOfDeclared(int index) const {
    // Worked out anew, so the index only fits while the rows and their numbers are as they were
    // when typed() ran.
    const std::vector<int> declared = declaredRows();
    return index < int(declared.size()) ? rows_[declared[index]] : nullptr;
}

void StockIntakeLine::forgetRefusals() {
    problem.clear();
    form.forgetErrors();
    // checkRefusal stays, because it concerns the number and not the attempt to save.
    for (const Row& row : rows_) row->saveRefusal.clear();
}
