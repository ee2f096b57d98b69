#include "app/shop/parties/purchase_view.h"

#include "app/kit/chips.h"
#include "app/kit/code_scan.h"
#include "app/kit/device_number_field.h"
#include "app/kit/figures.h"
#include "app/kit/payment_sheet.h"
#include "app/kit/screen.h"
#include "app/kit/text_fields.h"
#include "app/shop/services/catalogue.h"
#include "app/shop/services/imei.h"
#include "app/shop/services/purchases.h"
#include "engine/timeout.h"
#include "engine/views/typed_run.h"

View PurchaseBody::build(Context& context) const {
    const double margin = context.find<PageFrame>().isInDialog ? 20 : gap16;
    const View fields = Column{.gap = gap24, .children = sections};
    const View alert =
        error.isEmpty() ? View{} : Box{.padding = {margin, gap8, margin, gap12}, .child = DestructiveAlert{error}};
    return Column{.children = {Shrinking{PageBody{lockedWhile(isSaving, fields)}}, alert}};
}

namespace {

QString labelOf(const LigneAchat& line) {
    if (!line.produit) return {};
    return QStringList{line.produit->nom, line.produit->modele.value_or(QString{})}.join(' ').trimmed();
}
bool isTracked(const LigneAchat& line) { return line.produit && line.produit->suiviImei; }

// --- what is known of a purchase

struct PurchaseTotal {
    qint64 amount;
    bool isCancelled;
    bool operator==(const PurchaseTotal&) const = default;
    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        return Text{formatMoney(amount),
                    {.size = theme.text.large,
                     .weight = 700,
                     .color = isCancelled ? theme.mutedText : theme.foreground,
                     .equalFigures = true,
                     .isStruck = isCancelled}};
    }
};

View subject(const AchatModel& purchase) {
    const bool isCancelled = !purchase.isPending() && !purchase.isValidated();
    return SubjectCard{
        .title = purchase.numero,
        .facts = {purchase.fournisseur.value_or(QString{}), formatDateDayMonthYear(purchase.purchaseDate())},
        .trailing = PurchaseTotal{purchase.total, isCancelled}};
}

View figures(const AchatModel& purchase) {
    const qint64 owed = amountOwedOn(purchase);
    return FigureTilesRow{.tiles = {{.label = "Payé", .value = formatMoney(purchase.montantPaye)},
                                    {.label = "Reste à payer",
                                     .value = formatMoney(owed),
                                     .tone = owed > 0 ? FigureTone::Alerte : FigureTone::Neutre}},
                          .note = purchase.isValidated() ? "Cet achat est validé : la marchandise est entrée en stock."
                                                         : "Cet achat est annulé : rien n’est entré en stock."};
}

View goods(const AchatModel& purchase) {
    TileGroup lines;
    for (const LigneAchat& line : purchase.articles)
        lines.tiles.push_back(
            RecordListRow{.title = labelOf(line),
                          .subtitle = formatCount(line.quantite) + " × " + formatMoney(line.prixUnitaire),
                          .amount = formatMoney(line.quantite * line.prixUnitaire)});
    return PageSection{{.title = "Marchandise"}, lines};
}

// --- what comes in

struct PurchaseView {
    qint64 id;
    class State;
};

class PurchaseView::State final : public ViewState<PurchaseView> {
    void closed() override { pause_.stop(); }

    // The numbers that are typed for the devices of one line.
    struct Numbers {
        TextControl next;
        DeviceCode code = DeviceCode::Imei;
        QStringList taken;
        QString refusal;  // why the next number is refused
        bool areSerial() const { return code == DeviceCode::SerialNumber; }
    };

    const LigneAchat* lineWith(qint64 id) const {
        const auto found = std::ranges::find(purchase_.articles, id, &LigneAchat::id);
        return found == purchase_.articles.end() ? nullptr : &*found;
    }
    bool isMissingNumbers(const LigneAchat& line) {
        return isTracked(line) && numbers_[line.id].taken.size() < line.quantite;
    }
    // A purchase doesn't tell whether its devices are tablets, so the catalogue is asked.
    bool isOfTablets(const LigneAchat& line) const {
        return line.produit && catalogue_ && std::ranges::any_of(*catalogue_, [&line](const ProduitModel& model) {
                   return model.id == line.produit->id && isTablet(model);
               });
    }

    // --- numbers, typed or scanned one after the other

    const LigneAchat* firstToFill() {
        const auto& lines = purchase_.articles;
        const auto first =
            std::ranges::find_if(lines, [this](const LigneAchat& line) { return isMissingNumbers(line); });
        return first == lines.end() ? nullptr : &*first;
    }
    // Finds the line that gets the next number. The one that was filled last comes first.
    const LigneAchat* lineToFill() {
        const LigneAchat* last = lineWith(lastLine_);
        return last && isMissingNumbers(*last) ? last : firstToFill();
    }

    void takeScan(const QString& code) {
        if (form_.isSaving() || code == std::exchange(takenWhileTyped_, {})) return;
        if (!lineToFill())
            return showToast(context(),
                             {.title = "La liste est complète : aucun autre numéro n’est attendu.", .isFailure = true});
        noteEntry(context());
        typing_.begin();
        scans_ += code;
        if (scans_.size() == 1) start(sortScans());
    }

    Task<void> sortScans() {
        while (!scans_.isEmpty() && isShown()) {
            const QString code = scans_.front();
            const LigneAchat* line = lineWith(co_await lineOf(code));
            scans_.removeFirst();
            if (!line) line = lineToFill();
            if (!line || !isShown()) continue;
            forgetRefused();
            const bool isSerial = numbers_[line->id].areSerial();
            addNumbers(*line, {isSerial ? cleanSerialNumber(code).value_or(code) : scannedDeviceNumber(code)});
        }
    }

    // When several lines wait for numbers, finds the one with the phone's model. Gives 0 when nobody knows the model.
    Task<qint64> lineOf(QString imei) {
        constexpr Millis patience = 5s;
        const auto isWaiting = [this](const LigneAchat& line) { return isMissingNumbers(line); };
        if (!isValidImei(imei) || std::ranges::count_if(purchase_.articles, isWaiting) < 2) co_return 0;
        std::optional<TacRecognition> known;
        try {
            known = co_await withTimeout(patience, recogniseModel(providers(), imei));
        } catch (const std::exception&) {
        }
        const auto isMeant = [&known](const LigneAchat& line) {
            return isTracked(line) && (line.produit->nom == known->modele ||
                                       std::ranges::count(known->variantes, line.produit->id, &ProduitModel::id));
        };
        if (!known || !isShown()) co_return 0;
        const LigneAchat* next = lineToFill();
        if (next && isMeant(*next)) co_return next->id;
        for (const bool isFull : {false, true})
            for (const LigneAchat& line : purchase_.articles)
                if (isMeant(line) && isMissingNumbers(line) != isFull) co_return line.id;
        co_return 0;
    }

    // When a scan gun sends Enter even later, the same number arrives once more as a scan.
    void numberTyped(qint64 line) {
        constexpr int whole = 15;
        Numbers& own = numbers_[line];
        lastLine_ = line;
        if (!std::exchange(own.refusal, {}).isEmpty()) rebuild();
        pause_.stop();
        if (!own.areSerial() && own.next.text().size() >= whole)
            pause_ = whenGunIsDone([this, line] {
                takenWhileTyped_ = numbers_[line].next.text();
                submit(line);
            });
    }

    void submit(qint64 id) {
        pause_.stop();
        const LigneAchat* line = lineWith(id);
        const QStringList numbers = numbers_[id].next.text().split(' ', Qt::SkipEmptyParts);
        if (line && !numbers.isEmpty()) addNumbers(*line, numbers);
    }

    void forgetRefused() {
        for (auto& [id, own] : numbers_)
            if (!std::exchange(own.refusal, {}).isEmpty()) own.next.setText({});
    }

    // Adds the numbers to the line. The first one that is refused stays in the field, so that it can be corrected.
    void addNumbers(const LigneAchat& line, const QStringList& numbers) {
        Numbers& own = numbers_[line.id];
        lastLine_ = line.id;
        own.next.setText({});
        QStringList refusals;
        for (const QString& number : numbers) {
            const QString refusal = refusalOf(line, number);
            if (refusal.isEmpty()) {
                own.taken += latest_ = number;
                start(checkNumber(line.id, number));
            } else {
                if (refusals.isEmpty()) own.next.setText(number);
                refusals += refusal;
            }
        }
        refusals.removeDuplicates();
        own.refusal = refusals.join('\n');
        const LigneAchat* next = lineToFill();
        if (!typing_.isElsewhereThan(own.next)) next ? numbers_[next->id].next.focus() : paid_.focus();
        if (!refusals.isEmpty()) own.next.selectAll();  // the next scan replaces it
        rebuild();
    }

    QString refusalOf(const LigneAchat& line, const QString& number) {
        const DeviceCode code = numbers_[line.id].code;
        if (code == DeviceCode::Imei && !isValidImei(number))
            return "Le numéro IMEI " + number + " est incomplet ou mal lu.";
        if (const QString fault = validateImeiOrSerial(number, code); !fault.isEmpty()) return fault;
        if (std::ranges::any_of(numbers_, [&](const auto& each) { return each.second.taken.contains(number); }))
            return "Ce numéro a déjà été saisi sur cet achat.";
        if (isMissingNumbers(line)) return {};
        return QString{"%1 : %2 numéro(s) attendu(s), la liste est complète."}.arg(labelOf(line)).arg(line.quantite);
    }

    Task<void> checkNumber(qint64 line, QString number) {
        const auto isWanted = [=, this] {  // what is being saved may be in stock by now
            return isShown() && !form_.isSaving() && numbers_[line].taken.contains(number);
        };
        const QString refusal = co_await imeiIntakeBlocker(providers(), number, isWanted);
        if (refusal.isEmpty() || !isWanted()) co_return;
        numbers_[line].taken.removeOne(number);
        if (number == latest_)
            numbers_[line].refusal = number + " : " + refusal;
        else  // the next scan would take the refusal away at once
            showToast(context(), {.title = refusal, .description = number, .isFailure = true});
        rebuild();
    }

    void remove(qint64 line, const QString& number) {
        numbers_[line].taken.removeOne(number);
        numbers_[line].refusal.clear();
        rebuild();
    }

    // --- what becomes of the purchase

    bool askForMissingNumbers() {
        const LigneAchat* first = firstToFill();
        if (!first) return false;
        for (const LigneAchat& line : purchase_.articles) {
            if (!isMissingNumbers(line)) continue;
            Numbers& own = numbers_[line.id];
            own.refusal = QString{"%1 : il faut %2 numéro(s) %3, %4 scanné(s)."}
                              .arg(labelOf(line))
                              .arg(line.quantite)
                              .arg(own.areSerial() ? "de série" : "IMEI")
                              .arg(own.taken.size());
        }
        numbers_[first->id].next.focus();
        rebuild();
        return true;
    }

    // The focus has come here as soon as the last number was whole, but the Enter behind that isn't meant for the
    // purchase.
    void amountSubmitted() {
        const bool isOfNumber = !std::exchange(takenWhileTyped_, {}).isEmpty();
        if (!paid_.text().isEmpty())
            start(validate());
        else if (!isOfNumber)  // it may be the second one of those that have led here
            paid_.refuse("Combien avez-vous payé ? Si rien ne l’est, tapez 0 ou validez par le bouton.");
    }

    Task<void> validate() {
        ReceivedGoods received{.paid = paid_.number(), .method = *method_};
        for (const LigneAchat& line : purchase_.articles)
            if (isTracked(line)) received.numbers[line.id] = numbers_[line.id].taken;
        const bool isTooMuch = received.paid.value_or(0) > purchase_.total;
        if (form_.isSaving() || askForMissingNumbers() ||
            !form_.accepts({{paid_, isTooMuch ? "Le montant payé dépasse le total de l’achat." : ""}}))
            co_return;
        co_await finishPurchase([=, this] { return validatePurchase(providers(), view().id, received); },
                                "Achat validé : la marchandise est entrée en stock.");
    }

    Task<void> cancel() {
        const AchatModel shown = purchase_;
        if (!co_await confirmCancellation(context(), shown) || !isShown()) co_return;
        co_await finishPurchase([this, shown] { return cancelPurchase(providers(), shown); }, "Achat annulé.");
    }

    Task<void> finishPurchase(std::function<Task<AchatModel>()> work, QString outcome) {
        const bool isDone = (co_await form_.save(work)).has_value();
        if (!isShown()) co_return;
        if (isDone) co_return closePurchasePage(context(), outcome);
        providers().invalidate(purchaseProvider, view().id);  // the list may have told only a part of the purchase
    }

    // --- look

    View build(Context& context) override {
        const qint64 id = view().id;
        const auto& known = context.watch(purchaseProvider, id);
        if (!known.hasData())
            return TitledSection{
                .title = "Achat",
                .body = whileLoading(context, "L’achat n’a pas pu être chargé.", purchaseProvider, id)};
        const bool hasArrived = form_.isInDoubt() && !form_.isSaving() && known->statut != purchase_.statut;
        if (hasArrived) afterFrame([this] { form_.beginAnew(); });
        purchase_ = *known;
        if (purchase_.isPending() && std::ranges::any_of(purchase_.articles, isTracked))
            catalogue_ = context.watch(catalogueProvider).data;
        return purchase_.isPending() ? toValidate(context) : summary();
    }

    View toValidate(const Context& context) {
        const QString total = formatMoney(purchase_.total);
        const std::function<void()> validate = actionIf(!form_.isSaving(), [this] { start(this->validate()); });
        const TitledSection page{
            .title = "Valider l’achat",
            .subtitle = "Total " + total + ". Ce que vous ne réglez pas maintenant devient une dette fournisseur.",
            .actions = buildFormActions({.label = "Valider et entrer en stock",
                                         .isBusy = form_.isSaving(),
                                         .onCancel = [context] { leaveSheet(context); },
                                         .onSave = validate}),
            .body =
                PurchaseBody{
                    {subject(purchase_), received(), payment(), cancelButton()}, form_.error(), form_.isSaving()},
            .bottom = TotalActionBar{.amount = total,
                                     .caption = "Total de l’achat",
                                     .label = "Valider et faire entrer le stock",
                                     .isBusy = form_.isSaving(),
                                     .onTap = validate}};
        return ScanListener{[this](const QString& code) { takeScan(code); }, page};
    }

    View cancelButton() {
        return Row{.children = {AppButton{.label = "Annuler l’achat",
                                          .look = ButtonLook::DestructiveGhost,
                                          .onTap = actionIf(!form_.isSaving(), [this] { start(cancel()); })}}};
    }

    View received() {
        Column lines{.gap = gap8};
        for (const LigneAchat& line : purchase_.articles)
            lines.children.push_back(keyed(quint64(line.id), shown(line)));
        return PageSection{{.title = "Marchandise reçue"}, lines};
    }

    View shown(const LigneAchat& line) {
        const View heading =
            Row{.gap = gap12,
                .across = Across::Start,
                .children = {Expanded{Text{labelOf(line), {.weight = 500}}},
                             Text{"× " + formatCount(line.quantite), {.weight = 700, .equalFigures = true}}}};
        return BorderedCard{
            .padding = gap12,
            .child = Column{.gap = gap12, .children = {heading, isTracked(line) ? deviceNumbers(line) : View{}}}};
    }

    View deviceNumbers(const LigneAchat& line) {
        const Theme& theme = themeOf(context());
        const Numbers& own = numbers_[line.id];
        const qint64 id = line.id;
        const bool isComplete = !isMissingNumbers(line);
        const QColor ink = isComplete ? readableOn(theme.card, theme.accents.emerald) : theme.mutedText;
        const View counter = Row{.gap = gap8,
                                 .children = {Icon{isComplete ? "circle-check" : "scan-barcode", 16, ink},
                                              Text{QString{"%1 / %2 %3"}
                                                       .arg(own.taken.size())
                                                       .arg(line.quantite)
                                                       .arg(own.areSerial() ? "n° de série" : "IMEI"),
                                                   {.size = theme.text.small, .color = ink, .equalFigures = true}}}};
        const View field =
            FieldWithError{.field = CompactImeiSerialField{.label = "IMEI — " + labelOf(line),
                                                           .control = own.next,
                                                           .kind = own.code,
                                                           .hasFailed = !own.refusal.isEmpty(),
                                                           .takesLists = true,
                                                           .onScanned = [this, id](const QString&) { submit(id); },
                                                           .onChanged = [this, id](const QString&) { numberTyped(id); },
                                                           .onSubmitted = [this, id] { submit(id); }},
                           .help = "Scannez le code-barres de la boîte, ou tapez le numéro.",
                           .error = own.refusal};
        const View refusal = own.refusal.isEmpty() ? View{} : FieldWithError{.error = own.refusal};
        Wrap taken{.gap = gap8, .rowGap = gap8};
        for (const QString& number : own.taken)
            taken.children.push_back(keyed(number, RemovableChip{number, [this, id, number] { remove(id, number); }}));
        return Column{.gap = gap12,
                      .children = {isOfTablets(line) && !isComplete ? codeChoice(id) : View{}, counter,
                                   isComplete ? refusal : field, own.taken.isEmpty() ? View{} : taken}};
    }

    View codeChoice(qint64 line) {
        return TabletCodeChoice{numbers_[line].code, [this, line](DeviceCode code) {
                                    Numbers& own = numbers_[line];
                                    if (std::exchange(own.code, code) == code) return;
                                    own.next.setText({});
                                    own.refusal.clear();
                                    rebuild();
                                }};
    }

    View payment() {
        const View amount = AmountInputField{.label = "Montant payé",
                                             .control = paid_,
                                             .help = "Vide : rien de payé, tout devient une dette fournisseur.",
                                             .onSubmitted = [this] { amountSubmitted(); }};
        const View method = PaymentMethodPicker{.method = method_};
        return PageSection{{.title = "Règlement"}, Column{.gap = gap24, .children = {amount, method}}};
    }

    View summary() {
        forgetEntry(context());
        return TitledSection{.title = "Achat",
                             .body = PurchaseBody{{subject(purchase_), figures(purchase_), goods(purchase_),
                                                   purchase_.isValidated() ? cancelButton() : View{}},
                                                  form_.error(),
                                                  form_.isSaving()}};
    }

    AchatModel purchase_;  // the purchase that is shown now
    std::shared_ptr<const std::vector<ProduitModel>> catalogue_;
    std::map<qint64, Numbers> numbers_;  // by the line's identifier
    qint64 lastLine_ = 0;
    QString latest_;  // the number that was taken last
    TypingMeanwhile typing_;
    QStringList scans_;  // scanned numbers that have no line yet
    QString takenWhileTyped_;
    Timer pause_;
    FormState form_{[this] { rebuild(); }};
    const FormNumber paid_{form_, "montant_paye"};
    const FormChoice<ModePaiement> method_{form_, "mode_paiement"};
};

}  // namespace

Task<void> openPurchase(Context from, AchatModel purchase) {
    from.providers().setData(purchaseProvider, purchase.id, purchase);
    from.providers().invalidate(purchaseProvider, purchase.id);  // what is known may be old
    const auto outcome = co_await showPurchasePage<QString>(from, PurchaseView{purchase.id});
    if (outcome) showToast(from, {*outcome});
}

Task<bool> confirmCancellation(Context from, AchatModel purchase) {
    return showConfirmDialog(
        from,
        {.title = "Annuler l’achat ?",
         .message = purchase.isValidated() ? "Ce qui est entré en stock en ressort, et la dette fournisseur tombe."
                                           : "Rien n’est encore entré en stock : l’achat sort simplement de la liste.",
         .confirmLabel = "Annuler l’achat",
         .isDestructive = true,
         .refusalLabel = "Revenir"});
}
