#pragma once

#include "app/core/openers.h"
#include "app/kit/form.h"
#include "app/shop/counter/payment_choice.h"
#include "app/shop/counter/sale_draft.h"
#include "app/shop/counter/sale_line_editor.h"
#include "app/shop/counter/scanned_phones.h"
#include "app/shop/services/sales.h"

class SaleFormState;
inline constexpr auto lostSaleIsLookedFor = "La connexion a coupé : Tolvi vérifie si la vente est enregistrée…";

// A sale while it is typed. The counter shows it as a basket, the form in full; both hand the state to their parts,
// which read its draft and tell it what the user does.
struct SaleInProgress {
    SaleFormStart start = {};
    std::function<View(SaleFormState& sale)> look;
    std::function<void(SaleFormState& sale, const VenteModel& recorded)> onRecorded;  // the next can be typed by then
    using State = SaleFormState;
    static OpenedPart open();
};

// The fields of a line.
struct LineFields {
    TextControl price;
    std::vector<TextControl> numbers = {};  // of its units, where each has one
    std::optional<bool> isOpen = {};        // as the user left it
};

// The fields of a sale, the dialogs that add to it, and what it waits for. What belongs to a sale and what follows from
// it is the draft's.
class SaleFormState final : public ViewState<SaleInProgress> {
    FormState form_{[this] { rebuild(); }};

public:
    const SaleDraft& draft() const { return draft_; }
    LineFields& fieldsOf(const BasketLine& line) { return fields_[line.key]; }
    const FormNumber discount{form_, "remise"}, amountPaid{form_, "montant_paye"};
    const TextControl stockSearch;  // in whichever list of the stock stands beside the sale
    ScannedPhones phones{*this};
    const std::shared_ptr<Context> clientCard = std::make_shared<Context>();
    using ViewState::context, ViewState::rebuild, ViewState::start;

    bool isCorrection() const { return view().start.corrected.has_value(); }
    bool isBegun() const { return !draft_.lines.empty() || draft_.client; }
    bool isBusy() const { return form_.isSaving(); }  // it is being recorded
    bool isEnding() const { return form_.isBusy(); }  // as soon as all that it waits for is there
    bool isLookedFor() const;                         // its answer was lost
    const QString& error() const { return form_.error(); }
    bool needsClient() const { return error() == debtNeedsClient && !draft_.client; }
    bool marksMissingPrices() const { return !error().isEmpty() && !draft_.deal; }

    // --- what the user does
    void changeDraft(const std::function<void(SaleDraft& draft)>& how);
    void changeLine(const BasketLine& line, const std::function<void(BasketLine& line)>& how);
    void remove(const BasketLine& line);
    void remove(const TradeInPhone& phone);
    void typed();  // into any field
    void toggle(const BasketLine& line, bool isOpen);
    void setDiscountInPercent(bool isInPercent);
    void clear();

    // --- what asks for more, or for the service
    Task<void> addFromGrid(ProduitModel product);  // its units are counted now, and scanned later
    void pickFromStock(const ArticleStockModel& article);
    void addByHand(const QString& number = {});
    bool showInStock(const QString& name);  // false when nothing is called so
    void edit(const BasketLine& line);
    void chooseClient();
    void editTradeIn();

    // --- phones by their number
    FormState& form() { return form_; }  // which waits with its end for phones on their way
    std::optional<StockDeviceMatch> ownPhone(const QString& number) const;  // that the corrected sale has sold
    void addScanned(const StockDeviceMatch& device);
    bool nameUnnumbered(const QString& number);  // a phone that came into stock without it; false when none waits
    bool askForPriceOf(const QString& number);   // false when it has one

    // --- its end
    void checkOut();  // asks for the money, then records it
    void record();

private:
    void opened() override;
    View build(Context& context) override;

    void beginSale(SaleDraft draft);
    void showDraft();
    Task<void> learnPrices();
    void seekMethod();  // of a sale that was paid before it is corrected
    Task<void> learnMethod();
    void add(const std::function<void(BasketLines& lines, const UsualPrices& prices)>& how);
    void refuseMore(const ProduitModel& product);
    Task<void> lookUpTyped(QString number);
    Task<void> emptyBasket(std::function<void()> how);

    void askForMissing(std::optional<qint64> product = {});  // in any line, or this one's
    bool askForNumberIn(const QString& refusal);
    void askForNumber(const BasketLine& line);
    void askFor(const BasketLine& line, const TextControl* field);
    bool refuses(const QString& refusal);

    Task<void> pickNow(ArticleStockModel article);
    Task<void> editLine(LineToEdit edit);
    Task<std::optional<DetailArticleModel>> devicesOf(qint64 product);
    Task<void> chooseClientNow();
    Task<void> editTradeInNow();
    Task<bool> agreeOnExchange();

    void completeThen(const std::function<void()>& how);
    void whenAllIsKnown(const std::function<void()>& goOn);
    Task<void> checkStock(std::shared_ptr<QString> missing);
    Task<void> takeMoney();
    Task<bool> confirmCorrection();
    Task<void> recordNow();
    Task<VenteModel> send(NewSale sale);
    Task<void> finishSale(VenteModel sale);

    SaleDraft draft_;
    std::map<quint64, LineFields> fields_;  // by the key of the line
    quint64 lastKey_ = 0;
    std::map<QString, PhoneForSale> typedPhones_;  // by number
    QString refusedNumber_;                        // for which the sale was last refused
    PendingInput soughtMethod_;                    // until it is known how a corrected sale was paid
    std::shared_ptr<PaymentChoice> lastPayment_ = std::make_shared<PaymentChoice>();
    DateTime begun_;
};
