/*
 * Shows one purchase: while it is pending, a form that takes device numbers and payment, and
 * afterwards a summary. Scans pass through takeScan() and sortScans(), typed numbers through
 * numberTyped() and submit(); both ways lead to add(), which lists a number under its line and
 * starts a look-up that may take it back. validate() goes on only when no line lacks numbers.
 * build() renews purchase_ from purchaseProvider, and the other methods work on that copy. The
 * page closes with a text that openPurchase() shows as a toast.
 */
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
#include "engine/views/typed_run.h"

View PurchaseBody::build(Context& context) const {
    const double margin = context.find<PageFrame>().isInDialog ? 20 : gap16;
    const View fields = Column{.gap = gap24, .children = sections};
    // Placed outside the locked part and below it, so only the sections are locked during a save.
    const View alert =
        error.isEmpty() ? View{} : Box{.padding = {margin, gap8, margin, gap12}, .child = DestructiveAlert{error}};
    return Column{.children = {Shrinking{PageBody{lockedWhile(isSaving, fields)}}, alert}};
}

namespace {

// Joins nom and modele with a space: "Phone" and "X2" give "Phone X2". Without a modele, trimmed()
// takes away the space that join() leaves at the end. A line without a product has an empty label.
QString labelOf(const LigneAchat& line) {
    if (!line.produit) return {};
    return QStringList{line.produit->nom, line.produit->modele.value_or(QString{})}.join(' ').trimmed();
}
// A line without a product counts as untracked, so no numbers are asked for it.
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
    // Whatever is neither pending nor validated is treated as cancelled, and its total is struck
    // through.
    const bool isCancelled = !purchase.isPending() && !purchase.isValidated();
    return SubjectCard{
        .title = purchase.numero,
        .facts = {purchase.fournisseur.value_or(QString{}), formatDateDayMonthYear(purchase.purchaseDate())},
        .trailing = PurchaseTotal{purchase.total, isCancelled}};
}

// Called by summary() alone, where the purchase is no longer pending. That is why the note may
// read "not validated" as cancelled.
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
    // The amount of a row is worked out here: 3 devices at 200000 give 600000.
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
    // Without this the pause could run out after the page has closed and still call submit().
    void closed() override { pause_.stop(); }

    // The numbers that are typed for the devices of one line.
    struct Numbers {
        FormText next;
        DeviceCode code = DeviceCode::Imei;
        // Accepted numbers in the order they came. checkNumber() may still take one out again.
        QStringList taken;
        bool areSerial() const { return code == DeviceCode::SerialNumber; }
    };

    struct Refused {
        QString number, why;
    };
    // Makes the entry on the first call for a line and gives the same one afterwards. A std::map
    // doesn't move its entries, so a reference stays valid when other lines get theirs. As a call
    // may insert, the methods that use it aren't const.
    Numbers& numbersOf(qint64 line) { return numbers_.try_emplace(line, Numbers{{form_, "numeros"}}).first->second; }
    static constexpr auto alreadyTaken = "Ce numéro a déjà été saisi sur cet achat.";

    // The pointer leads into purchase_, which build() replaces, so it must be looked up again
    // after each wait and not be kept. It is null when the purchase has no such line.
    const LigneAchat* lineWith(qint64 id) const {
        const auto found = std::ranges::find(purchase_.articles, id, &LigneAchat::id);
        return found == purchase_.articles.end() ? nullptr : &*found;
    }
    // A line of 3 devices with 2 numbers is missing one. An untracked line is missing none.
    bool isMissingNumbers(const LigneAchat& line) {
        return isTracked(line) && numbersOf(line.id).taken.size() < line.quantite;
    }
    bool hasField(const LigneAchat& line) {  // unless it would take away what is typed there
        return isMissingNumbers(line) || !numbersOf(line.id).next.text().isEmpty();
    }
    // A purchase doesn't tell whether its devices are tablets, so the catalogue is asked.
    bool isOfTablets(const LigneAchat& line) const {
        // False as long as the catalogue isn't loaded, so the choice between IMEI and serial
        // number may appear a little later than the line.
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
    // Nobody knows its model, but a serial number is a tablet's.
    const LigneAchat* lineFor(const QString& number) {
        // Whatever isn't a valid IMEI counts as a serial number. The line to fill next is taken if
        // its kind fits, otherwise the first unfilled line of the right kind. If no line fits, it
        // is still the next one, whose add() then tells why the number is refused. Null means that
        // no line lacks a number.
        const auto takesIt = [this, isSerial = !isValidImei(number)](const LigneAchat& line) {
            return isMissingNumbers(line) && numbersOf(line.id).areSerial() == isSerial;
        };
        const LigneAchat* next = lineToFill();
        const auto other = std::ranges::find_if(purchase_.articles, takesIt);
        return (next && takesIt(*next)) || other == purchase_.articles.end() ? next : &*other;
    }
    // A line of 5 with 3 numbers taken adds 2, and an untracked or full line adds nothing.
    qint64 missingCount() {
        qint64 missing = 0;
        for (const LigneAchat& line : purchase_.articles)
            if (isMissingNumbers(line)) missing += line.quantite - numbersOf(line.id).taken.size();
        return missing;
    }

    void takeScan(const QString& code) {
        // takenWhileTyped_ holds a number that the pause submitted from the field. If it arrives
        // again as the next scan, it is dropped without a word. The exchange empties the member,
        // so a further scan of that number is reported as a duplicate. During a save the exchange
        // isn't reached.
        if (form_.isSaving() || code == std::exchange(takenWhileTyped_, {})) return;
        // A code still waiting in scans_ is on no line yet, so isTaken() alone would let it in
        // twice.
        if (isTaken(code) || scans_.contains(code))
            return showToast(context(), {.title = alreadyTaken, .description = code, .isFailure = true});
        noteEntry(context());
        for (auto& [id, own] : numbers_)  // a misread one gives way to the next
            if (!own.next.error().isEmpty()) own.next.setText({});
        scans_ += code;
        // Counts the waiting codes as if they will fit: with 2 numbers missing and 2 scans
        // waiting, the focus moves to the payment before they are sorted.
        if (missingCount() <= scans_.size()) paid_.focus();
        // Only the scan that finds the queue empty starts the loop. Later ones are appended and
        // picked up by the loop that is running, as two loops would both take codes off the front.
        if (scans_.size() == 1) start(sortScans());
    }

    Task<void> sortScans() {
        // Held until the coroutine ends, so it covers the whole queue and not just one code.
        const PendingInput scans = form_.pendingAddition();
        while (!scans_.isEmpty()) {
            const QString code = scans_.front();
            const auto model = co_await modelBehind(providers(), code);
            if (!isShown()) co_return;
            // Removed only after the wait. Until then the code has to stay in the queue, so that a
            // second scan of it is recognised and the size doesn't fall to 0, which would let the
            // next scan start another loop.
            scans_.removeFirst();
            // A recognised model may go only to a line of that model. lineFor() has to choose just
            // for a code whose model is unknown.
            if (const LigneAchat* line = model ? lineOf(*model) : lineFor(code)) {
                const bool isSerial = numbersOf(line->id).areSerial();
                // If cleaning as a serial number fails, the code is kept as it came, so that the
                // refusal can show it.
                const QString number = isSerial ? cleanSerialNumber(code).value_or(code) : scannedDeviceNumber(code);
                // add() gives an empty text when the number is taken. refuse() then removes an
                // older refusal of the same number and lists nothing new.
                refuse(number, add(*line, number));
            } else {
                refuse(code, model ? *model->modele +
                                         " n’est pas sur cet achat. S’il y est sous un autre nom, tapez son "
                                         "numéro dans sa ligne."
                                   : "La liste est complète : aucun autre numéro n’est attendu.");
            }
        }
    }

    // Finds the line for a recognised model, and null only if no tracked line is meant by it.
    const LigneAchat* lineOf(const TacRecognition& model) {
        const auto isMeant = [&](const LigneAchat& line) {
            return isTracked(line) && model.includes(line.produit->id, line.produit->nom);
        };
        const LigneAchat* next = lineToFill();
        if (next && isMeant(*next)) return next;
        // The first round looks for a line that still lacks numbers, the second for a full one. A
        // full line is returned on purpose: add() can then answer that its list is complete,
        // instead of the caller saying that the model isn't on the purchase.
        for (const bool isFull : {false, true})
            for (const LigneAchat& line : purchase_.articles)
                if (isMeant(line) && isMissingNumbers(line) != isFull) return &line;
        return nullptr;
    }

    // When a scan gun sends Enter even later, the same number arrives once more as a scan.
    void numberTyped(qint64 line) {
        constexpr int whole = 15;
        Numbers& own = numbersOf(line);
        lastLine_ = line;
        // Each change stops the pause that is running, so a number or a pasted list is submitted
        // only when the typing rests.
        pause_.stop();
        // An IMEI has 15 digits: after 14 characters nothing happens, from 15 on the pause begins.
        // A serial number has no fixed length that would show it is whole, so it waits for Enter
        // or a scan.
        if (!own.areSerial() && own.next.text().size() >= whole)
            pause_ = whenGunIsDone([this, line] {
                // Has to be noted before submit(), which empties the field. takeScan() and
                // amountSubmitted() use it to recognise what the gun sends afterwards.
                takenWhileTyped_ = numbersOf(line).next.text();
                submit(line);
            });
    }

    // One that is refused stays in the field, so that it can be corrected. Of a pasted list the others are taken.
    void submit(qint64 id) {
        // Enter may come before the pause is over, and the same field must not be submitted twice.
        pause_.stop();
        const LigneAchat* line = lineWith(id);
        Numbers& own = numbersOf(id);
        const QStringList numbers = own.next.text().split(' ', Qt::SkipEmptyParts);
        if (!line || numbers.isEmpty()) return;
        // Only a single number is checked in the field. With several the error is cleared, the
        // field emptied, and each number goes through add() by itself, so those refused end up in
        // the list of refusals.
        own.next.refuse(numbers.size() == 1 ? refusalOf(*line, numbers.front()) : QString{});
        if (!own.next.error().isEmpty()) return;
        own.next.setText({});
        for (const QString& number : numbers) refuse(number, add(*line, number));
    }

    // Gives why it is refused, if it is.
    QString add(const LigneAchat& line, const QString& number) {
        if (const QString refusal = refusalOf(line, number); !refusal.isEmpty()) return refusal;
        numbersOf(line.id).taken += number;
        lastLine_ = line.id;
        // The number counts as taken from here on, so the next one needn't wait for the answer. If
        // the look-up objects, checkNumber() takes the number out again.
        start(checkNumber(line.id, number));
        // True only while somebody stands in an empty number field. The focus then follows to the
        // next line that lacks a number, or to the payment when none does. Otherwise it stays
        // where the user has put it.
        const bool isAwaitingNumber = std::ranges::any_of(numbers_, [](const auto& each) {
            return each.second.next.hasFocus() && each.second.next.text().isEmpty();
        });
        const LigneAchat* next = lineToFill();
        if (isAwaitingNumber) next ? numbersOf(next->id).next.focus() : paid_.focus();
        return {};
    }

    // Looks through all lines, as the same number can't belong to two of them.
    bool isTaken(const QString& number) const {
        return std::ranges::any_of(numbers_, [&](const auto& each) { return each.second.taken.contains(number); });
    }

    // Gives an empty text when the number may be added. Room on the line is checked last, so a
    // misread number on a full line is told as misread, and a duplicate as a duplicate.
    QString refusalOf(const LigneAchat& line, const QString& number) {
        const DeviceCode code = numbersOf(line.id).code;
        if (code == DeviceCode::Imei && !isValidImei(number))
            return "Le numéro IMEI " + number + " est incomplet ou mal lu.";
        if (const QString fault = validateImeiOrSerial(number, code); !fault.isEmpty()) return fault;
        if (isTaken(number)) return alreadyTaken;
        if (isMissingNumbers(line)) return {};
        return QString{"%1 : %2 numéro(s) attendu(s), la liste est complète."}.arg(labelOf(line)).arg(line.quantite);
    }

    // It stays listed with the reason, for whoever looks through the phones later. Without one it is listed no more.
    void refuse(const QString& number, const QString& why) {
        // An older entry goes first, so a number is listed once, with its latest reason.
        // received() relies on that when it uses the number as key.
        std::erase_if(refused_, [&](const Refused& each) { return each.number == number; });
        if (!why.isEmpty()) refused_.push_back({number, why}), form_.dropPostponed();  // it has to be seen first
        rebuild();
    }

    Task<void> checkNumber(qint64 line, QString number) {
        const PendingInput help = form_.pendingLookUp();
        // Asked during the look-up and again after it, because the number may have been removed,
        // the page closed or a save begun in the meantime.
        const auto isWanted = [=, this] {  // what is being saved may be in stock by now
            return isShown() && !form_.isSaving() && numbersOf(line).taken.contains(number);
        };
        const QString refusal = co_await imeiIntakeBlocker(providers(), number, isWanted);
        if (refusal.isEmpty() || !isWanted()) co_return;
        // The line lacks a number again from here on, so validate() will ask for another one.
        numbersOf(line).taken.removeOne(number);
        refuse(number, refusal);
        providers().invalidate(purchaseProvider, view().id);  // a colleague may have taken in these goods just now
    }

    void remove(qint64 line, const QString& number) {
        numbersOf(line).taken.removeOne(number);
        rebuild();
    }

    // --- what becomes of the purchase

    bool askForMissingNumbers() {
        const LigneAchat* first = firstToFill();
        if (!first) return false;
        for (const LigneAchat& line : purchase_.articles) {
            if (!isMissingNumbers(line)) continue;
            Numbers& own = numbersOf(line.id);
            own.next.refuse(QString{"%1 : il faut %2 numéro(s) %3, %4 scanné(s)."}
                                .arg(labelOf(line))
                                .arg(line.quantite)
                                .arg(own.areSerial() ? "de série" : "IMEI")
                                .arg(own.taken.size()));
        }
        numbersOf(first->id).next.focus();
        return true;
    }

    // The focus has come here as soon as the last number was whole, but the Enter behind that isn't meant for the
    // purchase.
    void amountSubmitted() {
        // The exchange lets one Enter pass without a complaint about the empty amount; the next
        // one is taken seriously. If an amount has been typed, Enter validates in either case.
        const bool isOfNumber = !std::exchange(takenWhileTyped_, {}).isEmpty();
        if (!paid_.text().isEmpty())
            start(validate());
        else if (!isOfNumber)  // it may be the second one of those that have led here
            paid_.refuse("Combien avez-vous payé ? 0 si vous ne payez rien maintenant.");
    }

    Task<void> validate() {
        // Filled before the checks, but a postponed call starts validate() anew and so reads
        // amount, method and numbers again.
        ReceivedGoods received{.paid = paid_.number(), .method = *method_};
        // Untracked lines get no entry in received.numbers.
        for (const LigneAchat& line : purchase_.articles)
            if (isTracked(line)) received.numbers[line.id] = numbersOf(line.id).taken;
        // An empty amount counts as 0 for this comparison only; received.paid stays empty. Paying
        // exactly the total is allowed.
        const bool isTooMuch = received.paid.value_or(0) > purchase_.total;
        // The order matters, as || stops at the first true. Postponing comes before the search for
        // missing numbers, because scans that are still being sorted would be counted as missing.
        if (form_.isSaving() || form_.postpones(context(), [this] { start(validate()); }) || askForMissingNumbers() ||
            !form_.accepts({{paid_, isTooMuch ? "Le montant payé dépasse le total de l’achat." : ""}}))
            co_return;
        co_await finishPurchase([=, this] { return validatePurchase(providers(), view().id, received); },
                                "Achat validé : la marchandise est entrée en stock.");
    }

    Task<void> cancel() {
        // A copy, because build() may replace purchase_ while the dialog is open. What is
        // cancelled is then the purchase that the question was about.
        const AchatModel shown = purchase_;
        if (!co_await confirmCancellation(context(), shown) || !isShown()) co_return;
        co_await finishPurchase([this, shown] { return cancelPurchase(providers(), shown); }, "Achat annulé.");
    }

    Task<void> finishPurchase(std::function<Task<AchatModel>()> work, QString outcome) {
        // Shared by validation and cancellation. Success closes the page with the outcome, failure
        // leaves it open and has the purchase loaded again.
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
        // After a save whose result is in doubt, a changed status is taken as the sign that it
        // went through. The comparison needs the old status, so it has to come before purchase_ is
        // replaced.
        const bool hasArrived = form_.isInDoubt() && !form_.isSaving() && known->statut != purchase_.statut;
        // Put off until the frame is done, so that the form doesn't change while it is being
        // built.
        if (hasArrived) afterFrame([this] { form_.beginAnew(); });
        purchase_ = *known;
        // The catalogue serves only to tell tablets among tracked lines, so a summary or a
        // purchase without tracked devices doesn't ask for it.
        if (purchase_.isPending() && std::ranges::any_of(purchase_.articles, isTracked))
            catalogue_ = context.watch(catalogueProvider).data;
        return purchase_.isPending() ? toValidate(context) : summary();
    }

    View toValidate(const Context& context) {
        const QString total = formatMoney(purchase_.total);
        const std::function<void()> validate = actionIf(!form_.isBusy(), [this] { start(this->validate()); });
        const TitledSection page{
            .title = "Valider l’achat",
            .subtitle = "Total " + total + ". Ce que vous ne réglez pas maintenant devient une dette fournisseur.",
            .actions = buildFormActions({.label = "Valider et entrer en stock",
                                         .isBusy = form_.isBusy(),
                                         .onCancel = [context] { leaveSheet(context); },
                                         .onSave = validate}),
            .body =
                PurchaseBody{
                    {subject(purchase_), received(), payment(), cancelButton()}, form_.error(), form_.isSaving()},
            .bottom = TotalActionBar{.amount = total,
                                     .caption = "Total de l’achat",
                                     .label = "Valider et faire entrer le stock",
                                     .isBusy = form_.isBusy(),
                                     .onTap = validate}};
        return ScanListener{[this](const QString& code) { takeScan(code); }, page};
    }

    // Used for a pending purchase and for a validated one.
    View cancelButton() {
        return Row{.children = {AppButton{.label = "Annuler l’achat",
                                          .look = ButtonLook::DestructiveGhost,
                                          .onTap = actionIf(!form_.isSaving(), [this] { start(cancel()); })}}};
    }

    View received() {
        Column lines{.gap = gap8};
        for (const LigneAchat& line : purchase_.articles)
            lines.children.push_back(keyed(quint64(line.id), shown(line)));
        // Refused numbers follow below all lines. Removing a chip calls refuse() without a reason,
        // which only drops the entry.
        for (const auto& [number, why] : refused_)
            lines.children.push_back(
                keyed(number,
                      FieldWithError{.field = RemovableChip{number, [=, this] { refuse(number, {}); }}, .error = why}));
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
        const Numbers& own = numbersOf(line.id);
        // The callbacks keep the identifier and not the line, since the line lies in purchase_ and
        // may be gone by the time they run.
        const qint64 id = line.id;
        // Decides the counter's icon and colour: a line of 3 with 2 numbers shows "2 / 3" in the
        // muted colour, and with the third it turns green.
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
                                                           .hasFailed = !own.next.error().isEmpty(),
                                                           .takesLists = true,
                                                           .onScanned = [this, id](const QString&) { submit(id); },
                                                           .onChanged = [this, id](const QString&) { numberTyped(id); },
                                                           .onSubmitted = [this, id] { submit(id); }},
                           .help = "Scannez le code-barres de la boîte, ou tapez le numéro.",
                           .entry = own.next};
        Wrap taken{.gap = gap8, .rowGap = gap8};
        for (const QString& number : own.taken)
            taken.children.push_back(keyed(number, RemovableChip{number, [this, id, number] { remove(id, number); }}));
        // The choice of code disappears when the line is full, while hasField() keeps the field
        // for as long as text stands in it.
        return Column{.gap = gap12,
                      .children = {isOfTablets(line) && !isComplete ? codeChoice(id) : View{}, counter,
                                   hasField(line) ? field : View{}, own.taken.isEmpty() ? View{} : taken}};
    }

    View codeChoice(qint64 line) {
        return TabletCodeChoice{numbersOf(line).code, [this, line](DeviceCode code) {
                                    Numbers& own = numbersOf(line);
                                    // Choosing the same kind again leaves the typed text alone. A
                                    // change empties the field, as the text was meant for the
                                    // other kind, but numbers already taken stay on the line.
                                    if (std::exchange(own.code, code) == code) return;
                                    own.next.setText({});
                                    rebuild();
                                }};
    }

    View payment() {
        const View amount = AmountInputField{.label = "Montant payé",
                                             .control = paid_,
                                             .help = "0 si vous ne payez rien : tout devient une dette fournisseur.",
                                             .onSubmitted = [this] { amountSubmitted(); }};
        const View method = PaymentMethodPicker{.method = method_};
        return PageSection{{.title = "Règlement"}, Column{.gap = gap24, .children = {amount, method}}};
    }

    // A validated purchase can still be cancelled from here, a cancelled one offers no action.
    View summary() {
        forgetEntry(context());
        return TitledSection{.title = "Achat",
                             .body = PurchaseBody{{subject(purchase_), figures(purchase_), goods(purchase_),
                                                   purchase_.isValidated() ? cancelButton() : View{}},
                                                  form_.error(),
                                                  form_.isSaving()}};
    }

    AchatModel purchase_;  // the purchase that is shown now
    // Null until the catalogue has been loaded.
    std::shared_ptr<const std::vector<ProduitModel>> catalogue_;
    std::map<qint64, Numbers> numbers_;  // by the line's identifier
    // The line that was last typed in or given a number. lineToFill() prefers it as long as it
    // lacks one.
    qint64 lastLine_ = 0;
    QStringList scans_;  // scanned numbers that have no line yet
    std::vector<Refused> refused_;
    QString takenWhileTyped_;
    Timer pause_;
    FormState form_{[this] { rebuild(); }};
    const FormNumber paid_{form_, "montant_paye"};
    const FormChoice<ModePaiement> method_{form_, "mode_paiement"};
};

}  // namespace

Task<void> openPurchase(Context from, AchatModel purchase) {
    // The provider gets the purchase before it is marked as old. In the other order the copy
    // handed in would pass for a fresh one.
    from.providers().setData(purchaseProvider, purchase.id, purchase);
    from.providers().invalidate(purchaseProvider, purchase.id);  // what is known may be old
    const auto outcome = co_await showPurchasePage<QString>(from, PurchaseView{purchase.id});
    // Leaving the page without validating or cancelling gives no outcome and no toast.
    if (outcome) showToast(from, {*outcome});
}

// Only asks: the cancelling itself is left to whoever called. The message depends on whether the
// goods have already entered the stock.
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
