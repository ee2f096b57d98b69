/*
 * Keeps one open sale from its first line until it is recorded. What the user changes goes through
 * changeDraft, after which showDraft brings the text fields in line and rebuilds; typed() goes the
 * other way and reads the fields into the draft. Look-ups run as coroutines beside the typing, and
 * those that hold a PendingInput keep the end of the sale waiting in whenAllIsKnown. checkOut
 * checks the goods and asks for the money, record skips that step, and both end in recordNow.
 * finishSale then begins an empty draft before it opens what is left to do for the old one.
 */
#include "app/shop/counter/sale_form_state.h"

#include <QApplication>
#include <QScopeGuard>

#include "app/core/lost_write_search.h"
#include "app/kit/adaptive_sheet.h"
#include "app/kit/device_number.h"
#include "app/kit/input_filters.h"
#include "app/kit/screen.h"
#include "app/kit/text_fields.h"
#include "app/shop/counter/sale_client_picker.h"
#include "app/shop/counter/trade_in.h"
#include "app/shop/parts/device_selection.h"
#include "app/shop/services/payments.h"
#include "engine/views/spoken.h"
#include "engine/views/stage.h"

namespace {

// Empty fields are skipped, so positions in the result needn't match those of the fields: "A", "",
// "B" gives two numbers.
QStringList typedNumbers(const LineFields& fields) {
    QStringList numbers;
    for (const TextControl& field : fields.numbers)
        if (const QString number = normalizeDeviceIdentifier(field.text()); !number.isEmpty()) numbers += number;
    return numbers;
}

// A field that already means the same value keeps its text as it was typed.
void fillFields(const BasketLine& line, LineFields& fields) {
    // A price of 1500 typed without a dot is left alone while the line says 1500; only another
    // value rewrites the field. An empty field counts as 0, so it fits a line without a price.
    if (typedNumber(fields.price.text()).value_or(0) != line.unitPrice)
        fields.price.setText(line.unitPrice < 1 ? "" : groupDigitsWithDots(QString::number(line.unitPrice)));
    if (!line.product.suiviImei) return;
    constexpr qint64 emptyOnes = 10;  // further fields appear as these are filled
    // For 50 units with 3 numbers, min(50, 3 + 10) gives 13 fields; for 2 units there are 2.
    // Surplus fields are cut first, and new ones start with the number at their position.
    const qint64 count = std::min(line.quantity, line.imeis.size() + emptyOnes);
    fields.numbers.resize(std::min<size_t>(fields.numbers.size(), count));
    while (std::ssize(fields.numbers) < count)
        fields.numbers.emplace_back(line.imeis.value(qsizetype(fields.numbers.size())));
    // Gaps are kept as long as the numbers and their order agree: with the one number A, the
    // fields "" and "A" stay as they are. Otherwise all are filled from the front and the gaps
    // move to the end.
    if (typedNumbers(fields) == line.imeis) return;
    for (size_t i = 0; i < fields.numbers.size(); ++i) fields.numbers[i].setText(line.imeis.value(qsizetype(i)));
}

void updateText(const QString& text, const TextControl& field) {
    if (field.text() != text) field.setText(text);
}

void read(const LineFields& fields, BasketLine& line) {
    const qint64 price = typedNumber(fields.price.text()).value_or(0);
    // Compared before the new price is stored, or the change would go unseen. Once set, the mark
    // stays, even if the old price is typed again.
    line.isPriceTyped |= line.unitPrice != price;
    line.unitPrice = price;
    if (line.product.suiviImei) line.imeis = typedNumbers(fields);
}

bool isNumberMissing(const BasketLine& line) {
    // A line of 3 units with 2 numbers lacks one. Off-stock lines and products that aren't tracked
    // by number never do.
    return line.product.suiviImei && !line.offStock && line.imeis.size() < line.quantity;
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

void SaleFormState::opened() {
    const SaleFormStart& start = view().start;
    // A correction takes its client from the old sale, and the one in start is then ignored. The
    // lines in start are added in both cases.
    SaleDraft draft = start.corrected ? correctionOf(*start.corrected) : SaleDraft{.client = start.client};
    for (const BasketLine& line : start.lines) addLine(draft.lines, line, usualPrices(providers()));
    beginSale(std::move(draft));
    // A correction keeps the prices it was sold at, so the usual ones aren't fetched here; add()
    // fetches them if a line without a price turns up.
    if (!isCorrection()) this->start(learnPrices(), "Prix inconnus : ");
    seekMethod();
    // The editor opens over the form and therefore waits for a frame. It opens only when a price
    // was handed over; a number alone isn't enough.
    if (start.unitPrice)
        afterFrame(
            [this] { this->start(editLine({.number = view().start.number, .unitPrice = view().start.unitPrice})); });
}

View SaleFormState::build(Context& context) {
    // Watched here so that the form is rebuilt when the search for a lost sale starts or ends;
    // isLookedFor only reads the value.
    context.watch(soughtRecordProvider);
    return view().look(*this);
}

bool SaleFormState::isLookedFor() const {
    return isBusy() && providers().read(soughtRecordProvider).contains("/ventes");
}

// Once the stock is loaded, every article that is added gets its usual price at once.
Task<void> SaleFormState::learnPrices() {
    co_await providers().load(stockToSellProvider);
    // The wait may outlast the form, and a sale that is being sent must keep its prices.
    if (!isShown() || isBusy()) co_return;
    const UsualPrices prices = usualPrices(providers());
    // Changes the draft directly, without changeDraft: a price that was looked up is no entry by
    // the user and leaves the errors standing.
    for (BasketLine& line : draft_.lines) giveUsualPrice(line, prices);
    showDraft();
}

void SaleFormState::seekMethod() {
    // Only a correction can be without a method, which is why learnMethod may dereference the
    // corrected sale. A search that is under way isn't started twice.
    if (!draft_.method && !soughtMethod_) start(learnMethod(), "Mode de paiement inconnu : ");
}

// The payment of an old sale stands far down the journal. A user who knows how it was paid needn't wait.
Task<void> SaleFormState::learnMethod() {
    // While this is held, recording waits for the answer. changeDraft lets go of it as soon as the
    // user has chosen a method, and the guard below does so on every way out, failures included.
    soughtMethod_ = form_.pendingAddition();
    const auto isOver = qScopeGuard([this] { soughtMethod_.reset(); });
    const auto payment = co_await paymentAtSale(providers(), *view().start.corrected);
    // A method chosen during the wait takes precedence over the one that was found.
    if (!payment || draft_.method || isBusy() || !isShown()) co_return;
    const ModePaiement method = paymentMethodOf(payment->mode);
    // Turned back into its code, the method has to give the same text; otherwise it isn't the one
    // that the journal names, and the choice is left to the user.
    if (codeOf(method) != payment->mode) co_return;  // one that only the service takes
    draft_.method = method;
    form_.forgetErrors();
}

// Whatever belongs to a single sale is reset here, so new state of that kind has to be cleared
// here too. lastKey_ goes on counting, so that a line of the next sale never gets the key of an
// earlier one. showDraft comes last, when the old fields are gone.
void SaleFormState::beginSale(SaleDraft draft) {
    draft_ = std::move(draft);
    fields_.clear();
    typedPhones_.clear();
    refusedNumber_.clear();
    phones.beginSale();
    form_.beginAnew();
    begun_ = now();
    showDraft();
}

// --- What is typed

void SaleFormState::showDraft() {
    // The payment sheet's choice is remembered while the basket lasts; an emptied one starts over.
    if (draft_.lines.empty()) lastPayment_ = std::make_shared<PaymentChoice>();
    for (BasketLine& line : draft_.lines) {
        // 0 marks a line without a key. It gets one before its fields are asked for, and keeps it,
        // so that later changes find the line again.
        if (!line.key) line.key = ++lastKey_;
        fillFields(line, fieldsOf(line));
    }
    if (draft_.deal)
        for (TradeInPhone& phone : draft_.deal->phones)
            if (!phone.key) phone.key = ++lastKey_;
    // Has to run before the fields are brought in line, because it may change the amount paid.
    keepPayment(draft_);
    updateText(draft_.discount, discount);
    updateText(draft_.amountPaid, amountPaid);
    rebuild();
}

// While the sale is being sent, changes are dropped and the callback isn't run. Otherwise it runs
// before this returns, so callers may capture their locals by reference and read results from them
// afterwards.
void SaleFormState::changeDraft(const std::function<void(SaleDraft&)>& how) {
    if (isBusy()) return;
    how(draft_);
    if (draft_.method) soughtMethod_.reset();
    // A change makes earlier errors out of date, but the refusal for want of a client stays as
    // long as needsClient() holds.
    if (!needsClient()) form_.forgetErrors();
    noteEntry(context());
    showDraft();
}

void SaleFormState::changeLine(const BasketLine& line, const std::function<void(BasketLine&)>& how) {
    changeDraft([&](SaleDraft& draft) {
        // The caller's line may be a copy from an earlier build, so the current one is looked up
        // by its key. If it has gone meanwhile, nothing is changed.
        const auto changed = std::ranges::find(draft.lines, line.key, &BasketLine::key);
        if (changed != draft.lines.end()) how(*changed);
    });
}

void SaleFormState::remove(const BasketLine& line) {
    // Only the key is kept, since the line itself may be gone or replaced while the question is
    // open.
    const auto remove = [this, key = line.key] { changeDraft([key](SaleDraft& draft) { removeLine(draft, key); }); };
    // One line of several goes at once. The last one empties the basket, which is asked about when
    // it holds more than one unit.
    draft_.lines.size() > 1 ? remove() : start(emptyBasket(remove));
}

void SaleFormState::remove(const TradeInPhone& phone) {
    changeDraft([&](SaleDraft& draft) { removeTradeIn(draft, phone.key); });
}

// Numbers are looked up while the user goes on, so that refusals are known at the checkout.
void SaleFormState::typed() {
    // Taken before the fields are read, so that only numbers which this keystroke completed are
    // looked up.
    const QStringList known = numbersIn(draft_.lines);
    changeDraft([this](SaleDraft& draft) {
        for (BasketLine& line : draft.lines) read(fieldsOf(line), line);
        draft.isPaymentTyped |= amountPaid.text() != draft.amountPaid;
        draft.discount = discount.text();
        draft.amountPaid = amountPaid.text();
    });
    if (isCorrection()) return;
    // Half-typed numbers aren't valid yet and cause no request. Off-stock phones aren't expected
    // in stock, so they are left out.
    for (const BasketLine& line : draft_.lines)
        for (const QString& number : line.imeis)
            if (!line.offStock && isValidImei(number) && !known.contains(number)) start(lookUpTyped(number));
}

Task<void> SaleFormState::lookUpTyped(QString number) {
    const PendingInput phones = form_.pendingAddition();
    // The empty entry carries no refusal. If the look-up fails it stays like that, and the
    // checkout isn't held up by it.
    typedPhones_[number] = {};
    try {
        const PhoneForSale phone = co_await findPhoneForSale(providers(), number);
        typedPhones_[number] = phone;
        // Among several, its field stays where the next numbers are being typed.
        const auto isAlone = [&number](const BasketLine& line) {
            return line.quantity == 1 && line.imeis.contains(number);
        };
        if (phone.inStock && isShown() && std::ranges::any_of(draft_.lines, isAlone))
            add([&phone](auto& lines, auto& prices) { giveOwnPrice(lines, *phone.inStock, prices); });
    } catch (const std::exception&) {  // a failed look-up doesn't hold up the sale
    }
}

void SaleFormState::toggle(const BasketLine& line, bool isOpen) {
    fieldsOf(line).isOpen = isOpen;
    rebuild();
}

void SaleFormState::setDiscountInPercent(bool isInPercent) {
    if (isInPercent == draft_.isDiscountInPercent) return;
    // "1.500,50" becomes "1500": dots go first, then everything from the comma on. The number is
    // kept and only its unit changes, so 12,5 percent turns into an amount of 12.
    const QString whole = QString{discount.text()}.remove('.').section(',', 0, 0);
    changeDraft([&](SaleDraft& draft) {
        draft.discount = isInPercent ? whole : groupDigitsWithDots(whole);
        draft.isDiscountInPercent = isInPercent;
    });
}

void SaleFormState::clear() {
    // The choice between percent and amount outlives the basket; the client, the exchange and the
    // payment don't. The new draft is built from the old one before it takes its place.
    start(emptyBasket([this] { beginSale({.isDiscountInPercent = draft_.isDiscountInPercent}); }));
}

Task<void> SaleFormState::emptyBasket(std::function<void()> how) {
    const bool isWorth = unitCount(draft_.lines) > 1;  // being asked for
    if ((!isWorth || co_await showConfirmDialog(context(), giveUpQuestion(form_.isInDoubt()))) && isShown()) how();
}

// --- What is added

static void revealFocused() {
    QWidget* focused = QApplication::focusWidget();
    if (const Part* part = focused ? partShowing(*focused) : nullptr) reveal(*part);
}

void SaleFormState::add(const std::function<void(BasketLines&, const UsualPrices&)>& how) {
    changeDraft([&](SaleDraft& draft) { how(draft.lines, usualPrices(providers())); });
    afterFrame(revealFocused);  // the new line may have pushed it out of sight
    const auto hasNoPrice = [](const BasketLine& line) { return line.unitPrice < 1; };
    // A new sale has already asked for the prices when it was opened; a correction does so only
    // now that it needs one.
    if (isCorrection() && std::ranges::any_of(draft_.lines, hasNoPrice)) start(learnPrices(), "Prix inconnus : ");
}

Task<std::optional<DetailArticleModel>> SaleFormState::devicesOf(qint64 product) {
    std::optional<DetailArticleModel> devices;
    try {
        devices = co_await providers().load(articleDetailProvider, product);
    } catch (const std::exception&) {
        // An end that was waiting for these devices must not go on without them, so it is dropped
        // and the user has to ask for it again.
        form_.dropPostponed();
        if (isShown()) showToast(context(), {.title = "Les appareils n’ont pas pu être chargés.", .isFailure = true});
    }
    // With this, an empty result covers both a failed load and a closed form, and callers need a
    // single check.
    if (!isShown()) devices.reset();
    co_return devices;
}

Task<void> SaleFormState::addFromGrid(ProduitModel product) {
    // The focus stays in the grid, unless something is missing.
    const QString added = formatProductLabel(product) + " ajouté à la vente.";
    if (!product.suiviImei) {
        add([&](auto& lines, auto& prices) { addUntrackedProduct(lines, product, prices); });
        announce(context(), added);
        co_return askForMissing(product.id);
    }
    // Held until the device is in the sale, so that a checkout asked for meanwhile includes it.
    const PendingInput phones = form_.pendingAddition();
    const auto devices = co_await devicesOf(product.id);
    if (!devices) co_return;
    bool isAdded = false;
    add([&](auto& lines, auto& prices) { isAdded = addTrackedProductFromGrid(lines, *devices, prices); });
    if (!isAdded) co_return refuseMore(product);
    announce(context(), added);
    askForMissing(product.id);
}

void SaleFormState::refuseMore(const ProduitModel& product) {
    form_.dropPostponed();
    const bool isInSale =
        std::ranges::any_of(draft_.lines, [&product](const BasketLine& line) { return line.product.id == product.id; });
    const QString label = formatProductLabel(product);
    showToast(context(), {.title = isInSale ? "Tous les " + label + " en stock sont déjà dans la vente."
                                            : label + " : il n’y en a plus en stock.",
                          .isFailure = true});
    noteShopDataChange(providers());  // somebody else may have sold them, and the stock in sight is older
    noteChanged(providers(), {product});
}

void SaleFormState::pickFromStock(const ArticleStockModel& article) { start(pickNow(article)); }

Task<void> SaleFormState::pickNow(ArticleStockModel article) {
    if (!article.produit) co_return;
    const ProduitModel product = *article.produit;
    if (!product.suiviImei) co_return co_await addFromGrid(product);
    const PendingInput phones = form_.pendingAddition();
    const auto devices = co_await devicesOf(product.id);
    if (!devices) co_return;
    const std::vector<AppareilModel> free = freeDevices(*devices, draft_.lines);
    // Without a free device to choose, addWaivedUnit gets its try before the user is told that
    // there are no more.
    if (free.empty()) {
        bool isAdded = false;
        add([&](auto& lines, auto& prices) { isAdded = addWaivedUnit(lines, *devices, prices); });
        if (!isAdded) refuseMore(product);
        co_return;
    }
    const auto picked = co_await openDevicePicker(context(), formatProductLabel(product), free);
    if (!isShown()) co_return;
    // Closing the picker also gives up an end that was waiting for the choice.
    if (!picked) co_return form_.dropPostponed();
    add([&](auto& lines, auto& prices) { addPickedDevices(lines, product, *picked, prices); });
}

void SaleFormState::addByHand(const QString& number) {
    LineToEdit edit{.number = number};
    if (number.isEmpty()) edit.onPickFromStock = [this](const auto& article) { pickFromStock(article); };
    start(editLine(std::move(edit)));
}

bool SaleFormState::showInStock(const QString& name) {
    // Text without a letter is taken for a number, not a name. The answer false leaves it to the
    // caller, and then nothing in the form has changed.
    const bool isName = std::ranges::any_of(name, [](QChar each) { return each.isLetter(); });
    const StockToSell& stock = providers().read(stockInHandProvider);
    if (!isName || articlesMatching(name, {}, stock.articles).empty()) return false;
    stockSearch.setText(name.trimmed());
    stockSearch.focus();
    rebuild();
    return true;
}

void SaleFormState::edit(const BasketLine& line) { start(editLine({.line = line})); }

// A phone that was looked up while its line was edited isn't lost with what the line was before.
static BasketLine withScannedMeanwhile(BasketLine edited, const BasketLine& before, const BasketLine& now) {
    // Say the line had A, the editor returns B, and C was scanned meanwhile: now holds A and C. A
    // was there before and was edited away, so only C is added. That makes two numbers, and a
    // quantity of 1 rises to 2.
    for (const QString& number : now.imeis)
        if (!before.imeis.contains(number) && !edited.imeis.contains(number)) edited.imeis += number;
    edited.quantity = std::max<qint64>(edited.quantity, edited.imeis.size());
    return edited;
}

Task<void> SaleFormState::editLine(LineToEdit edit) {
    edit.numbersInSale = numbersIn(draft_.lines);
    edit.isExchanged = draft_.deal.has_value();
    // The numbers of the line being edited mustn't count as taken by another line.
    if (edit.line)
        for (const QString& number : edit.line->imeis) edit.numbersInSale.removeAll(number);
    // Phones of the sale being replaced are named separately, as they still belong to it until the
    // correction is recorded.
    if (const auto& sale = draft_.corrected) edit.replacedNumbers = numbersIn(linesOf(*sale));
    const auto line = co_await openSaleLineEditor(context(), edit);
    if (!line || !isShown()) co_return;
    if (edit.line)
        changeLine(*edit.line, [&](BasketLine& now) { now = withScannedMeanwhile(*line, *edit.line, now); });
    else
        add([&](auto& lines, auto& prices) { addLine(lines, *line, prices); });
}

void SaleFormState::chooseClient() { start(chooseClientNow()); }

Task<void> SaleFormState::chooseClientNow() {
    const auto client = co_await openSaleClientPicker(context());
    if (client && isShown()) changeDraft([&](SaleDraft& draft) { draft.client = *client; });
}

void SaleFormState::editTradeIn() { start(editTradeInNow()); }

Task<void> SaleFormState::editTradeInNow() {
    const TradeInStart start{.total = saleFormTotals(draft_).total(),
                             .deal = draft_.deal,
                             .isOpenAgain = isExchangeOpen(draft_),
                             .numbersInSale = numbersIn(draft_.lines),
                             .corrected = draft_.corrected && draft_.corrected->exchanged() > 0
                                              ? draft_.corrected->saleDate()
                                              : std::nullopt};
    const auto deal = co_await openTradeInEditor(context(), start);
    // agreeOn is used instead of setting the deal, because it also ties the agreement to the
    // present goods; isExchangeOpen asks again once they differ.
    if (deal && isShown()) changeDraft([&](SaleDraft& draft) { agreeOn(draft, *deal); });
}

// Asks again what the client adds when the goods are others by now.
Task<bool> SaleFormState::agreeOnExchange() {
    if (isExchangeOpen(draft_)) co_await editTradeInNow();
    // False when the editor was closed without an agreement, which stops the end of the sale.
    co_return isShown() && !isExchangeOpen(draft_);
}

// --- Phones by their number

std::optional<StockDeviceMatch> SaleFormState::ownPhone(const QString& number) const {
    // Gives a phone of the corrected sale back with the price it was sold at.
    for (const BasketLine& line : draft_.corrected ? linesOf(*draft_.corrected) : BasketLines{})
        if (!line.offStock && line.imeis.contains(number))
            return StockDeviceMatch{number, line.product, line.unitPrice};
    return std::nullopt;
}

void SaleFormState::addScanned(const StockDeviceMatch& device) {
    typedPhones_[device.numeroImei] = {.inStock = device};
    // Taken out and cleared in one step, so a refused number is replaced once only. With A and B
    // in a line and B refused, scanning C of the same product leaves A and C.
    const QString refused = std::exchange(refusedNumber_, {});
    add([&](auto& lines, auto& prices) {
        // The client gets this one instead.
        for (BasketLine& line : lines)
            if (line.product.id == device.produit.id && line.imeis.removeOne(refused)) break;
        addScannedDevice(lines, device, prices);
    });
}

bool SaleFormState::nameUnnumbered(const QString& number) {
    const auto isAsked = [this](const BasketLine& line) {
        return std::ranges::any_of(fieldsOf(line).numbers, &TextControl::hasFocus);
    };
    const auto asked = std::ranges::find_if(draft_.lines, isAsked);
    // The line whose number field has the focus is preferred; 0 means that none is.
    const quint64 line = asked == draft_.lines.end() ? 0 : asked->key;
    bool isNamed = false;
    add([&](auto& lines, auto&) { isNamed = nameUnnumberedUnit(lines, number, line); });
    return isNamed;
}

// --- What is missing

// Of many phones, only the refused one has to be looked at.
bool SaleFormState::askForNumberIn(const QString& refusal) {
    for (const BasketLine& line : draft_.lines)
        for (const TextControl& field : fieldsOf(line).numbers)
            if (!field.text().isEmpty() && refusal.contains(field.text())) {
                // Remembered so that the next scan of the same product can take its place in
                // addScanned.
                refusedNumber_ = normalizeDeviceIdentifier(field.text());
                return askFor(line, &field), true;
            }
    return false;
}

// Gives the focus to the first field whose price or number is missing.
void SaleFormState::askForMissing(std::optional<qint64> product) {
    for (const BasketLine& line : draft_.lines) {
        // Without a product, the line is compared with itself and none is skipped.
        if (product.value_or(line.product.id) != line.product.id) continue;
        // A price is asked for before a number, and not at all in an exchange.
        const bool needsPrice = !draft_.deal && line.unitPrice < 1;
        if (needsPrice) return askFor(line, &fieldsOf(line).price);
        if (isNumberMissing(line)) return askForNumber(line);
    }
}

bool SaleFormState::askForPriceOf(const QString& number) {
    for (const BasketLine& line : draft_.lines) {
        const bool isMissing = !draft_.deal && line.unitPrice < 1 && line.imeis.contains(number);
        if (isMissing) return askFor(line, &fieldsOf(line).price), true;
    }
    return false;
}

void SaleFormState::askForNumber(const BasketLine& line) {
    const auto& numbers = fieldsOf(line).numbers;
    const auto empty = std::ranges::find_if(numbers, [](const TextControl& field) { return field.text().isEmpty(); });
    askFor(line, empty == numbers.end() ? nullptr : &*empty);
}

// The line is opened first, since its fields may be folded away. The field is copied for the later
// frames, because the pointer leads into a vector that fillFields may resize before then.
void SaleFormState::askFor(const BasketLine& line, const TextControl* field) {
    toggle(line, true);
    if (!field) return;
    field->focus();
    // The field may have had the focus already while it was out of sight, and the alert at the foot, which comes
    // into sight with this frame, would take it out again. Where the field isn't shown, the alert has to stay in sight.
    afterFrame([this, asked = *field] { afterFrame([asked] { asked.hasFocus() ? revealFocused() : void(); }); });
}

bool SaleFormState::refuses(const QString& refusal) {
    // What was refused before is forgotten even if this check finds nothing, so an outdated error
    // can't stay behind.
    form_.forgetErrors();
    refusedNumber_.clear();
    if (refusal.isEmpty()) return false;
    form_.refuse(std::make_exception_ptr(ApiException{refusal}));
    // The focus goes where the refusal can be mended: to the client, else to a phone that it
    // names, else to the first line with something missing.
    if (needsClient())
        giveFocus(*clientCard);
    else if (!askForNumberIn(refusal))
        askForMissing();
    return true;
}

// --- Its end

// A number that was typed without Enter belongs to the sale, too.
void SaleFormState::completeThen(const std::function<void()>& how) {
    if (!isEnding() && phones.completeTyped()) whenAllIsKnown(how);
}

void SaleFormState::whenAllIsKnown(const std::function<void()>& goOn) {
    // Either the step is kept until the pending inputs are done, or it runs right now. A kept one
    // can still be dropped by a failed or cancelled addition.
    if (!form_.postpones(context(), goOn)) goOn();
}

void SaleFormState::checkOut() {
    if (isEnding()) return;
    for (const auto& [number, phone] : typedPhones_)
        if (!phone.refusal.isEmpty()) start(lookUpTyped(number));  // the phone may be back in stock by now
    completeThen([this] {
        // What the form knows by itself is checked first. The first refusal ends the chain, so
        // only one is shown and the stock isn't asked in vain.
        if (draft_.lines.empty() || refuses(checkoutRefusal(draft_)) ||
            refuses(refusalOfTyped(draft_.lines, typedPhones_)))
            return;
        // Shared because the check writes it and the later step reads it, both after this function
        // has returned. It stays empty when the check is skipped or finds nothing.
        const auto missing = std::make_shared<QString>();
        if (!form_.isInDoubt()) start(checkStock(missing));  // else they may be sold already, by this sale
        whenAllIsKnown([this, missing] {
            if (!refuses(*missing)) start(takeMoney());
        });
    });
}

Task<void> SaleFormState::checkStock(std::shared_ptr<QString> missing) {
    const PendingInput help = form_.pendingLookUp();
    *missing = co_await missingPieces(providers(), draft_.lines);
}

Task<void> SaleFormState::takeMoney() {
    // Comes before the amount due is worked out, because what the client adds may change here.
    if (!co_await agreeOnExchange()) co_return;
    // Runs beside the payment sheet instead of being waited for.
    start(prepareSale(providers()), "Vente non préparée : ");
    const qint64 due = amountDueNow(draft_);
    const auto choice = co_await openPaymentSheet(context(), due, draft_.client.has_value(), lastPayment_);
    if (!isShown()) co_return;
    if (!choice) {
        const bool isOnCredit = lastPayment_->part && !draft_.client;  // and was closed to choose who owes the rest
        co_return isOnCredit ? giveFocus(*clientCard) : void();
    }
    changeDraft([&](SaleDraft& draft) {
        draft.method = choice->method;
        // A payment in full is stored as an empty text, which stands for all that is due, so it
        // still fits if the total changes.
        draft.amountPaid = choice->part ? groupDigitsWithDots(QString::number(*choice->part)) : "";
    });
    co_await recordNow();
}

void SaleFormState::record() {
    seekMethod();  // the line may have been away before
    completeThen([this] { start(recordNow()); });
}

Task<bool> SaleFormState::confirmCorrection() {
    const VenteModel& old = *draft_.corrected;
    QString message = "La vente " + old.numero + " sera remplacée par une nouvelle, avec un nouveau numéro.";
    // If 500 was paid and 120 goes back, the message says that the amount falls from 500 to 380.
    // Without anything to give back, the sentence is left out.
    if (const qint64 back = amountGivenBack(draft_); back > 0)
        message += "\nLe montant payé passe de " + formatMoney(old.montantPaye) + " à " +
                   formatMoney(old.montantPaye - back) + " : rendez " + formatMoney(back) + " au client.";
    return showConfirmDialog(context(),
                             {.title = "Modifier la vente ?", .message = message, .confirmLabel = "Modifier"});
}

Task<void> SaleFormState::recordNow() {
    if (isBusy() || !co_await agreeOnExchange()) co_return;
    // Has to precede the refusals, which would otherwise complain of the price that is filled in
    // here.
    changeDraft(inferMissingPrice);
    if (refuses(saleRefusal(draft_)) || !form_.accepts({{amountPaid, paymentRefusal(draft_)}})) co_return;
    if (isCorrection() && !co_await confirmCorrection()) co_return;
    // Checked again because the form may have closed, or another save begun, while the questions
    // were open.
    if (!isShown() || isBusy()) co_return;

    NewSale sale{saleRequest(draft_), draft_.corrected, begun_};
    // Whoever can't enter the phones into stock leaves a note that names them.
    if (!entersStock(providers())) sale.request.notes = noteOfExchange(draft_);
    const auto sold = co_await form_.save([this, sale] { return send(sale); });
    if (!isShown()) co_return;
    if (sold) co_return co_await finishSale(*sold);
    // Needed after a failure as well, since send() may have changed the draft directly.
    showDraft();
    phones.refuseScansMeanwhile();
    // An error under another sheet would go unnoticed, so it is then told in a toast.
    if (isUppermost(context()))
        askForNumberIn(form_.allErrors());
    else
        showToast(context(),
                  {.title = "La vente n’a pas été enregistrée.", .description = form_.allErrors(), .isFailure = true});
}

// Money that a colleague has collected since the sale was read would be lost with it.
Task<VenteModel> SaleFormState::send(NewSale sale) {
    const auto now = sale.corrected ? co_await standingSale(providers(), sale.corrected->id) : std::nullopt;
    if (now && now->montantPaye != sale.corrected->montantPaye) {
        // The new reading replaces the old one, so the next attempt compares with it and gets
        // through unless the payments have changed once more. Throwing keeps this attempt from
        // being sent.
        draft_.corrected = now;
        if (sale.corrected->montantPaye < 1) draft_.method.reset();  // nobody here has seen the money
        throw ApiException{"Les paiements de cette vente viennent de changer : le client a payé " +
                           formatMoney(now->montantPaye) +
                           " en tout. Vérifiez le montant payé et son mode de paiement, puis enregistrez."};
    }
    co_return co_await recorded(providers(), sale);
}

// The next sale begins at once, so that this one is never recorded again.
Task<void> SaleFormState::finishSale(VenteModel sale) {
    // Copied first, because the new draft wipes what the steps below still need.
    const SaleDraft sold = draft_;
    beginSale({});
    // The entries open one after the other, and closing the form skips the rest.
    for (const TradeInPhone& phone : sold.deal ? sold.deal->phones : std::vector<TradeInPhone>{})
        if (isNew(phone, sold) && isShown()) co_await openTradeInStockEntry(context(), phone);
    if (isShown() && isPhoneGivenBack(sold)) co_await openTradeInReturn(context());
    if (!isShown()) co_return;
    showToast(context(), {isCorrection() ? "Vente modifiée : " + sale.numero + "."
                                         : "Vente enregistrée : stock sorti, marge calculée."});
    phones.field.focus();
    // Comes last, as the callback may close the form.
    view().onRecorded(*this, sale);
}
