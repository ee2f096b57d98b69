#include "app/shop/counter/sale_form_state.h"

#include <QApplication>

#include "app/core/lost_write_search.h"
#include "app/core/navigation.h"
#include "app/kit/adaptive_sheet.h"
#include "app/kit/confirm_dialog.h"
#include "app/kit/device_number.h"
#include "app/kit/input_filters.h"
#include "app/kit/toast.h"
#include "app/shop/counter/sale_client_picker.h"
#include "app/shop/counter/sale_line_editor.h"
#include "app/shop/counter/trade_in.h"
#include "app/shop/parts/device_selection.h"
#include "app/shop/services/sales.h"
#include "engine/views/scroll.h"
#include "engine/views/spoken.h"
#include "engine/views/stage.h"

namespace {

QString amountText(qint64 amount) { return amount < 1 ? QString{} : groupDigitsWithDots(QString::number(amount)); }

QStringList typedNumbers(const LineFields& fields) {
    QStringList numbers;
    for (const TextControl& field : fields.numbers)
        if (const QString number = normalizeDeviceIdentifier(field.text()); !number.isEmpty()) numbers += number;
    return numbers;
}

// A field that already means the same value keeps its text as it was typed.
void show(const BasketLine& line, LineFields& fields) {
    if (typedNumber(fields.price.text()).value_or(0) != line.unitPrice)
        fields.price.setText(amountText(line.unitPrice));
    if (!line.product.suiviImei) return;
    constexpr qint64 emptyOnes = 10;  // further fields appear as these are filled
    const qint64 count = std::min(line.quantity, line.imeis.size() + emptyOnes);
    fields.numbers.resize(std::min<size_t>(fields.numbers.size(), count));
    while (std::ssize(fields.numbers) < count)
        fields.numbers.emplace_back(line.imeis.value(qsizetype(fields.numbers.size())));
    if (typedNumbers(fields) == line.imeis) return;
    for (size_t i = 0; i < fields.numbers.size(); ++i) fields.numbers[i].setText(line.imeis.value(qsizetype(i)));
}

bool isNumberMissing(const BasketLine& line) {
    return line.product.suiviImei && !line.offStock && line.imeis.size() < line.quantity;
}

QString allAreSold(const ProduitModel& product) {
    return "Tous les " + formatProductLabel(product) + " en stock sont déjà dans la vente.";
}

std::optional<ClientModel> buyerOf(const VenteModel& sale) {
    if (!sale.client) return std::nullopt;
    return ClientModel{.id = sale.client->id, .nom = sale.client->nom, .telephone = sale.client->telephone};
}

// Records the sale. When the answer can't be read, the user is warned that it may be recorded all the same.
Task<VenteModel> recorded(Providers providers, NewSale sale) {
    try {
        co_return co_await recordSale(std::move(providers), std::move(sale));
    } catch (const JsonFailure&) {
        throw ApiException{"La réponse du serveur est illisible : vérifiez dans vos ventes avant de recommencer."};
    }
}

}  // namespace

OpenedPart SaleInProgress::open() { return openState<SaleInProgress>(); }

View SaleFormState::build(Context& context) {
    isLookedFor_ = context.watch(soughtRecordProvider).contains("/ventes") && form_.isSaving();
    return view().look(*this);
}

void SaleFormState::opened() {
    const SaleFormStart& start = view().start;
    begin();
    for (const BasketLine& line : start.lines) addLine(draft_.lines, line, usualPrices(providers()));
    draft_.client = start.client;
    if (const auto& sale = start.corrected) {
        const BasketLines lines = linesOf(*sale);
        draft_.lines.insert(draft_.lines.end(), lines.begin(), lines.end());
        if (!draft_.client) draft_.client = buyerOf(*sale);
        draft_.hasTax = sale->tauxTva.value_or(0) > 0;
        draft_.isDiscountInPercent = sale->remise < 1;
        if (sale->remise > 0) discount.setNumber(sale->remise);
        if (sale->exchanged() > 0) draft_.deal = TradeInDeal{{}, sale->montantPaye + sale->amountDue()};
        draft_.method = start.method;
    }
    changed();
    this->start(learnPrices(), "Prix inconnus : ");
    if (start.unitPrice)
        afterFrame(
            [this] { this->start(addEdited({.number = view().start.number, .unitPrice = view().start.unitPrice})); });
}

// Once the stock is loaded, every article that is added gets its usual price at once.
Task<void> SaleFormState::learnPrices() {
    co_await providers().load(stockToSellProvider);
    if (!isShown() || isBusy()) co_return;
    const UsualPrices prices = usualPrices(providers());
    for (BasketLine& line : draft_.lines) giveUsualPrice(line, prices);
    changed();
}

void SaleFormState::begin() {
    draft_ = {};
    lines_.clear();
    typedPhones_.clear();
    scannedNumber.setText({});
    forgetAmounts();
    error_.clear();
    isRecorded_ = false;
    begun_ = now();
    ++turn_;
}

void SaleFormState::forgetAmounts() {
    lastPayment_ = std::make_shared<PaymentChoice>();
    discount.setText({});
    amountPaid.setText({});
}

void SaleFormState::clear() {
    const bool isInPercent = draft_.isDiscountInPercent;
    begin();
    draft_.isDiscountInPercent = isInPercent;
    changed();
}

void SaleFormState::changed() {
    while (lines_.size() < draft_.lines.size()) lines_.push_back(std::make_shared<LineFields>());
    for (size_t i = 0; i < lines_.size(); ++i) show(draft_.lines[i], *lines_[i]);
    draft_.discount = discount.text();
    if (isCorrection() && !isPaymentTyped_) keepPayment();
    draft_.amountPaid = amountPaid.text();
    rebuild();
}

// When a correction changes the price, the amount that the client has paid stays the same.
void SaleFormState::keepPayment() {
    const qint64 paid = view().start.corrected->montantPaye;
    amountPaid.setNumber(paid < amountDueNow(draft_) ? std::optional{paid} : std::nullopt);
}

void SaleFormState::edited() {
    if (!needsClient()) {
        error_.clear();
        form_.forgetErrors();
    }
    noteEntry(context());
    changed();
}

BasketLine* SaleFormState::lineOf(const SaleLine& line) {
    const auto found = std::ranges::find(lines_, line);
    return found == lines_.end() ? nullptr : &draft_.lines[found - lines_.begin()];
}

// --- Lines

void SaleFormState::addToBasket(const std::function<void(BasketLines&, const UsualPrices&)>& add) {
    if (isBusy()) return;
    add(draft_.lines, usualPrices(providers()));
    edited();
}

Task<std::optional<DetailArticleModel>> SaleFormState::devicesOf(qint64 product) {
    std::optional<DetailArticleModel> devices;
    beginAdding();
    try {
        devices = co_await providers().load(articleDetailProvider, product);
    } catch (const std::exception&) {
        if (isShown()) showToast(context(), {.title = "Les appareils n’ont pas pu être chargés.", .isFailure = true});
    }
    if (!isShown()) devices.reset();
    co_return std::optional<DetailArticleModel>{std::move(devices)};
}

void SaleFormState::beginAdding() { ++beingAdded_; }

void SaleFormState::endAdding(bool isAdded) {
    --beingAdded_;
    if (!isAdded) isCheckoutWaiting_ = isRecordWaiting_ = false;  // the user has to see first why it was refused
    if (beingAdded_ == 0 && std::exchange(isCheckoutWaiting_, false)) checkOutWhenReady();
    if (beingAdded_ == 0 && isRecordWaiting_) record();
    rebuild();
}

Task<void> SaleFormState::addFromGrid(ProduitModel product) {
    const QString added = formatProductLabel(product) + " ajouté à la vente.";  // the keyboard stays in the grid
    if (!product.suiviImei) {
        addToBasket([&](auto& lines, auto& prices) { addUntrackedProduct(lines, product, prices); });
        co_return sayNow(context(), added);
    }
    const auto devices = co_await devicesOf(product.id);
    bool isAdded = false;
    if (devices)
        addToBasket([&](auto& lines, auto& prices) { isAdded = addTrackedProductFromGrid(lines, *devices, prices); });
    endAdding(isAdded);
    if (!devices) co_return;
    if (!isAdded) co_return showToast(context(), {.title = allAreSold(product), .isFailure = true});
    sayNow(context(), added);
    askForNumberOf(product.id);
}

void SaleFormState::pickFromStock(const ArticleStockModel& article) { start(pickNow(article)); }

Task<void> SaleFormState::pickNow(ArticleStockModel article) {
    if (!article.produit) co_return;
    const ProduitModel product = *article.produit;
    if (!product.suiviImei) co_return co_await addFromGrid(product);
    const auto devices = co_await devicesOf(product.id);
    endAdding(devices.has_value());
    if (!devices) co_return;
    const std::vector<AppareilModel> free = freeDevices(*devices, draft_.lines);
    if (free.empty()) {
        bool isAdded = false;
        addToBasket([&](auto& lines, auto& prices) { isAdded = addWaivedUnit(lines, *devices, prices); });
        if (!isAdded) showToast(context(), {.title = allAreSold(product), .isFailure = true});
        co_return;
    }
    const auto picked = co_await openDevicePicker(context(), formatProductLabel(product), free);
    if (picked && isShown())
        addToBasket([&](auto& lines, auto& prices) { addPickedDevices(lines, product, *picked, prices); });
}

void SaleFormState::addScanned(const StockDeviceMatch& device) {
    typedPhones_[device.numeroImei] = {.inStock = device};
    addToBasket([&](auto& lines, auto& prices) { addScannedDevice(lines, device, prices); });
}

void SaleFormState::addByHand(const QString& number) {
    LineToEdit edit{.number = number};
    if (number.isEmpty()) edit.onPickFromStock = [this](const auto& article) { pickFromStock(article); };
    start(addEdited(std::move(edit)));
}

Task<void> SaleFormState::addEdited(LineToEdit edit) {
    edit.numbersInSale = numbersIn(draft_.lines);
    if (const auto& sale = view().start.corrected) edit.replacedNumbers = numbersIn(linesOf(*sale));
    const auto line = co_await openSaleLineEditor(context(), edit);
    if (line && isShown()) addToBasket([&](auto& lines, auto& prices) { addLine(lines, *line, prices); });
}

void SaleFormState::edit(const SaleLine& line) { start(editNow(line)); }

Task<void> SaleFormState::editNow(SaleLine line) {
    const BasketLine* before = lineOf(line);
    if (!before) co_return;
    LineToEdit edit{.line = *before, .numbersInSale = numbersIn(draft_.lines)};
    for (const QString& number : before->imeis) edit.numbersInSale.removeAll(number);
    if (const auto& sale = view().start.corrected) edit.replacedNumbers = numbersIn(linesOf(*sale));
    const auto changed = co_await openSaleLineEditor(context(), edit);
    BasketLine* place = lineOf(line);
    if (!changed || !place || !isShown()) co_return;
    const auto warranty = place->warranty;  // the editor doesn't know the warranty
    *place = *changed;
    place->warranty = warranty;
    edited();
}

void SaleFormState::remove(const SaleLine& line) {
    const auto place = std::ranges::find(lines_, line) - lines_.begin();
    if (place == std::ssize(lines_)) return;
    lines_.erase(lines_.begin() + place);
    draft_.lines.erase(draft_.lines.begin() + place);
    if (lines_.empty() && !isCorrection()) {  // discount, payment and exchange were agreed on for these goods only
        draft_ = {.client = draft_.client};
        forgetAmounts();
    }
    edited();
}

void SaleFormState::setQuantity(const SaleLine& line, qint64 quantity) {
    BasketLine* changed = lineOf(line);
    if (!changed || quantity < 1) return;
    changed->quantity = quantity;
    if (changed->product.suiviImei) changed->imeis = changed->imeis.mid(0, quantity);
    edited();
}

void SaleFormState::setWarranty(const SaleLine& line, const std::optional<LineWarranty>& warranty) {
    if (BasketLine* warranted = lineOf(line)) warranted->warranty = warranty;
    edited();
}

void SaleFormState::toggle(const SaleLine& line, bool isOpen) {
    line->isOpen = isOpen;
    rebuild();
}

void SaleFormState::priceTyped(const SaleLine& line) {
    if (BasketLine* priced = lineOf(line)) priced->unitPrice = typedNumber(line->price.text()).value_or(0);
    edited();
}

void SaleFormState::numbersTyped(const SaleLine& line) {
    if (BasketLine* named = lineOf(line)) {
        named->imeis = typedNumbers(*line);
        lookUpTyped(*named);
    }
    edited();
}

// Looks the typed numbers up while the user goes on, so that refusals are known at the checkout.
void SaleFormState::lookUpTyped(const BasketLine& line) {
    if (line.offStock || isCorrection()) return;
    for (const QString& number : line.imeis)
        if (isValidImei(number) && !typedPhones_.contains(number)) start(lookUp(number));
}

Task<void> SaleFormState::lookUp(QString number) {
    typedPhones_[number] = {};
    beginAdding();
    try {
        const PhoneForSale phone = co_await findPhoneForSale(providers(), number);
        if (isShown()) typedPhones_[number] = phone;
    } catch (const std::exception&) {  // a failed look-up doesn't hold up the sale
    }
    if (isShown()) endAdding(true);
}

void SaleFormState::scan(const QString& number) {
    if (!isBusy()) return onScan ? onScan(number) : addByHand(number);
    scannedMeanwhile_ += number;
    scannedNumber.setText(number);
}

bool SaleFormState::takeScansMeanwhile() {
    if (!onScan) refuseScansMeanwhile();
    const QStringList numbers = std::exchange(scannedMeanwhile_, {});
    for (const QString& number : numbers) scan(number);
    return !numbers.isEmpty();
}

void SaleFormState::refuseScansMeanwhile() {
    const QStringList numbers = std::exchange(scannedMeanwhile_, {});
    if (numbers.isEmpty()) return;
    scannedNumber.setText({});
    showToast(context(), {.title = "Scanné pendant l’enregistrement, à scanner de nouveau :",
                          .description = numbers.join(", "),
                          .isFailure = true});
}

bool SaleFormState::nameUnnumbered(const QString& number) {
    bool isNamed = false;
    addToBasket([&](auto& lines, auto&) { isNamed = nameUnnumberedUnit(lines, number); });
    return isNamed;
}

// Of many phones, only the refused one has to be looked at.
bool SaleFormState::askForNumberIn(const QString& refusal) {
    for (const SaleLine& line : lines_)
        for (const TextControl& field : line->numbers)
            if (!field.text().isEmpty() && refusal.contains(field.text())) return ask(*line, &field), true;
    return false;
}

// Gives the keyboard to the first field whose price or number is missing.
void SaleFormState::askForMissing() {
    for (size_t i = 0; i < lines_.size(); ++i) {
        const BasketLine& line = draft_.lines[i];
        const bool needsPrice = !draft_.deal && line.unitPrice < 1;
        if (needsPrice) return ask(*lines_[i], &lines_[i]->price);
        if (isNumberMissing(line)) return askForNumber(*lines_[i]);
    }
}

void SaleFormState::askForNumberOf(qint64 product) {
    for (size_t i = 0; i < lines_.size(); ++i)
        if (draft_.lines[i].product.id == product && isNumberMissing(draft_.lines[i])) return askForNumber(*lines_[i]);
}

namespace {

void revealFocused() {
    QWidget* focused = QApplication::focusWidget();
    if (const Part* part = focused ? partShowing(*focused) : nullptr) reveal(*part);
}

}  // namespace

void SaleFormState::askForNumber(LineFields& line) {
    const auto empty =
        std::ranges::find_if(line.numbers, [](const TextControl& field) { return field.text().isEmpty(); });
    ask(line, empty == line.numbers.end() ? nullptr : &*empty);
}

void SaleFormState::ask(LineFields& line, const TextControl* field) {
    line.isOpen = true;
    if (field) field->focus();
    rebuild();
    // The field may have had the keyboard already while it was out of sight, and the alert at the foot, which comes
    // into sight with this frame, would take it out again.
    afterFrame([this] { afterFrame(revealFocused); });
}

// --- What else belongs to it

void SaleFormState::chooseClient() { start(chooseClientNow()); }

Task<void> SaleFormState::chooseClientNow() {
    const auto client = co_await openSaleClientPicker(context());
    if (!client || !isShown() || isBusy()) co_return;
    draft_.client = *client;
    edited();
}

void SaleFormState::forgetClient() {
    draft_.client.reset();
    edited();
}

void SaleFormState::editTradeIn() { start(editTradeInNow()); }

Task<void> SaleFormState::editTradeInNow() {
    const auto deal = co_await openTradeInEditor(context(), saleFormTotals(draft_).total(), draft_.deal);
    if (!deal || !isShown() || isBusy()) co_return;
    draft_.deal = *deal;
    edited();
}

void SaleFormState::removeTradeIn(int index) {
    if (!draft_.deal) return;
    std::vector<TradeInPhone>& phones = draft_.deal->phones;
    phones.erase(phones.begin() + index);
    if (phones.empty()) draft_.deal.reset();
    edited();
}

void SaleFormState::removeDeal() {
    draft_.deal.reset();
    edited();
}

void SaleFormState::amountsTyped() {
    if (amountPaid.text() != draft_.amountPaid) isPaymentTyped_ = true;
    edited();
}

void SaleFormState::setDiscountInPercent(bool isInPercent) {
    if (isInPercent == draft_.isDiscountInPercent) return;
    const QString whole = QString{discount.text()}.remove('.').section(',', 0, 0);
    discount.setText(isInPercent ? whole : groupDigitsWithDots(whole));
    draft_.isDiscountInPercent = isInPercent;
    amountsTyped();
}

void SaleFormState::setTax(bool hasTax) {
    draft_.hasTax = hasTax;
    edited();
}

void SaleFormState::setMethod(ModePaiement method) {
    draft_.method = method;
    edited();
}

// --- Its end

void SaleFormState::checkOut() {
    if (isCheckoutWaiting_ && beingAdded_ == 0) return;  // the checkout is under way
    for (const auto& [number, phone] : typedPhones_)
        if (!phone.refusal.isEmpty()) start(lookUp(number));  // the phone may be back in stock by now
    checkOutWhenReady();
}

void SaleFormState::checkOutWhenReady() {
    isCheckoutWaiting_ = beingAdded_ > 0;
    rebuild();
    if (!isCheckoutWaiting_) start(checkOutNow());
}

Task<void> SaleFormState::checkOutNow() {
    if (draft_.lines.empty() || isBusy()) co_return;
    if (refuses(checkoutRefusal(draft_)) || refuses(refusalOfTyped(draft_.lines, typedPhones_))) co_return;
    isCheckoutWaiting_ = true;
    const QString missing = co_await missingPieces(providers(), draft_.lines);
    if (!isShown() || !std::exchange(isCheckoutWaiting_, false) || isBusy()) co_return;
    if (beingAdded_ > 0) co_return checkOutWhenReady();  // something more was scanned while the stock was checked
    if (refuses(missing)) co_return;
    start(prepareSale(providers()), "Vente non préparée : ");
    const qint64 due = amountDueNow(draft_);
    const auto choice = co_await openPaymentSheet(context(), due, draft_.client.has_value(), lastPayment_);
    if (!choice || !isShown()) co_return;
    draft_.method = choice->method;
    amountPaid.setNumber(choice->part);
    changed();
    co_await recordNow();
}

void SaleFormState::record() {
    isRecordWaiting_ = beingAdded_ > 0;  // the scans that are still looked up belong to the sale
    if (!isRecordWaiting_) start(recordNow());
}

bool SaleFormState::refuses(const QString& refusal) {
    error_ = refusal;
    rebuild();
    if (refusal.isEmpty()) return false;
    if (!askForNumberIn(refusal)) askForMissing();
    return true;
}

Task<bool> SaleFormState::confirmCorrection() {
    return showConfirmDialog(context(), {.title = "Modifier la vente ?",
                                         .message = "La vente " + view().start.corrected->numero +
                                                    " sera remplacée par une nouvelle, avec un nouveau numéro.",
                                         .confirmLabel = "Modifier"});
}

Task<void> SaleFormState::recordNow() {
    if (draft_.lines.empty() || isBusy()) co_return;
    inferMissingPrice(draft_);
    changed();
    if (refuses(saleRefusal(draft_))) co_return;
    if (isCorrection() && !co_await confirmCorrection()) co_return;
    if (!isShown() || isBusy()) co_return;

    const NewSale sale{saleRequest(draft_), view().start.corrected, begun_};
    const auto sold = co_await form_.save([this, sale] { return recorded(providers(), sale); });
    if (!isShown()) co_return;
    if (sold) co_return co_await finish(*sold);
    refuseScansMeanwhile();
    if (isUppermost(context()))
        askForNumberIn(form_.allErrors());
    else
        showToast(context(),
                  {.title = "La vente n’a pas été enregistrée.", .description = form_.allErrors(), .isFailure = true});
}

Task<void> SaleFormState::finish(VenteModel sale) {
    const auto phones = draft_.deal && !isCorrection() ? draft_.deal->phones : std::vector<TradeInPhone>{};
    isRecorded_ = true;  // the same sale must never be recorded again
    rebuild();
    for (const TradeInPhone& phone : phones) {
        co_await openTradeInStockEntry(context(), phone);
        if (!isShown()) co_return;
    }
    showToast(context(), {isCorrection() ? "Vente modifiée : " + sale.numero + "."
                                         : "Vente enregistrée : stock sorti, marge calculée."});
    begin();
    changed();
    scannedNumber.focus();
    view().onRecorded(*this, sale);
}
