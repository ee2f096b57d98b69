/*
 * Runs a sale from its first article until it is recorded, then puts the next one in its place.
 * SaleInProgress::State owns the OpenSale and replaces it when the sale calls onOver_. User edits
 * pass through changeDraft, which ignores them while the sale is busy or off its page, and
 * showDraft then brings the fields in line; typed reads the fields back into the draft. Look-ups
 * hold a PendingInput, and whenAllIsKnown puts off the checkout until they are through. The
 * checkout goes through takeMoney to recordNow, while record goes there without the payment sheet.
 */
#include "app/shop/counter/open_sale.h"

#include <QApplication>
#include <QScopeGuard>

#include "app/core/lost_writes.h"
#include "app/kit/adaptive_sheet.h"
#include "app/kit/device_number.h"
#include "app/kit/form_sheet.h"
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

// No two lines that are ever shown share one.
quint64 nextKey() {
    // Counting starts at 1, because 0 stands for a line without a key in showDraft and for no line
    // in lineInHand.
    static quint64 last = 0;
    return ++last;
}

// Three numbered units with two numbers count as missing one. Off-stock lines need none.
bool isNumberMissing(const BasketLine& line) {
    return line.product.suiviImei && !line.offStock && line.imeis.size() < line.quantity;
}

}  // namespace

// --- the page

class SaleInProgress::State final : public ViewState<SaleInProgress> {
    void opened() override {
        const SaleFormStart& start = view().start;
        // A correction takes its client from the corrected sale's draft, and start.client is then
        // passed over. The start is copied into the postponed call below, which runs after this
        // method has returned.
        SaleDraft draft = start.corrected ? correctionOf(*start.corrected) : SaleDraft{.client = start.client};
        for (const BasketLine& line : start.lines) addLine(draft.lines, line, usualPrices(providers()));
        begin(std::move(draft));
        if (start.unitPrice) afterFrame([this, start] { sale_->addByHand(start.number, start.unitPrice); });
    }
    void closed() override { sale_->leavePage(); }

    // begin is called apart from the constructor, because shared_from_this, which afterFrame
    // needs, works only once a shared_ptr owns the sale. The stock search is handed on from sale
    // to sale.
    void begin(SaleDraft draft) {
        const auto onOver = [this](SaleDraft next, const QStringList& phones, const auto& recorded) {
            goOn(std::move(next), phones, recorded);
        };
        sale_ = std::make_shared<OpenSale>(context(), stockSearch_, std::move(draft), onOver);
        sale_->begin();
    }

    void goOn(SaleDraft next, const QStringList& phones, const std::optional<VenteModel>& recorded) {
        // The old sale is the one that is calling here, through onOver_, so last_ must hold it
        // before sale_ is replaced. It leaves the page first, so that its unfinished work no
        // longer touches what the next sale shows. Numbers still on their way are looked up anew
        // by the next sale.
        last_ = sale_;
        last_->leavePage();
        begin(std::move(next));
        for (const QString& number : phones) sale_->phones.add(number);
        if (recorded) start(tell(last_->draft(), *recorded));
    }

    // Takes copies, as it outlives the call from goOn. The toast comes at once; the sheets for
    // traded-in phones follow one by one, and onRecorded comes last, so that the result doesn't
    // cover them.
    Task<void> tell(SaleDraft sold, VenteModel sale) {
        showToast(context(), {sold.corrected ? "Vente modifiée : " + sale.numero + "."
                                             : "Vente enregistrée : stock sorti, marge calculée."});
        sale_->phones.field.focus();
        const bool isPhoneReturned = isPhoneGivenBack(sold);
        std::vector<TradeInPhone> newPhones = sold.deal ? sold.deal->phones : std::vector<TradeInPhone>{};
        std::erase_if(newPhones, [&sold](const TradeInPhone& phone) { return !isNew(phone, sold); });
        if (isPhoneReturned || !newPhones.empty()) co_await comeBack();
        for (const TradeInPhone& phone : newPhones)
            if (isShown()) co_await openTradeInStockEntry(context(), phone);
        if (isShown() && isPhoneReturned) co_await openTradeInReturn(context());
        if (isShown()) view().onRecorded(*sale_, sale);
    }

    // Whoever has turned to another page is asked about the client's phone once they are here again.
    Task<void> comeBack() {
        // look is also called by hand, because the listener hears only later changes and the page
        // may be uppermost already. A page that is gone resolves the promise too, or tell would
        // wait for ever; its own isShown checks then end it.
        const Promise<Nothing> isBack;
        const auto look = [isBack, page = context()] {
            if (!page.isShown() || isUppermost(page)) isBack.resolve({});
        };
        const Subscription pages = providers().listen(look, openPagesProvider);
        look();
        co_await isBack;
    }

    View build(Context& context) override {
        // isLookedFor reads this provider without watching it, so the page has to watch it to be
        // built again when the answer changes.
        context.watch(soughtRecordProvider);
        return view().look(*sale_);
    }

    const TextControl stockSearch_;
    std::shared_ptr<OpenSale> sale_, last_;  // which a page that is covered goes on showing
};
OpenedPart SaleInProgress::open() { return openState<SaleInProgress>(); }

// --- the sale

OpenSale::OpenSale(Context page, TextControl stockSearch, SaleDraft draft, OnOver onOver)
    : stockSearch{std::move(stockSearch)},
      page_{std::move(page)},
      providers_{page_.providers()},
      onOver_{std::move(onOver)},
      draft_{std::move(draft)} {}

void OpenSale::begin() {
    showDraft();
    // A correction keeps the prices it was sold at and looks for its payment method; a new sale
    // looks for the usual prices.
    isCorrection() ? seekMethod() : start(learnPrices(), "Prix inconnus : ");
}

void OpenSale::leavePage() {
    // Without a page, changeDraft, rebuild and afterFrame do nothing more, and tasks that were
    // waiting stop at their next isShown. A checkout that was put off is dropped as well.
    page_ = {};
    form_.dropPostponed();
}

void OpenSale::rebuild() const {
    if (isShown()) page_.part()->buildLater();
}

void OpenSale::afterFrame(std::function<void()> action) const {
    // Asked now and again when the frame is done, since the sale may leave its page in between.
    // The captured pointer keeps the sale alive until then.
    if (isShown())
        page_.part()->stage().afterFrame([sale = shared_from_this(), action = std::move(action)] {
            if (sale->isShown()) callSafely(action);
        });
}

bool OpenSale::isLookedFor() const { return isBusy() && providers_.read(soughtRecordProvider).contains("/ventes"); }

// Once the stock is loaded, every article that is added gets its usual price at once.
Task<void> OpenSale::learnPrices() {
    co_await providers_.load(stockToSellProvider);
    // Loading takes time, and a draft that is being recorded must not change. The prices are
    // written past changeDraft, so they don't count as something the user has entered.
    if (!isShown() || isBusy()) co_return;
    const UsualPrices prices = usualPrices(providers_);
    for (BasketLine& line : draft_.lines) giveUsualPrice(line, prices);
    showDraft();
}

void OpenSale::seekMethod() {
    // A held soughtMethod_ means that a search is running, so a second call doesn't start another.
    // After a failed search it is empty again, and record can try once more.
    if (!draft_.method && !soughtMethod_) start(learnMethod(), "Mode de paiement inconnu : ");
}

// The payment of an old sale stands far down the journal. A user who knows how it was paid needn't wait.
Task<void> OpenSale::learnMethod() {
    soughtMethod_ = form_.pendingAddition();
    // Releases the wait however the search ends, also by an exception. changeDraft releases it
    // earlier, as soon as a method is chosen.
    const auto isOver = qScopeGuard([this] { soughtMethod_.reset(); });
    const auto payment = co_await paymentAtSale(providers_, *draft_.corrected);
    if (!payment || draft_.method || isBusy() || !isShown()) co_return;
    const ModePaiement method = paymentMethodOf(payment->mode);
    // The code must survive the way there and back. If it doesn't, the method stays open for the
    // user to choose, instead of a wrong one being filled in.
    if (codeOf(method) != payment->mode) co_return;  // one that only the service takes
    draft_.method = method;
    form_.forgetErrors();
}

// --- What is typed

void OpenSale::showDraft() {
    for (BasketLine& line : draft_.lines) {
        // Only a line without a key is opened or folded here. One that has become complete while
        // it is typed in keeps its card open, until foldComplete or toggle closes it.
        if (!line.key) {
            line.key = nextKey();
            fieldsOf(line).isOpen = !isComplete(line);
        }
        fieldsOf(line).show(line);
    }
    keepPayment(draft_);
    discount.setText(draft_.discount);
    amountPaid.setText(draft_.amountPaid);
    rebuild();
}

// how runs before this returns, or not at all, so callers may capture locals by reference but must
// give their result flags a value that also fits when nothing ran.
void OpenSale::changeDraft(const std::function<void(SaleDraft&)>& how) {
    if (isBusy() || !isShown()) return;
    how(draft_);
    if (draft_.method) soughtMethod_.reset();
    if (!needsClient()) form_.forgetErrors();
    noteEntry(page_);
    showDraft();
}

void OpenSale::changeLine(const BasketLine& line, const std::function<void(BasketLine&)>& how) {
    changeDraft([&](SaleDraft& draft) {
        // The caller's line may be a copy from an earlier build, so the key decides which one is
        // meant. A line removed since then is left alone.
        const auto changed = std::ranges::find(draft.lines, line.key, &BasketLine::key);
        if (changed != draft.lines.end()) how(*changed);
    });
}

// An emptied basket is a new sale, of the same client's. The phones on their way are for that.
Task<void> OpenSale::removeNow(quint64 line) {
    // Taking out the last line gives up the sale, hence the question. A correction may be emptied
    // without it and stays the same sale.
    if (draft_.lines.size() < 2 && !isCorrection() && !co_await isGivenUp()) co_return;
    changeDraft([line](SaleDraft& draft) {
        std::erase_if(draft.lines, [line](const BasketLine& each) { return each.key == line; });
    });
    // Looks at the basket again, since more may have been added while the question was open, or
    // the change may have been ignored.
    if (draft_.lines.empty() && !isCorrection() && isShown())
        onOver_({.client = draft_.client}, phones.onTheirWay(), {});
}

void OpenSale::remove(const TradeInPhone& phone) {
    changeDraft([&](SaleDraft& draft) { removeTradeIn(draft, phone.key); });
}

// Numbers are looked up while the user goes on, so that refusals are known at the checkout.
void OpenSale::typed() {
    // Has to be read before the fields are, or each number would count as known and none would be
    // looked up.
    const QStringList known = numbersIn(draft_.lines);
    changeDraft([this](SaleDraft& draft) {
        for (BasketLine& line : draft.lines) fieldsOf(line).readInto(line);
        // Compares before amountPaid is overwritten. The flag stays set once the amount has been
        // typed by hand.
        draft.isPaymentTyped |= amountPaid.text() != draft.amountPaid;
        draft.discount = discount.text();
        draft.amountPaid = amountPaid.text();
    });
    if (isCorrection()) return;
    for (const BasketLine& line : draft_.lines)
        for (const QString& number : line.imeis)
            if (!line.offStock && isValidImei(number) && !known.contains(number)) start(lookUpTyped(number));
}

bool OpenSale::isTypedIn() const {
    const auto isOfLine = [](const auto& line) {
        return line.second.price.hasFocus() || std::ranges::any_of(line.second.numbers, &TextControl::hasFocus);
    };
    return discount.hasFocus() || amountPaid.hasFocus() || std::ranges::any_of(fields_, isOfLine);
}

Task<void> OpenSale::lookUpTyped(QString number) {
    const PendingInput phones = form_.pendingAddition();
    // Clears an earlier refusal while the number is looked up again. If the look-up fails, the
    // entry stays empty and so refuses nothing at the checkout, where checkStock still asks about
    // the lines.
    typedPhones_[number] = {};
    try {
        const PhoneForSale phone = co_await findPhoneForSale(providers_, number);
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

bool OpenSale::isComplete(const BasketLine& line) const {
    // With a trade-in deal a line may do without a price of its own, but not without its numbers.
    return (draft_.deal || line.unitPrice > 0) && !isNumberMissing(line);
}

void OpenSale::foldComplete() {
    // This can close a card but never opens one, so an incomplete line that the user has folded
    // stays folded.
    for (const BasketLine& line : draft_.lines) fieldsOf(line).isOpen &= !isComplete(line);
}

void OpenSale::toggle(const BasketLine& line) {
    LineFields& fields = fieldsOf(line);
    fields.isOpen = !fields.isOpen;
    if (fields.isOpen && !draft_.deal) askAnew(fields.price);
    rebuild();
}

void OpenSale::setDiscountInPercent(bool isInPercent) {
    if (isInPercent == draft_.isDiscountInPercent) return;
    // The figure is kept, not converted: "12,5" percent becomes "12" in currency, and "1.500" in
    // currency becomes "1500" percent, which the totals may then refuse.
    const QString whole = QString{discount.text()}.remove('.').section(',', 0, 0);
    changeDraft([&](SaleDraft& draft) {
        draft.discount = isInPercent ? whole : groupDigitsWithDots(whole);
        draft.isDiscountInPercent = isInPercent;
    });
}

Task<void> OpenSale::clearNow() {
    // Unlike an emptied basket, this drops the client and the numbers on their way, too.
    if (co_await isGivenUp() && isShown()) onOver_({}, {}, {});
}

Task<bool> OpenSale::isGivenUp() {
    // Units count, not lines: one line of three is worth a question, a single article isn't,
    // unless an earlier attempt to record is in doubt.
    const bool isWorthAsking = unitCount(draft_.lines) > 1 || form_.isInDoubt();
    co_return !isWorthAsking || co_await showConfirmDialog(page_, giveUpQuestion(form_.isInDoubt()));
}

// --- What is added

static void revealFocused() {
    QWidget* focused = QApplication::focusWidget();
    if (const Part* part = focused ? partShowing(*focused) : nullptr) reveal(*part);
}

void OpenSale::add(const Addition& how) {
    changeDraft([&](SaleDraft& draft) { how(draft.lines, usualPrices(providers_)); });
    afterFrame(revealFocused);  // the new line may have pushed it out of sight
    const auto hasNoPrice = [](const BasketLine& line) { return line.unitPrice < 1; };
    // Prices came from what is loaded so far. A line still without one sets off a load of the
    // stock, after which learnPrices fills it in.
    if (std::ranges::any_of(draft_.lines, hasNoPrice)) start(learnPrices(), "Prix inconnus : ");
}

Task<std::optional<DetailArticleModel>> OpenSale::devicesOf(qint64 product) {
    // Comes back empty both when loading fails and when the page has been left, so callers just
    // stop. On failure a checkout that was put off is dropped, or it would go on without these
    // devices.
    std::optional<DetailArticleModel> devices;
    try {
        devices = co_await providers_.load(articleDetailProvider, product);
    } catch (const std::exception&) {
        form_.dropPostponed();
        if (isShown()) showToast(page_, {.title = "Les appareils n’ont pas pu être chargés.", .isFailure = true});
    }
    if (!isShown()) devices.reset();
    co_return devices;
}

// The line is there at once, for what is typed next. The focus stays in the grid, unless something is missing. Whoever
// has typed in another line is through with that.
Task<void> OpenSale::addFromGrid(ProduitModel product) {
    if (isTypedIn()) phones.field.focus();
    add([&](auto& lines, auto& prices) { addProduct(lines, product, prices); });
    announce(page_, formatProductLabel(product) + " ajouté à la vente.");
    askForMissing([id = product.id](const BasketLine& line) { return line.product.id == id; });
    if (!product.suiviImei) co_return;
    const PendingInput phones = form_.pendingAddition();
    const auto devices = co_await devicesOf(product.id);
    if (!devices) co_return;
    // Starts as true, so that a change that was ignored isn't taken for a lack of stock.
    bool isThere = true;
    changeDraft([&](SaleDraft& draft) { isThere = keepToStock(draft.lines, *devices); });
    if (!isThere) refuseMore(product);
}

void OpenSale::refuseMore(const ProduitModel& product) {
    // A checkout that waits for this article must not go on with fewer units than the user asked
    // for.
    form_.dropPostponed();
    const auto isIt = [&product](const BasketLine& line) { return line.product.id == product.id; };
    const bool isInSale = std::ranges::any_of(draft_.lines, isIt);
    const QString label = formatProductLabel(product);
    showToast(page_, {.title = isInSale ? label + " : tout le stock est déjà dans la vente."
                                        : label + " : il n’y en a plus en stock.",
                      .isFailure = true});
    noteShopDataChange(providers_);  // somebody else may have sold them, and the stock in sight is older
    noteChanged(providers_, {product});
}

Task<void> OpenSale::pickNow(ArticleStockModel article) {
    if (!article.produit) co_return;
    const ProduitModel product = *article.produit;
    // Articles without numbers need no choice of device and take the way of the grid.
    if (!product.suiviImei) co_return co_await addFromGrid(product);
    const PendingInput phones = form_.pendingAddition();
    Awaited choice{page_};
    const auto devices = co_await devicesOf(product.id);
    if (!devices || !choice.arrives()) co_return;
    // Devices already in the basket aren't offered again. If none is left, addWaivedUnit may still
    // find a unit to add; otherwise the article is refused.
    const std::vector<AppareilModel> free = freeDevices(*devices, draft_.lines);
    if (free.empty()) {
        bool isAdded = false;
        add([&](auto& lines, auto& prices) { isAdded = addWaivedUnit(lines, *devices, prices); });
        if (!isAdded) refuseMore(product);
        co_return;
    }
    const auto picked = co_await openDevicePicker(page_, formatProductLabel(product), free);
    if (!isShown()) co_return;
    if (!picked) co_return form_.dropPostponed();
    add([&](auto& lines, auto& prices) { addPickedDevices(lines, product, *picked, prices); });
}

void OpenSale::addByHand(const QString& number, std::optional<qint64> unitPrice) {
    LineToEdit edit{.number = number, .unitPrice = unitPrice};
    // Picking from stock is offered only where no number was given, as a given number already
    // tells which unit is meant.
    if (number.isEmpty()) edit.onPickFromStock = [this](const auto& article) { pickFromStock(article); };
    start(editLine(std::move(edit)));
}

// What has an accent is no serial number, even where nothing in stock is called so.
bool OpenSale::showInStock(const QString& name) {
    // Decides whether a text is an article's name, and if so moves it to the stock search. "120"
    // has no letter and is no name; "Écran" is one by its accent. Other texts need a match in the
    // loaded stock, or a stock that isn't complete yet and a text that can't be a serial number.
    const bool isName = std::ranges::any_of(name, [](QChar each) { return each.isLetter(); });
    const bool hasAccent = std::ranges::any_of(name, [](QChar each) { return each.isLetter() && !isCodeLetter(each); });
    const StockToSell& stock = providers_.read(stockInHandProvider);
    const bool mayStillCome = (stock.depot == 0 || stock.hasMore) && !cleanSerialNumber(name);
    if (!isName || (!hasAccent && !mayStillCome && articlesMatching(name, {}, stock.articles).empty())) return false;
    stockSearch.setText(name.trimmed());
    stockSearch.focus();
    rebuild();
    return true;
}

// A phone that was looked up while its line was edited isn't lost with what the line was before.
static BasketLine withScannedMeanwhile(BasketLine edited, const BasketLine& before, const BasketLine& now) {
    // With A before, A and B now, and C from the editor, the line ends with C and B: A was taken
    // out on purpose, B came in meanwhile. The quantity then rises to at least 2.
    for (const QString& number : now.imeis)
        if (!before.imeis.contains(number) && !edited.imeis.contains(number)) edited.imeis += number;
    edited.quantity = std::max<qint64>(edited.quantity, edited.imeis.size());
    return edited;
}

Task<void> OpenSale::editLine(LineToEdit edit) {
    edit.numbersInSale = numbersIn(draft_.lines);
    edit.isExchanged = draft_.deal.has_value();
    // The line's own numbers are taken off the list, or the editor would find them in the sale
    // already.
    if (edit.line)
        for (const QString& number : edit.line->imeis) edit.numbersInSale.removeAll(number);
    if (const auto& sale = draft_.corrected) edit.replacedNumbers = numbersIn(linesOf(*sale));
    const auto line = co_await openSaleLineEditor(page_, edit);
    if (!line || !isShown()) co_return;
    if (edit.line)
        changeLine(*edit.line, [&](BasketLine& now) { now = withScannedMeanwhile(*line, *edit.line, now); });
    else
        add([&](auto& lines, auto& prices) { addLine(lines, *line, prices); });
}

Task<void> OpenSale::chooseClientNow() {
    const auto client = co_await openSaleClientPicker(page_);
    if (client && isShown()) changeDraft([&](SaleDraft& draft) { draft.client = *client; });
}

Task<void> OpenSale::editTradeInNow() {
    const TradeInStart start{.total = saleFormTotals(draft_).total(),
                             .deal = draft_.deal,
                             .isOpenAgain = isExchangeOpen(draft_),
                             .numbersInSale = numbersIn(draft_.lines),
                             .corrected = draft_.corrected && draft_.corrected->exchanged() > 0
                                              ? draft_.corrected->saleDate()
                                              : std::nullopt};
    const auto deal = co_await openTradeInEditor(page_, start);
    if (deal && isShown()) changeDraft([&](SaleDraft& draft) { agreeOn(draft, *deal); });
}

// Asks again what the client adds when the goods are others by now.
Task<bool> OpenSale::agreeOnExchange() {
    if (isExchangeOpen(draft_)) co_await editTradeInNow();
    // False when the sheet was closed without a new agreement, and the callers then stop without
    // recording.
    co_return isShown() && !isExchangeOpen(draft_);
}

// --- Phones by their number

// One that the corrected sale has sold isn't in stock, but can be sold again.
Task<PhoneForSale> OpenSale::findPhone(QString number) {
    // The device comes with the price it had in the corrected sale, and without a look-up in the
    // stock.
    for (const BasketLine& line : draft_.corrected ? linesOf(*draft_.corrected) : BasketLines{})
        if (!line.offStock && line.imeis.contains(number))
            co_return PhoneForSale{.inStock = StockDeviceMatch{number, line.product, line.unitPrice}};
    co_return co_await findPhoneForSale(providers_, number);
}

void OpenSale::addScanned(const StockDeviceMatch& device) {
    typedPhones_[device.numeroImei] = {.inStock = device};
    // Taken out in one go, so a refused number is replaced by one scan only and the scans after it
    // add as usual.
    const QString refused = std::exchange(refusedNumber_, {});
    add([&](auto& lines, auto& prices) {
        // The client gets this one instead.
        for (BasketLine& line : lines)
            if (line.product.id == device.produit.id && line.imeis.removeOne(refused)) break;
        addScannedDevice(lines, device, prices);
    });
}

quint64 OpenSale::lineInHand() const {
    // Gives the key of the line whose number field has the focus, or 0 if none has. A focused
    // price field doesn't count.
    const auto isInHand = [](const auto& line) {
        return std::ranges::any_of(line.second.numbers, &TextControl::hasFocus);
    };
    const auto line = std::ranges::find_if(fields_, isInHand);
    return line == fields_.end() ? 0 : line->first;
}

bool OpenSale::nameUnnumbered(const QString& number, quint64 line) {
    bool isNamed = false;
    add([&](auto& lines, auto&) { isNamed = nameUnnumberedUnit(lines, number, line); });
    return isNamed;
}

// --- What is missing

// Of many phones, only the refused one has to be looked at.
bool OpenSale::askForNumberIn(const QString& refusal) {
    for (const BasketLine& line : draft_.lines)
        for (const TextControl& field : fieldsOf(line).numbers)
            if (!field.text().isEmpty() && refusal.contains(field.text())) {
                refusedNumber_ = normalizeDeviceIdentifier(field.text());
                return askFor(line, &field), true;
            }
    return false;
}

// Gives the focus to the first field whose price or number is missing.
void OpenSale::askForMissing(const std::function<bool(const BasketLine& line)>& isMeant) {
    for (const BasketLine& line : draft_.lines) {
        // Without a condition, each line is meant. Lines are taken in order, and within a line the
        // price comes before the numbers.
        if (isMeant && !isMeant(line)) continue;
        const LineFields& fields = fieldsOf(line);
        if (!draft_.deal && line.unitPrice < 1) return askFor(line, &fields.price);
        if (!isNumberMissing(line)) continue;
        const auto isEmpty = [](const TextControl& field) { return field.text().isEmpty(); };
        const auto empty = std::ranges::find_if(fields.numbers, isEmpty);
        // With no empty field left the card is still opened, just without a focus.
        return askFor(line, empty == fields.numbers.end() ? nullptr : &*empty);
    }
}

void OpenSale::askFor(const BasketLine& line, const TextControl* field) {
    fieldsOf(line).isOpen = true;
    rebuild();
    if (!field) return;
    field->focus();
    // The field may have had the focus already while it was out of sight, and the alert at the foot, which comes
    // into sight with this frame, would take it out again. Where the field isn't shown, the alert has to stay in sight.
    afterFrame([this, asked = *field] { afterFrame([asked] { asked.hasFocus() ? revealFocused() : void(); }); });
}

bool OpenSale::refuses(const QString& refusal) {
    // Returns true if the sale has to stop. Earlier errors go first, so an empty refusal also
    // clears the alert. The focus then goes to a missing client, else to the number named in the
    // refusal, else to the first gap in the lines.
    form_.forgetErrors();
    refusedNumber_.clear();
    if (refusal.isEmpty()) return false;
    form_.refuse(std::make_exception_ptr(ApiException{refusal}));
    forgetRestOfHand();  // an amount behind F2 is no price
    if (needsClient())
        giveFocus(*clientCard);
    else if (!askForNumberIn(refusal))
        askForMissing();
    return true;
}

// --- Its end

// A number that was typed without Enter belongs to the sale, too.
void OpenSale::completeThen(const std::function<void()>& how) {
    if (!isEnding() && phones.completeTyped()) whenAllIsKnown(how);
}

void OpenSale::whenAllIsKnown(const std::function<void()>& goOn) {
    // With nothing pending, goOn runs right here. Otherwise the form keeps it until the look-ups
    // are through, unless dropPostponed discards it before.
    if (!form_.postpones(page_, goOn)) goOn();
}

void OpenSale::checkOut() {
    if (isEnding()) return;
    // lookUpTyped writes to a key that exists already, so nothing is inserted while this loop
    // runs.
    for (const auto& [number, phone] : typedPhones_)
        if (!phone.refusal.isEmpty()) start(lookUpTyped(number));  // the phone may be back in stock by now
    completeThen([this] {
        // These checks wait until the look-ups are through, as refusalOfTyped needs their results.
        // The draft's own gaps are told before the refused phones.
        if (draft_.lines.empty() || refuses(checkoutRefusal(draft_)) ||
            refuses(refusalOfTyped(draft_.lines, typedPhones_)))
            return;
        // Shared between checkStock, which fills it, and the step below, which reads it later. If
        // checkStock isn't started it stays empty, and an empty refusal stops nothing.
        const auto missing = std::make_shared<QString>();
        if (!form_.isInDoubt()) start(checkStock(missing));  // else they may be sold already, by this sale
        whenAllIsKnown([this, missing] {
            if (!refuses(*missing)) start(takeMoney());
        });
    });
}

Task<void> OpenSale::checkStock(std::shared_ptr<QString> missing) {
    // Makes whenAllIsKnown in checkOut wait until the answer is there; without it the payment
    // sheet would open before the stock is checked.
    const PendingInput help = form_.pendingLookUp();
    *missing = co_await missingPieces(providers_, draft_.lines);
}

Task<void> OpenSale::takeMoney() {
    if (!co_await agreeOnExchange()) co_return;
    // Runs alongside the payment sheet and isn't awaited, so a slow or failed preparation doesn't
    // keep the user from taking the money.
    start(prepareSale(providers_), "Vente non préparée : ");
    const qint64 due = amountDueNow(draft_);
    const auto choice = co_await openPaymentSheet(page_, due, draft_.client.has_value(), lastPayment_);
    if (!isShown()) co_return;
    // Closed with a partial amount and no client, the sheet's entries are kept for when it opens
    // again and the focus goes to the client card. In other cases they are wiped.
    if (!choice) {
        const bool isOnCredit = lastPayment_->part && !draft_.client;  // and was closed to choose who owes the rest
        co_return isOnCredit ? giveFocus(*clientCard) : void(*lastPayment_ = {});
    }
    changeDraft([&](SaleDraft& draft) {
        draft.method = choice->method;
        draft.amountPaid = choice->part ? groupDigitsWithDots(QString::number(*choice->part)) : "";
    });
    co_await recordNow();
}

void OpenSale::record() {
    seekMethod();  // the line may have been away before
    completeThen([this] { start(recordNow()); });
}

Task<bool> OpenSale::confirmCorrection() {
    const VenteModel& old = *draft_.corrected;
    QString message = "La vente " + old.numero + " sera remplacée par une nouvelle, avec un nouveau numéro.";
    // If 50000 had been paid and the request now says 30000, the message names both, and also the
    // sum to hand back where amountGivenBack finds one. An equal or higher payment adds nothing.
    const qint64 paid = saleRequest(draft_).montantPaye, back = amountGivenBack(draft_);
    if (paid < old.montantPaye)
        message += "\nLe montant payé passe de " + formatMoney(old.montantPaye) + " à " + formatMoney(paid) +
                   (back > 0 ? " : rendez " + formatMoney(back) + " au client." : ".");
    return showConfirmDialog(page_, {.title = "Modifier la vente ?", .message = message, .confirmLabel = "Modifier"});
}

Task<void> OpenSale::recordNow() {
    if (isBusy() || !co_await agreeOnExchange()) co_return;
    // A price that can be inferred has to be there before saleRefusal looks for missing ones.
    changeDraft(inferMissingPrice);
    if (refuses(saleRefusal(draft_)) || !form_.accepts({{amountPaid, paymentRefusal(draft_)}})) co_return;
    if (isCorrection() && !co_await confirmCorrection()) co_return;
    // The questions above take time, and meanwhile the page may have been left or another call may
    // have begun to record.
    if (!isShown() || isBusy()) co_return;

    // A snapshot: the task below holds its own copy, so what is sent doesn't follow later changes
    // to the draft.
    NewSale sale{saleRequest(draft_), draft_.corrected, form_.begun()};
    if (!entersStock(providers_)) sale.request.notes = noteOfExchange(draft_);
    const auto sold = co_await form_.save([this, sale] { return send(sale); });
    if (!isShown()) co_return;
    // The next begins at once, so that this one is never recorded again.
    if (sold) co_return onOver_({.corrected = draft_.corrected}, {}, *sold);
    // send may have changed the draft before it failed, so the fields are brought in line with it.
    // The focus moves only if this page is in front, so as not to take it from another.
    showDraft();
    if (isInFront(page_)) askForNumberIn(form_.allErrors());
    tellRefusal(page_, form_, "La vente n’a pas été enregistrée.");
}

// Money that a colleague has collected since the sale was read would be lost with it.
Task<VenteModel> OpenSale::send(NewSale sale) {
    const auto now = sale.corrected ? co_await standingSale(providers_, sale.corrected->id) : std::nullopt;
    // Only a change in the amount paid stops the sale. A new sale has nothing to compare and goes
    // straight on.
    if (now && now->montantPaye != sale.corrected->montantPaye) {
        // The draft takes over the sale as it stands now, so the next attempt compares with the
        // new amount and can pass. The argument still holds the old one: if that had 0 paid and
        // 20000 has come in since, the method is cleared and has to be chosen.
        draft_.corrected = now;
        if (sale.corrected->montantPaye < 1) draft_.method.reset();  // nobody here has seen the money
        throw ApiException{"Les paiements de cette vente viennent de changer : le client a payé " +
                           formatMoney(now->montantPaye) +
                           " en tout. Vérifiez le montant payé et son mode de paiement, puis enregistrez."};
    }
    co_return co_await recordSale(providers_, sale);
}
