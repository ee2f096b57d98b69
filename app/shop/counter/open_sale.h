#pragma once

#include "app/core/openers.h"
#include "app/kit/form.h"
#include "app/shop/counter/line_fields.h"
#include "app/shop/counter/payment_choice.h"
#include "app/shop/counter/sale_draft.h"
#include "app/shop/counter/sale_line_editor.h"
#include "app/shop/counter/scanned_phones.h"
#include "app/shop/services/sales.h"

inline constexpr auto lostSaleIsLookedFor = "La connexion a coupé : Tolvi vérifie si la vente est enregistrée…";

// Where sales are typed, one after the other. The counter shows each as a basket, the form in full; both hand it to
// their parts, which read its draft and tell it what the user does.
struct SaleInProgress {
    SaleFormStart start = {};
    std::function<View(OpenSale& sale)> look;
    std::function<void(OpenSale& next, const VenteModel& recorded)> onRecorded;
    class State;
    static OpenedPart open();
};

// One sale, from its first article until it is recorded or given up. It owns its fields, what is looked up for it, the
// end that waits for that, and the doubt whether it is recorded. Then the next one takes its place, and whatever still
// comes for this one changes nothing any more: what belongs to a sale and what follows from it is the draft's.
class OpenSale final : public std::enable_shared_from_this<OpenSale> {
    FormState form_{[this] { rebuild(); }};

public:
    using OnOver = std::function<void(SaleDraft next, QStringList phones, std::optional<VenteModel> recorded)>;
    OpenSale(Context page, TextControl stockSearch, SaleDraft draft, OnOver onOver);
    void begin();
    void leavePage();

    const SaleDraft& draft() const { return draft_; }
    LineFields& fieldsOf(const BasketLine& line) { return fields_[line.key]; }
    const FormNumber discount{form_, "remise"}, amountPaid{form_, "montant_paye"};
    const TextControl stockSearch;  // in whichever list of the stock stands beside the sale
    ScannedPhones phones{*this};
    const std::shared_ptr<Context> clientCard = std::make_shared<Context>();

    const Context& context() const { return page_; }
    bool isShown() const { return page_.isShown(); }
    void rebuild() const;

    bool isCorrection() const { return draft_.corrected.has_value(); }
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
    void remove(const BasketLine& line) { start(removeNow(line.key)); }
    void remove(const TradeInPhone& phone);
    void typed();                         // into any field
    bool isTypedIn() const;               // the caret is in one of its fields
    void foldComplete();                  // lines that lack nothing
    void toggle(const BasketLine& line);  // folded away or open for another price
    void setDiscountInPercent(bool isInPercent);
    void clear() { start(clearNow()); }

    // --- what asks for more, or for the service
    using Addition = std::function<void(BasketLines& lines, const UsualPrices& prices)>;
    void add(const Addition& how);
    Task<void> addFromGrid(ProduitModel product);  // its units are counted now, and scanned later
    void pickFromStock(const ArticleStockModel& article) { start(pickNow(article)); }
    void addByHand(const QString& number = {}, std::optional<qint64> unitPrice = {});
    bool showInStock(const QString& name);  // false when nothing is called so
    void edit(const BasketLine& line) { start(editLine({.line = line})); }
    void chooseClient() { start(chooseClientNow()); }
    void editTradeIn() { start(editTradeInNow()); }

    // --- phones by their number
    FormState& form() { return form_; }  // which waits with its end for phones on their way
    Task<PhoneForSale> findPhone(QString number);
    void addScanned(const StockDeviceMatch& device);
    // A phone that came into stock without its number, that of `line` if it waits; false when none does.
    bool nameUnnumbered(const QString& number, quint64 line);
    quint64 lineInHand() const;  // whose numbers are typed; 0 for none
    void askForMissing(const std::function<bool(const BasketLine& line)>& isMeant = {});  // price or number

    // --- its end
    void checkOut();  // asks for the money, then records it
    void record();

private:
    void afterFrame(std::function<void()> action) const;
    bool isComplete(const BasketLine& line) const;
    void showDraft();
    Task<void> learnPrices();
    void seekMethod();  // of a sale that was paid before it is corrected
    Task<void> learnMethod();
    void refuseMore(const ProduitModel& product);
    Task<void> lookUpTyped(QString number);
    Task<void> removeNow(quint64 line);
    Task<void> clearNow();
    Task<bool> isGivenUp();  // by the user, who is asked if that may be a loss

    bool askForNumberIn(const QString& refusal);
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

    Context page_;  // none once it is over
    const Providers providers_;
    const OnOver onOver_;
    SaleDraft draft_;
    std::map<quint64, LineFields> fields_;         // by the key of the line
    std::map<QString, PhoneForSale> typedPhones_;  // by number
    QString refusedNumber_;                        // for which the sale was last refused
    PendingInput soughtMethod_;                    // until it is known how a corrected sale was paid
    const std::shared_ptr<PaymentChoice> lastPayment_ = std::make_shared<PaymentChoice>();
};
