#pragma once

#include "app/shop/services/stock_line_check.h"
#include "app/shop/stock/condition_editor.h"

// One model that comes in, goes out or is counted, while it is typed. A model with device numbers has a row for each
// device of an entry; the rows follow the quantity.

struct IntakeDeviceRow {
    TextControl number, price;
    bool hasOwnPrice = false;  // typed here: it no longer follows the line's
    bool isNumbered = false;   // rightly
    QString checkRefusal;      // why a device with this number can't come in, as far as the service was asked
    QString saveRefusal;       // from the last attempt to save
    QString refusal;           // the one that is shown

    QString cleanNumber() const { return normalizeDeviceIdentifier(number.text()); }
    Subscription typing;
};

class StockIntakeLine : public std::enable_shared_from_this<StockIntakeLine> {
public:
    using Row = std::shared_ptr<IntakeDeviceRow>;
    struct Owner {
        std::function<void()> onChanged;               // it looks different
        std::function<void(const Row& row)> onNumber;  // one of its numbers is another one
    };
    StockIntakeLine(SensMouvement kind, Owner owner);

    static constexpr int mostShownRows = 30;

    const SensMouvement kind;
    const quint64 key;
    FormState form{[this] { changed(); }};  // each line is sent by itself
    const FormChoice<std::optional<ProduitModel>> chosenModel{form, "produit_id", {}, [this](auto&) { modelChosen(); }};
    const FormNumber quantity{form, "quantite", firstQuantity()}, purchasePrice{form, "prix_unitaire"};
    const FormField costs{form, "frais"};
    const FormNumber delivery{form, "livraison"}, repair{form, "reparation"};
    const FormText scanned{form, "numero"};  // the number its model is to be recognised by
    TypedCondition condition{form};
    const FormChoice<std::optional<QString>> colour{form, "couleur"}, simType{form, "type_sim"};
    QString problem;  // why it wasn't saved
    bool isCollapsed = false;
    QString unpriced;          // a device whose price was typed before the line was there, and called off by a click
    bool isForPhones = false;  // as far as is known before a model is chosen

    const std::optional<ProduitModel>& model() const { return *chosenModel; }
    void selectModel(const ProduitModel& model) { chosenModel.choose(model); }
    bool isEntry() const { return kind == SensMouvement::entrer; }
    bool isTracked() const { return isEntry() && model() && model()->suiviImei; }
    bool isTablet() const;
    bool simTypeApplies() const;

    const std::vector<Row>& rows() const { return rows_; }
    void addRow() { setQuantity(quantityValue() + 1); }
    void remove(const Row& row);
    void addNumber(const QString& number);  // of one more device; it waits until the model is known
    const QStringList& waiting() const { return waiting_; }
    void forgetWaiting(const QString& number);
    int numberedDeviceCount() const;

    // --- where a scanned number belongs
    QStringList numbers() const;                           // all it has, also those that wait for the model
    bool isOfSameModel(const QString& imei) const;         // as one of its devices
    bool isOfSameName(const StockIntakeLine& line) const;  // maybe with another storage
    bool wantsFirstNumber() const;                         // to recognise its model by
    bool wantsModel() const;                               // no number will tell it
    bool wantsNumber() const;                              // a device of it has none
    bool isTypedInto() const;                              // the focus is at such a device
    bool countsSerialNumbers() const;                      // else they stand beside an IMEI, on the same box

    DeviceCode code() const { return code_; }
    std::optional<DeviceCode> codeAsked() const;
    void setCode(DeviceCode code);
    bool isWithoutNumbers() const { return isWithoutNumbers_; }  // they are typed later
    void setWithoutNumbers(bool isWithout);
    bool hidesRows() const { return isWithoutNumbers_ || int(rows_.size()) > mostShownRows; }
    bool shows(const Row& row) const;  // of many, those that need a look
    bool perDevicePricesShown() const { return rows_.size() > 1 && !hidesRows(); }
    bool showsPriceOf(const Row& row) const;
    void priceTyped(const Row& row);                  // the first one's is the others', too
    void askPrice(const QString& number = {}) const;  // of this device: what is typed next
    void askAmounts() const;
    void askModel(const Context& page);  // if nobody knows it

    qint64 quantityValue() const;
    void setQuantity(qint64 value);
    std::optional<qint64> unitPrice() const;
    qint64 fees() const;
    QString costPreview() const;  // empty without costs

    QString label(const QString& otherwise = "Modèle") const;
    QString facts() const;  // 3 appareils · Noir · 180 000 F

    StockLine typed() const;
    Row rowOfDeclared(int index) const;  // the one behind a device of `typed`, if it has one
    void forgetRefusals();
    void changed();  // after a change of what is open to all
    int revision() const { return revision_; }

private:
    // A count says how many there are, so it begins with what is typed.
    std::optional<qint64> firstQuantity() const {
        return kind == SensMouvement::ajuster ? std::nullopt : std::optional<qint64>{1};
    }
    void modelChosen();
    void syncDeviceRows();
    Row nextRow();
    void followPrice(const Row& row) const;
    void settlePrice();
    std::vector<int> declaredRows() const;
    void shareOwnPrices();

    Owner owner_;
    std::optional<qint64> lastModel_;
    std::vector<Row> rows_;
    std::vector<Row> spare_;  // left over while the quantity is typed anew: their numbers come back with them
    Row latest_;              // whose number was scanned or typed last
    QStringList waiting_;     // scanned before the model was known
    DeviceCode code_ = DeviceCode::Imei;
    bool isWithoutNumbers_ = false;
    int revision_ = 0;
    std::vector<Subscription> typing_;
};
