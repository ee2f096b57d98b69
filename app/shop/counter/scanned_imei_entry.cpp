#include "app/shop/counter/scanned_imei_entry.h"

#include <deque>

#include "app/kit/code_scan.h"
#include "app/kit/input_filters.h"
#include "app/kit/screen.h"
#include "app/kit/text_fields.h"
#include "engine/views/spoken.h"

class ScannedImeiEntry::State : public ViewState<ScannedImeiEntry> {
    void opened() override {
        sale_ = view().sale->context();
        view().sale->phoneEntry = entry_;
    }
    void updated(const ScannedImeiEntry& previous) override {
        if (!isInSale(scannedDeviceNumber(lookedUp_))) outcome_.confirmation.clear();
        if (previous.begun == view().begun) return;
        outcome_ = {};
        refused_.clear();
    }
    void closed() override { entry_.reset(); }

    const TextControl& field() const { return view().sale->scannedNumber; }

    // This field disappears when the window turns narrow, but what was scanned still belongs to the sale.
    bool isSaleShown() const { return sale_.isShown(); }

    // Scans may come faster than the service answers, so it is asked at once, and they are added one after the other.
    void queueNumber(const QString& code) {
        typing_.begin();
        waiting_.push_back({code, view().sale->form().pendingAddition()});
        const QString number = scannedDeviceNumber(code);
        if (validateImeiOrSerial(number).isEmpty()) start(find(providers(), number, waiting_.back().phone));
        if (!isBusy_) start(lookUpAll());
    }

    // The sale goes on without a number that was refused already.
    bool takeTyped() {
        const QString typed = field().text();
        if (typed.isEmpty() || typed == refused_ || isBusy_) return true;
        queueNumber(typed);
        return refused_ != typed;
    }

    static Task<void> find(Providers providers, QString number, Promise<PhoneForSale> phone) {
        try {
            phone.resolve(co_await findPhoneForSale(providers, number));
        } catch (...) {
            phone.reject(std::current_exception());
        }
    }

    Task<void> lookUpAll() {
        isBusy_ = true;
        while (!waiting_.empty()) {
            const Scan scan = waiting_.front();
            waiting_.pop_front();
            field().setText(scan.code);
            lookedUp_ = field().text();
            co_await lookUp(scan.phone);
            if (!isSaleShown()) co_return;
            isBusy_ = !waiting_.empty();
            rebuild();
        }
    }

    Task<void> lookUp(Promise<PhoneForSale> found) {
        if (view().sale->findsInStock(field().text())) {
            field().setText({});
            co_return setOutcome({});
        }
        const QString number = scannedDeviceNumber(field().text());
        if (const QString refusal = refusalOf(number); !refusal.isEmpty()) co_return refuse(refusal);
        setOutcome({});
        if (const auto own = view().sale->ownPhone(number)) {
            view().sale->addScanned(*own);
            co_return accept(formatProductLabel(own->produit) + " ajouté à la vente.");
        }
        PhoneForSale phone;
        bool isAnswered = true;
        try {
            phone = co_await found;
        } catch (...) {
            isAnswered = false;
            phone.refusal =
                failureMessage(std::current_exception(), "La recherche n’a pas abouti. Vérifiez la connexion.");
        }
        if (!isSaleShown()) co_return;
        if (phone.inStock) {
            view().sale->addScanned(*phone.inStock);
            co_return accept(formatProductLabel(phone.inStock->produit) + " ajouté à la vente.");
        }
        if (phone.refusal.isEmpty() && view().sale->nameUnnumbered(number))
            co_return accept("Numéro ajouté à la vente.");
        refuse(!phone.refusal.isEmpty() ? phone.refusal
               : isSerialNumber(number)
                   ? "Ce numéro de série n’est pas dans votre stock. Pour un téléphone, scannez l’IMEI."
                   : "Ce téléphone n’est pas dans votre stock.");
        if (phone.refusal.isEmpty()) outcome_.offStockNumber = number;
        if (!isAnswered) refused_.clear();
    }

    // Text typed meanwhile stays in the field.
    void accept(const QString& confirmation) {
        if (const QString text = field().text(); text.startsWith(lookedUp_))
            field().setText(text.mid(lookedUp_.size()));
        refused_.clear();
        takeFocus();
        setOutcome({.confirmation = confirmation});
    }

    QString refusalOf(const QString& number) const {
        if (const QString refusal = validateImeiOrSerial(number); !refusal.isEmpty()) return refusal;
        return isInSale(number) ? "Ce téléphone est déjà dans la vente." : "";
    }

    bool isInSale(const QString& number) const { return numbersIn(view().sale->draft().lines).contains(number); }

    // The refused number stays in the field, and the next scan replaces it. When that scan is waiting already, a notice
    // tells the refusal.
    void refuse(const QString& message) {
        refused_ = lookedUp_;
        view().sale->form().dropPostponed();  // the user has to see first why
        if (!waiting_.empty() || !isShown())
            showToast(sale_, {.title = message, .description = lookedUp_, .isFailure = true});
        setOutcome({.message = message});
        takeFocus();
        if (field().text() == lookedUp_) field().selectAll();
    }

    void takeFocus() {
        if (!typing_.isElsewhereThan(field())) field().focus();
    }

    void sellOffStock() {
        const QString number = outcome_.offStockNumber;
        field().setText({});
        setOutcome({});
        view().sale->addByHand(number);
    }

    struct Outcome {
        QString message = {}, offStockNumber = {}, confirmation = {};
    };
    void setOutcome(Outcome outcome) {
        outcome_ = std::move(outcome);
        rebuild();
    }

    View build(Context& context) override {
        const Theme& theme = themeOf(context);
        const auto add = [this] {
            if (!isBusy_) queueNumber(field().text());
        };
        const View input =
            TextInput{.field = {.control = field(),
                                .hint = "Scannez ou tapez l’IMEI, puis Entrée",
                                .spokenLabel = "IMEI du téléphone vendu",
                                .formatters = {azertyDigitFormatter, keepOnly(isNumberLetter), atMost(24)},
                                .onChanged = [this](const QString& text) { text.isEmpty() ? setOutcome({}) : void(); },
                                .onSubmitted = add,
                                .takesFocus = true},
                      .leading = Icon{"scan-barcode", 18, theme.mutedText},
                      .hasFailed = !outcome_.message.isEmpty()};
        const View button = AppButton{.label = "Ajouter", .look = ButtonLook::Outline, .isBusy = isBusy_, .onTap = add};
        const View sell = AppButton{
            .label = "Le vendre hors stock", .look = ButtonLook::Outline, .onTap = [this] { sellOffStock(); }};
        const View hint = Text{"Entré en stock sans IMEI ? Choisissez d’abord son modèle, puis scannez-le.",
                               {.size = theme.text.extraSmall, .color = theme.mutedText}};
        const View offStock =
            outcome_.offStockNumber.isEmpty() ? View{} : Column{.gap = gap8, .children = {hint, sell}};
        const View field =
            FieldWithError{.label = view().label, .field = Row{.gap = gap8, .children = {Expanded{input}, button}}};
        return Column{.gap = gap8, .children = {Column{.gap = gap4, .children = {field, notice(theme)}}, offStock}};
    }

    // Room for the first line is kept free, so that nothing moves when the notice appears.
    View notice(const Theme& theme) const {
        const bool isRefusal = !outcome_.message.isEmpty();
        const QString& text = isRefusal ? outcome_.message : outcome_.confirmation;
        const QColor color = readableOn(theme.card, isRefusal ? theme.destructive : theme.accents.emerald);
        const TextStyle style{
            .size = theme.text.extraSmall, .weight = isRefusal ? 400 : 600, .color = color, .lineHeight = 1.3};
        const View line = Row{
            .gap = gap4,
            .across = Across::Start,
            .children = {Icon{isRefusal ? "circle-alert" : "circle-check", 16, color}, Expanded{Text{text, style}}}};
        return Box{.minHeight = 16, .child = text.isEmpty() ? View{} : LiveRegion{line}};
    }

    static bool isNumberLetter(QChar letter) { return isCodeLetter(letter) || letter == ' '; }

    struct Scan {
        QString code;
        PendingInput search;
        Promise<PhoneForSale> phone = {};
    };

    std::shared_ptr<const PhoneEntry> entry_ = std::make_shared<const PhoneEntry>(
        PhoneEntry{[this](const QString& code) { queueNumber(code); }, [this] { return takeTyped(); }});
    Context sale_;
    Outcome outcome_;
    QString lookedUp_, refused_;
    std::deque<Scan> waiting_;
    TypingMeanwhile typing_;
    bool isBusy_ = false;
};
OpenedPart ScannedImeiEntry::open() { return openState<ScannedImeiEntry>(); }
