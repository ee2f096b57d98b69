/*
 * Runs the sheet in which one line of a sale is added or changed, and hands the finished line back
 * to its opener. Device numbers are scanned, typed or picked from the stock chips, and gather in
 * numbers_. Typed and scanned ones go through addNumber(), which lists them at once, while
 * checkNumber() may take an IMEI out again later. submit() first takes in a number left in the
 * field, waits for running look-ups, then validates and closes the sheet with line(). form_ ties
 * the fields together, with their errors and the work put off.
 */
#include "app/shop/counter/sale_line_editor.h"

#include "app/kit/chips.h"
#include "app/kit/code_scan.h"
#include "app/kit/collapsible.h"
#include "app/kit/device_number_field.h"
#include "app/kit/form_sheet.h"
#include "app/kit/landmark.h"
#include "app/kit/quantity_field.h"
#include "app/kit/screen.h"
#include "app/kit/toggles.h"
#include "app/shop/counter/stock_aids.h"
#include "app/shop/parts/device_labels.h"
#include "app/shop/parts/model_fields.h"
#include "app/shop/services/imei.h"
#include "app/shop/services/stock.h"

namespace {

struct SaleLineEditor {
    LineToEdit edit;
    class State;
};

// view().edit stays as it was handed in while the user types; line() later builds on it and
// compares the new price with the old one.
class SaleLineEditor::State final : public ViewState<SaleLineEditor> {
    // Sets the fields from the edit, then overwrites them with the values of an existing line, if
    // there is one. A serial number leads to the model field, which can take the focus only after
    // a frame has built it; another number leads straight to the price.
    void opened() override {
        const LineToEdit& edit = view().edit;
        number_.setText(edit.number);
        price_.setNumber(edit.unitPrice);
        if (isSerialNumber(edit.number))
            afterFrame([this] { giveFocus(*modelField_); });  // what is still to be told
        else if (!edit.number.isEmpty())
            goOn();  // the model comes by itself
        if (!edit.line) return;
        const BasketLine& line = *edit.line;
        model_.set(line.product);
        quantity_.setNumber(line.quantity);
        price_.setNumber(line.unitPrice);
        purchasePrice_.setNumber(line.purchaseUnitPrice);
        supplier_.setText(line.supplierName.value_or(QString{}));
        numbers_ = line.imeis;
        isOffStock_ = line.offStock;
    }

    bool isNew() const { return !view().edit.line; }
    qint64 quantity() const { return quantity_.number().value_or(0); }
    qint64 price() const { return price_.number().value_or(0); }
    qint64 purchasePrice() const { return purchasePrice_.number().value_or(0); }
    bool needsPrice() const { return !view().edit.isExchanged; }
    bool isTracked() const { return *model_ && model_->suiviImei; }
    // Tells where to send the user next, but doesn't block saving: a line may be saved with 1
    // number for 2 units and completed later.
    bool isIncomplete() const { return isTracked() && numbers_.size() < quantity(); }

    // --- the model

    void modelChosen() {
        const qint64 usual = usualPrices(providers()).value(model_->id);
        if (price_.text().isEmpty() && !isOffStock_ && usual > 0) price_.setNumber(usual), price_.selectAll();
        const QString number = scannedDeviceNumber(number_.text());
        if (isTracked() && validateImeiOrSerial(number).isEmpty()) addNumber();
        rebuild();
    }

    // An exchanged line has no price field, so the focus goes to the quantity instead.
    void goOn() { (needsPrice() ? price_ : quantity_).focus(); }
    void askPrice() {
        if (price_.text().isEmpty() && needsPrice()) price_.focus();
    }

    // --- the numbers of its devices

    void takeScan(const QString& code) {
        const bool isNext = scannedDeviceNumber(number_.text()) != scannedDeviceNumber(code);
        if (!*model_ && isNext && form_.postponesScan(context(), [this, code] { takeScan(code); })) return;
        // A model that isn't tracked has no place for a number, so the user is told to finish
        // first instead of the scan vanishing without a word.
        if (*model_ && !isTracked())
            return showToast(context(), {.title = "Terminez ou fermez avant de scanner.", .isFailure = true});
        // Has to come before setText(), because it reports the number that is about to be
        // overwritten.
        if (!*model_ && isNext) tellReplaced(context(), number_.text());
        number_.setText(scannedDeviceNumber(code));
        if (*model_) addNumber(true);
    }

    std::optional<DeviceCode> code() const { return codeAskedOf((*model_).value_or(ProduitModel{}), code_); }

    // Scanned twice, or from another barcode of the same box.
    bool isRepeated(const QString& number) const {
        return numbers_.contains(number) || (isSerialNumber(number) && std::ranges::any_of(numbers_, isValidImei));
    }

    // The first reason found wins: a misread number, then a repeat within this line, then a phone
    // on another line of the sale. An empty text means that the number is accepted.
    QString refusalOf(const QString& number) const {
        if (const QString misread = validateImeiOrSerial(number, code()); !misread.isEmpty()) return misread;
        if (isRepeated(number))
            return numbers_.contains(number) ? "Ce numéro est déjà dans la liste." : "Scannez l’IMEI.";
        return view().edit.numbersInSale.contains(number) ? "Ce téléphone est déjà dans la vente." : "";
    }

    // Moves the number from the field to the list and gives false when it is refused, which stops
    // submit(). True means only that it was listed: the look-up goes on afterwards and may still
    // remove it. Serial numbers, and numbers that the edit names as replaced, skip that look-up.
    bool addNumber(bool isScanned = false) {
        const QString number = scannedDeviceNumber(number_.text());
        number_.refuse(refusalOf(number));
        if (!number_.error().isEmpty()) return askAnew(number_), false;
        number_.setText({});
        const bool isOneMore = list(number);
        if (!isSerialNumber(number) && !view().edit.replacedNumbers.contains(number))
            start(checkNumber(number, isOneMore, isScanned));
        return true;
    }

    // Adds the number to the line. Gives true when the line's quantity has grown by it.
    bool list(const QString& number) {
        numbers_ += number;
        number_.forgetError();
        const bool isOneMore = quantity() < numbers_.size();
        if (isOneMore) quantity_.setNumber(numbers_.size());
        rebuild();
        return isOneMore;
    }

    Task<void> checkNumber(QString number, bool isOneMore, bool isScanned) {
        // Held until the coroutine ends, so that the form knows a look-up is running and submit()
        // can be put off until its outcome is known.
        const PendingInput help = form_.pendingLookUp();
        const auto isWanted = [this, number] { return isShown() && numbers_.contains(number); };
        const TypedPhone phone = co_await checkTypedPhone(providers(), number, isWanted);
        // What is behind a number that is typed by hand is for the user to say, unless the phone is in stock.
        auto model = phone.model ? std::optional{TacRecognition{.modele = phone.model}} : std::nullopt;
        if (!model && isScanned) model = co_await modelBehind(providers(), number);
        // The sheet may have been closed during the look-up, and then there is no field or list
        // left to update.
        if (!isShown()) co_return;
        // A phone sold here before may be sold again when the line is off stock, as it can have
        // been bought back in the meantime.
        const bool isSoldAgain = phone.wasSoldHere && !isOffStock_;
        const bool isOther = model && *model_ && !model->includes(model_->id, model_->nom);
        // One reason is shown, in this order: already sold, then the refusal from the look-up,
        // then a model that differs from the chosen one.
        const QString refusal = isSoldAgain                ? "Vous avez déjà vendu ce téléphone."
                                : !phone.refusal.isEmpty() ? phone.refusal
                                : isOther                  ? *model->modele + " se vend sur une autre ligne."
                                                           : "";
        // removeOne() fails when the user has already taken the number out, and then nothing is
        // said about it. Otherwise the quantity gives back the unit that this number had added,
        // from 2 to 1 for example, but doesn't fall below 1. A save that was waiting is dropped,
        // so the line doesn't close without the number just refused.
        if (!refusal.isEmpty() && numbers_.removeOne(number)) {
            number_.refuse(number + " : " + refusal);
            if (isOneMore) quantity_.setNumber(std::max<qint64>(quantity() - 1, 1));
            if (form_.isWaiting()) number_.focus();
            form_.dropPostponed();
        } else if (refusal.isEmpty() && phone.isOutsideStock && numbers_.contains(number) && !isOffStock_ &&
                   !(view().edit.line && view().edit.line->imeiWaived)) {  // its phones came into stock without one
            // The line becomes an off-stock one by itself, which also makes the purchase price
            // compulsory in isAccepted(). The second flag shows the note that explains the change.
            isOffStock_ = isFoundOffStock_ = true;
        }
        rebuild();
    }

    // --- the line

    bool isAccepted() {
        const QString noPurchasePrice =
            isOffStock_ && purchasePrice() < 1 ? "Indiquez le prix payé à l’autre vendeur." : "";
        return form_.accepts({{model_, *model_ ? "" : "Choisissez le modèle vendu."},
                              {quantity_, quantity() < 1 ? "Au moins 1." : ""},
                              {price_, price() > 0 || !needsPrice() ? "" : "Indiquez le prix de vente."},
                              {purchasePrice_, noPurchasePrice}});
    }

    void submit() {
        // A number still in the field that is already listed is ignored once every unit has its
        // number. With quantity 1 and that number listed, saving goes on; with quantity 2 it is
        // refused as a repeat, since another one is still wanted.
        const bool isLeftOver = isRepeated(scannedDeviceNumber(number_.text())) && !isIncomplete();
        if (isTracked() && !number_.text().isEmpty() && !isLeftOver && !addNumber()) return;
        // Comes after addNumber(), which may just have started a look-up. The whole method then
        // runs again, so the line is validated with whatever the look-up has changed.
        if (form_.postpones(context(), [this] { submit(); })) return;
        if (isAccepted()) closeOverlay(context(), line());
    }

    // Needs a chosen model, which isAccepted() has made sure of. It starts from the line being
    // edited, so that what the sheet doesn't show is kept.
    BasketLine line() const {
        BasketLine line = view().edit.line.value_or(BasketLine{});
        line.product = **model_;
        line.quantity = quantity();
        // Must stand before the new price is stored, or the comparison would find no difference. A
        // price once marked as typed stays so.
        line.isPriceTyped |= line.unitPrice != price();
        line.unitPrice = price();
        line.imeis = numbers_;
        line.offStock = isOffStock_;
        // Cleared first, so a line switched back to stock doesn't keep the purchase price and
        // supplier of its off-stock time.
        line.purchaseUnitPrice.reset();
        line.supplierName.reset();
        if (!isOffStock_) return line;
        line.purchaseUnitPrice = purchasePrice();
        if (const QString supplier = supplier_.trimmed(); !supplier.isEmpty()) line.supplierName = supplier;
        return line;
    }

    // --- look

    View build(Context& context) override {
        const bool hasTotal = needsPrice() && !price_.text().isEmpty();
        const QString total = hasTotal ? " - " + formatMoney(price() * quantity()) : "";
        const bool isBusy = form_.isBusy();
        const std::function<void()> save = actionIf(!isBusy, [this] { submit(); });
        return ScanListener{
            [this](const QString& code) { takeScan(code); },
            FormSheet{
                .title = isNew() ? "Ajouter un appareil" : "Modifier l’appareil",
                .fields = {stock(context), entry(),
                           Landmark{modelField_, ModelPickerField{.model = model_, .goOn = [this] { askPrice(); }}},
                           amounts(), isTracked() || !numbers_.isEmpty() ? devices() : View{},
                           offStock(themeOf(context))},
                .form = &form_,
                .onSave = save,
                .actions = {
                    {.label = (isNew() ? "Ajouter" : "Enregistrer") + total, .isBusy = isBusy, .onTap = save}}}};
    }

    View stock(const Context& context) {
        if (*model_ || !view().edit.onPickFromStock) return {};
        return InStockModelPanel{.onPick =
                                     [context, pick = view().edit.onPickFromStock](const ArticleStockModel& article) {
                                         closeOverlay(context);
                                         pick(article);
                                     },
                                 .title = "Dans mon stock"};
    }

    View entry() {
        if (*model_) return {};
        return ItemPickerField{.number = number_,
                               .model = model_,
                               .takesFocus = view().edit.number.isEmpty(),
                               .goOn = [this] { goOn(); },
                               .onSkipped = [this] { submit(); }};
    }

    View amounts() {
        const auto changed = [this](const QString&) { rebuild(); };
        const View quantity = QuantityField{.label = "Quantité", .control = quantity_, .onChanged = changed};
        const View price = AmountInputField{
            .label = "Prix unitaire", .control = price_, .hint = "260000", .onChanged = changed, .onSubmitted = [this] {
                priceIsTyped();
            }};
        if (!needsPrice()) return quantity;
        // Off stock, the margin comes from the purchase price typed in the sheet; otherwise from
        // the model and its listed numbers. The local view named price hides the method, hence
        // this->price().
        const View margin = isOffStock_ ? View{DeviceMarginNote{purchasePrice(), this->price()}}
                            : *model_   ? View{LineMarginNote{model_->id, this->price(), numbers_}}
                                        : View{};
        return Column{
            .gap = gap12,
            .children = {
                Row{.gap = gap12, .across = Across::Start, .children = {Expanded{quantity}, Expanded{price, 2}}},
                margin}};
    }

    void priceIsTyped() {
        if (isIncomplete())
            number_.focus();
        else
            submit();
    }

    View devices() {
        // A chip calls list() directly, without the checks of addNumber(): it offers devices from
        // the stock and is told which numbers are already in the line or the sale.
        const auto pick = [this](const QString& number) { list(number); };
        const View offered =
            isOffStock_ || !*model_ ? View{} : StockDeviceChips{model_->id, numbers_ + view().edit.numbersInSale, pick};
        const View field =
            ImeiSerialField{.label = "Numéro de l’appareil",
                            .control = number_,
                            .kind = code(),
                            .takesFocus = isIncomplete() && !price_.text().isEmpty(),
                            .onScanned = [this](const QString&) { addNumber(); },
                            .onSubmitted = [this] { number_.text().isEmpty() ? submit() : void(addNumber()); }};
        const View add =
            AppButton{.label = "Ajouter ce numéro", .look = ButtonLook::Outline, .icon = "plus", .onTap = [this] {
                          addNumber();
                      }};
        Wrap listed{.gap = gap8, .rowGap = gap8};
        for (const QString& number : numbers_)
            listed.children.push_back(RemovableChip{formatImeiGroups(number), [this, number] {
                                                        // Takes away the number but not the unit: 2 of 2
                                                        // becomes 1 of 2, ready for another number.
                                                        numbers_.removeOne(number);
                                                        rebuild();
                                                    }});
        const View found = InfoNote{
            .text = "Pas dans votre stock : il sera vendu hors stock. Indiquez plus bas le prix que vous l’avez payé."};
        return Column{.gap = gap16,
                      .children = {DeviceCount{int(numbers_.size()), quantity(), isOffStock_}, codeKind(), field, add,
                                   numbers_.isEmpty() ? View{} : listed, isFoundOffStock_ ? found : View{}, offered}};
    }

    struct DeviceCount {
        int listed;
        qint64 quantity;
        bool isOffStock;
        bool operator==(const DeviceCount&) const = default;
        View build(Context& context) const {
            const Theme& theme = themeOf(context);
            const char* why = isOffStock ? "Même pris ailleurs, gardez son numéro : c’est ce qui prouvera que c’est "
                                           "vous qui l’avez vendu."
                                         : "Ce modèle est suivi appareil par appareil : sans son numéro, on ne saura "
                                           "plus à qui il a été vendu.";
            // The count turns green only when it matches the quantity exactly.
            const QColor ink = listed == quantity ? readableOn(theme.background, theme.accents.emerald) : QColor{};
            return Column{.gap = gap4,
                          .children = {Text{QString{"IMEI : %1 / %2"}.arg(listed).arg(quantity),
                                            {.weight = 600, .color = ink, .equalFigures = true}},
                                       Text{why, {.size = theme.text.small, .color = theme.mutedText}}}};
        }
    };

    View codeKind() {
        if (!*model_ || !isTablet(**model_)) return {};
        return TabletCodeChoice{code_, [this](DeviceCode kind) {
                                    // A number typed for one kind of code would be judged by the
                                    // rules of the other, so the field is emptied.
                                    code_ = kind;
                                    number_.setText({});
                                    rebuild();
                                }};
    }

    View offStock(const Theme& theme) {
        const View explained = Text{
            "Un téléphone en main, racheté ou pris chez un voisin : rien ne sort du stock, la "
            "marge se calcule sur le prix payé.",
            {.size = theme.text.small, .color = theme.mutedText}};
        const View toggle = LabeledSwitchRow{"Vendre sans le mettre en stock", isOffStock_, [this](bool isOn) {
                                                 // Once the user decides by hand, the note about a
                                                 // phone not found in stock no longer applies. The
                                                 // section is open whenever the line is off stock,
                                                 // including when checkNumber() has made it so.
                                                 isOffStock_ = isOn;
                                                 isFoundOffStock_ = false;
                                                 rebuild();
                                             }};
        return DetailsSection{
            .closedLabel = "Pas dans mon stock",
            .openLabel = "Pas dans mon stock",
            .isOpen = isOffStock_,
            .child = Column{.gap = gap16, .children = {explained, toggle, isOffStock_ ? purchase() : View{}}}};
    }

    View purchase() {
        const View paid = AmountInputField{
            .label = "Prix payé", .control = purchasePrice_, .hint = "480000", .onChanged = [this](const QString&) {
                rebuild();
            }};
        const View supplier = LabelledTextField{.label = "Acheté chez qui (facultatif)",
                                                .control = supplier_,
                                                .hint = "Pape, allée 12",
                                                .onSubmitted = [this] { submit(); }};
        // Touching a shop replaces whatever was typed as the supplier. Shops can be suggested only
        // once the model is known.
        const View shops =
            !*model_ ? View{} : NetworkStockChips{**model_, [this](const QString& shop) { supplier_.setText(shop); }};
        return Column{.gap = gap24, .children = {paid, supplier, shops}};
    }

    QStringList numbers_;
    DeviceCode code_ = DeviceCode::Imei;
    bool isOffStock_ = false, isFoundOffStock_ = false;
    const std::shared_ptr<Context> modelField_ = std::make_shared<Context>();
    // Declared before the fields below, which are built with it: members are initialized in the
    // order of their declaration.
    FormState form_{[this] { rebuild(); }};
    const FormText number_{form_, "imei"}, supplier_{form_, "fournisseur"};
    const FormChoice<std::optional<ProduitModel>> model_{form_, "modele", {}, [this](auto&) { modelChosen(); }};
    const FormNumber quantity_{form_, "quantite", 1}, price_{form_, "prix"}, purchasePrice_{form_, "prixAchat"};
};

}  // namespace

// Gives no line when the sheet is closed without saving, and also when an article was picked from
// the stock panel, so the caller must handle an empty result.
Task<std::optional<BasketLine>> openSaleLineEditor(Context from, LineToEdit edit) {
    return showAdaptiveSheet<BasketLine>(from, SaleLineEditor{std::move(edit)}, {.dialogWidth = 520});
}
