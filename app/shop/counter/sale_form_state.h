#pragma once

#include "app/kit/form.h"
#include "app/openers/counter.h"
#include "app/shop/counter/payment_choice.h"
#include "app/shop/counter/sale_line_editor.h"
#include "app/shop/counter/sale_request.h"
#include "app/shop/services/basket_lines.h"
#include "app/shop/services/imei.h"

class SaleFormState;
inline constexpr auto lostSaleIsLookedFor = "La connexion a coupé : Tolvi vérifie si la vente est enregistrée…";

// A sale while it is typed. The counter shows it as a basket, the form in full; both hand the state to their parts,
// which read what it holds and tell it what the user does.
struct SaleInProgress {
    SaleFormStart start = {};
    std::function<View(SaleFormState& sale)> look;
    std::function<void(SaleFormState& sale, const VenteModel& recorded)> onRecorded;  // the next can be typed by then
    using State = SaleFormState;
    static OpenedPart open();
};

// The texts of a line's fields.
struct LineFields {
    TextControl price;
    std::vector<TextControl> numbers = {};  // of its units, where each has one
    std::optional<bool> isOpen = {};        // as the user left it
};
using SaleLine = std::shared_ptr<LineFields>;

class SaleFormState final : public ViewState<SaleInProgress> {
    FormState form_{[this] { rebuild(); }};

public:
    const SaleDraft& draft() const { return draft_; }
    const std::vector<SaleLine>& lines() const { return lines_; }  // each with its place in the draft
    const FormNumber discount{form_, "remise"}, amountPaid{form_, "montant_paye"};
    const TextControl scannedNumber;
    int turn() const { return turn_; }  // another one for each sale that is begun here
    const Context& place() { return context(); }
    bool isCorrection() const { return view().start.corrected.has_value(); }

    bool isBegun() const { return !draft_.lines.empty() || draft_.client; }
    bool isBusy() const { return form_.isSaving() || isRecorded_; }
    bool isLookedFor() const { return isLookedFor_; }  // its answer was lost
    const QString& error() const { return error_.isEmpty() ? form_.error() : error_; }
    bool needsClient() const { return error() == debtNeedsClient && !draft_.client; }
    bool marksMissingPrices() const { return !error().isEmpty() && !draft_.deal; }

    // --- lines
    Task<void> addFromGrid(ProduitModel product);  // its units are counted now, and scanned later
    void pickFromStock(const ArticleStockModel& article);
    void addScanned(const StockDeviceMatch& device);
    bool nameUnnumbered(const QString& number);  // a phone that came into stock without it; false when none waits
    void addByHand(const QString& number = {});
    void edit(const SaleLine& line);
    void remove(const SaleLine& line);
    void setQuantity(const SaleLine& line, qint64 quantity);
    void setWarranty(const SaleLine& line, const std::optional<LineWarranty>& warranty);
    void toggle(const SaleLine& line, bool isOpen);
    void priceTyped(const SaleLine& line);
    void numbersTyped(const SaleLine& line);

    // --- what else belongs to it
    void chooseClient();
    void forgetClient();
    void editTradeIn();
    void removeTradeIn(int index);
    void removeDeal();
    void amountsTyped();  // discount or amount paid
    void setDiscountInPercent(bool isInPercent);
    void setTax(bool hasTax);
    void setMethod(ModePaiement method);
    void clear();

    // Around whatever waits for the service before it adds something.
    void beginAdding();
    void endAdding(bool isAdded);

    // --- its end
    void checkOut();  // asks for the money, then records it; waits for what is being added
    bool isCheckoutWaiting() const { return isCheckoutWaiting_; }
    void record();

    void scan(const QString& number);

    // Whoever scans on while the sale is being recorded has the next client in mind.
    bool takeScansMeanwhile();  // into the sale that is begun now; false when there were none
    void refuseScansMeanwhile();

    std::function<void(const QString& number)> onScan;  // set by the entry that looks phones up, while it is there

private:
    void opened() override;
    View build(Context& context) override;

    void begin();
    void forgetAmounts();
    void keepPayment();
    Task<void> learnPrices();
    void edited();  // by the user
    void changed();
    void addToBasket(const std::function<void(BasketLines& lines, const UsualPrices& prices)>& add);
    BasketLine* lineOf(const SaleLine& line);
    void lookUpTyped(const BasketLine& line);
    Task<void> lookUp(QString number);
    void askForMissing();
    void askForNumberOf(qint64 product);
    bool askForNumberIn(const QString& refusal);
    void askForNumber(LineFields& line);
    void ask(LineFields& line, const TextControl* field);
    bool refuses(const QString& refusal);

    Task<void> pickNow(ArticleStockModel article);
    Task<void> addEdited(LineToEdit edit);
    Task<void> editNow(SaleLine line);
    Task<std::optional<DetailArticleModel>> devicesOf(qint64 product);
    Task<void> chooseClientNow();
    Task<void> editTradeInNow();
    void checkOutWhenReady();
    Task<void> checkOutNow();
    Task<bool> confirmCorrection();
    Task<void> recordNow();
    Task<void> finish(VenteModel sale);

    SaleDraft draft_;
    std::vector<SaleLine> lines_;
    std::map<QString, PhoneForSale> typedPhones_;  // by number
    std::shared_ptr<PaymentChoice> lastPayment_;
    QStringList scannedMeanwhile_;
    QString error_;
    bool isPaymentTyped_ = false;
    bool isRecorded_ = false, isCheckoutWaiting_ = false, isRecordWaiting_ = false, isLookedFor_ = false;
    int beingAdded_ = 0;
    DateTime begun_;
    int turn_ = 0;
};
