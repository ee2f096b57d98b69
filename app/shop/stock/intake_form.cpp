/*
 * Runs the sheet in which stock is entered, taken out or recounted, with one line per model. Scans
 * queue in scans_ until sortScans() gives them one by one to a line that fits or to a new one;
 * numbers typed by hand arrive through the callbacks of the lines, and judgeNumbers() compares
 * both kinds across the whole form. save() waits for scans and model lookups, checks every line,
 * then sends them in turn and takes each out of lines_ once it is recorded, so lines_ holds what
 * is still to be sent. Both openers at the end go through fillIn() and read its count of entries
 * kept on the computer.
 */
#include "app/shop/stock/intake_form.h"

#include <deque>
#include <set>

#include "app/core/openers.h"
#include "app/kit/code_scan.h"
#include "app/kit/form_sheet.h"
#include "app/kit/input_filters.h"
#include "app/kit/quantity_field.h"
#include "app/kit/screen.h"
#include "app/shop/parts/device_labels.h"
#include "app/shop/parts/party_fields.h"
#include "app/shop/services/clients.h"
#include "app/shop/services/imei.h"
#include "app/shop/services/stock.h"
#include "app/shop/services/stock_entry_queue.h"
#include "app/shop/stock/intake_line_editor.h"
#include "app/shop/stock/stock_actions.h"
#include "engine/views/awaited.h"

namespace {

struct KindTexts {
    QString title, save, reasonHint;
};
KindTexts textsOf(SensMouvement kind) {
    switch (kind) {
        case SensMouvement::entrer: return {"Entrée en stock", "Enregistrer l’entrée", "Arrivage, retour d’un client…"};
        case SensMouvement::sortir: return {"Sortie de stock", "Enregistrer la sortie", "Casse, don, prêt…"};
        case SensMouvement::ajuster: return {"Inventaire", "Enregistrer le comptage", "Inventaire, erreur de saisie…"};
    }
    // Reached only by a value outside the three cases, for which all texts are empty.
    return {};
}

struct StockIntakeForm {
    IntakeStart begin;
    class State;
};

// Lines are shared pointers, so a coroutine or callback that holds one can go on using it after
// the line has left lines_.
class StockIntakeForm::State final : public ViewState<StockIntakeForm> {
    using Line = std::shared_ptr<StockIntakeLine>;
    using DeviceRow = StockIntakeLine::Row;

    SensMouvement kind() const { return view().begin.kind; }
    bool isEntry() const { return kind() == SensMouvement::entrer; }

    // The form starts with one line, which is why lines_.front() is valid below. A number that
    // came along is treated like a scan, so it may end up in another line than this first one.
    void opened() override {
        const IntakeStart& begin = view().begin;
        addIntakeLine(begin.product)->purchasePrice.setNumber(begin.purchasePrice);
        supplier_.setText(begin.supplier);
        if (!begin.number.isEmpty()) return takeScan(begin.number);
        if (const auto& devices = lines_.front()->rows(); !devices.empty()) devices.front()->number.focus();
    }

    // --- lines

    Line addIntakeLine(const std::optional<ProduitModel>& model = {}) {
        // A line can outlive the form while a coroutine still holds it. The weak pointer is
        // therefore tested before the callback touches this.
        const StockIntakeLine::Owner owner{.onChanged =
                                               [this, own = weak_from_this()] {
                                                   if (!own.expired()) lineChanged();
                                               },
                                           .onNumber =
                                               [this, own = weak_from_this()](const DeviceRow& row) {
                                                   if (!own.expired()) numberChanged(row);
                                               }};
        const auto line = std::make_shared<StockIntakeLine>(kind(), owner);
        // Must be set before the line is added: an empty lines_ is how the first line is told from
        // later ones.
        line->isForPhones = lines_.empty() && view().begin.goods == Rayon::telephone;
        // In the list before its model is chosen, so that lineChanged() finds it there if the
        // choice calls back.
        lines_.push_back(line);
        if (model) line->selectModel(*model);
        rebuild();
        return line;
    }

    void lineChanged() {
        rebuild();
        if (kind() != SensMouvement::ajuster || lines_.empty()) return;
        const auto& model = lines_.front()->model();
        // The exchange stores the new id and gives the old one, so a count begins once for each
        // change of model. With counted_ at 0 and model 7 it compares 0 with 7 and starts; at the
        // next change of the line it compares 7 with 7 and does not.
        if (model && std::exchange(counted_, model->id) != model->id) start(beginCount(*model));
    }

    Task<void> beginCount(ProduitModel model) {
        counts_.clear();
        const std::optional<qint64> count = co_await inStock(model);
        // The model may have been changed during the wait, and then the late answer is dropped.
        // After a failed request counts_ stays empty, and areQuantitiesMeant() compares nothing.
        if (counted_ == model.id && count) counts_ = {*count};
    }

    // Keeps two cases apart: 0 means that the depot has no article of this model, nothing means
    // that the service gave no answer.
    Task<std::optional<qint64>> inStock(ProduitModel model) {
        try {
            const auto article = co_await articleInDepot(providers(), view().begin.stockId, model);
            co_return article ? article->quantite : 0;
        } catch (const ApiException&) {  // the count is recorded all the same, once there is a line
            co_return std::nullopt;
        }
    }

    // A line with a refusal stays in sight.
    void foldBut(const Line& inWork) {
        for (const Line& line : lines_) {
            const bool isRefused =
                std::ranges::any_of(line->rows(), [](const DeviceRow& row) { return !row->refusal.isEmpty(); });
            // A line without a model stays open as well, because its model has still to be chosen.
            line->isCollapsed = line != inWork && line->model() && !isRefused;
        }
        rebuild();
    }

    void addByHand() {
        const Line line = addIntakeLine();
        foldBut(line);
        line->scanned.focus();
    }

    void remove(const Line& line) {
        // The argument may refer to an element of lines_ itself, which the erasing moves about.
        // The copy keeps the value that is compared steady, and the line alive until the end of
        // the statement.
        std::erase(lines_, Line{line});
        // The removed line may have held the other half of a double, whose refusal must now go.
        judgeNumbers();
        rebuild();
    }

    void reopen(const Line& line) {
        line->isCollapsed = false;
        rebuild();
    }

    // --- numbers

    void numberChanged(const DeviceRow& row) {
        for (const Line& line : lines_) line->problem.clear();
        judgeNumbers();
        rebuild();
        // Only a valid IMEI is looked up; a serial number gets no further check here. The number
        // goes along as it is now, so that checkNumber() can tell later whether the row still
        // holds it.
        if (const QString number = row->cleanNumber(); isValidImei(number)) start(checkNumber(row, number));
    }

    // While the entry is being saved the service judges its numbers by itself, and they may be in stock by now.
    Task<void> checkNumber(DeviceRow row, QString number) {
        // Asked again after the waits: an answer counts only while the form is shown, no save is
        // running and the row still has the number that was asked about.
        const auto isWanted = [=, this] { return isShown() && !form_.isSaving() && row->cleanNumber() == number; };
        // Holds if the number is found among the entries that wait to be sent. Otherwise the
        // answer of the service replaces it, and an empty one means that nothing stands against
        // the number.
        QString refusal = "Déjà saisi : son entrée attend d’être envoyée.";
        if (!co_await isInPendingEntry(providers(), number))
            refusal = co_await imeiIntakeBlocker(providers(), number, isWanted);
        if (refusal.isEmpty() || !isWanted()) co_return;
        // Kept apart from the refusal that is shown, since judgeNumbers() works that one out anew
        // each time and would overwrite it.
        row->checkRefusal = refusal;
        judgeNumbers();
        // Whoever types the price by now has the number below the edge of a low window.
        if (!row->number.hasFocus())
            showToast(context(), {.title = refusal, .description = formatImeiGroups(number), .isFailure = true});
    }

    // Judges all numbers of all lines, since one may be wrong because another one is the same.
    void judgeNumbers() {
        // Filled in the order of the lines, so of two equal numbers the first stays accepted and
        // the second is refused, even when they are in different lines.
        std::set<QString> known;
        for (const Line& line : lines_) {
            bool isChanged = false;
            for (const DeviceRow& row : line->rows()) {
                const QString number = row->cleanNumber();
                const QString misread = number.isEmpty() ? "" : validateImeiOrSerial(number, line->codeAsked());
                const bool isNumbered = !number.isEmpty() && misread.isEmpty();
                // Only a well-formed number is inserted. Two rows that both hold the same first
                // few digits are not called doubles while they are being typed.
                const bool isDoubled = isNumbered && !known.insert(number).second;
                // The first reason that applies wins: the refusal of the last save, then the check
                // by the service, then a double, then a misread number. A malformed number of 14
                // characters shows nothing yet, one of 15 shows why it is wrong.
                const QString refusal = !row->saveRefusal.isEmpty()    ? row->saveRefusal
                                        : !row->checkRefusal.isEmpty() ? row->checkRefusal
                                        : isDoubled                    ? "Ce numéro est saisi deux fois."
                                        : number.size() == 15          ? misread
                                                                       : "";  // a shorter number is still being typed
                // Rows without news are skipped, so changed() is called just for lines in which
                // something differs. The number is in known by then, so a skipped row still counts
                // for doubles.
                if (refusal == row->refusal && isNumbered == row->isNumbered) continue;
                // Only a new refusal unfolds the line here, not one that was there before.
                if (refusal != row->refusal && !refusal.isEmpty()) line->isCollapsed = false;
                row->refusal = refusal;
                row->isNumbered = isNumbered;
                isChanged = true;
            }
            if (isChanged) line->changed();
        }
    }

    // --- scans: each device goes to the line of its model

    void takeScan(const QString& code) {
        if (form_.isSaving())
            return showToast(context(), {.title = "Enregistrement en cours : scannez-le ensuite.", .isFailure = true});
        noteEntry(context());
        scans_.push_back({scannedDeviceNumber(code), form_.pendingAddition(), std::make_shared<Awaited>(context())});
        // Only the scan that finds the queue empty starts the sorting. A scan stays at the front
        // until its line is known, so one that comes meanwhile makes the size 2 and is picked up
        // by the loop that is already running.
        if (scans_.size() == 1) start(sortScans());
    }

    Task<void> sortScans() {
        // Handed to a line whose model is still being looked up, and the loop then ends with the
        // scan left at the front. As the queue is not empty, takeScan() starts no second loop, so
        // the sorting goes on through this call.
        const std::function<void()> again = [this] { start(sortScans()); };
        while (!scans_.empty() && isShown()) {
            // The phone may be of the model that is being looked up.
            for (const Line& line : lines_)
                if (line->form.postponesScan(context(), again)) co_return rebuild();
            const QString number = scans_.front().number;
            // Three ways in turn: the number is in a line already, a line is known to fit, or the
            // service is asked. Only the last one waits.
            if (!reopenKnown(number) && !giveToLine(number)) co_await recognise(number);
            const Scan scan = std::move(scans_.front());
            scans_.pop_front();
            sorted_ += number;
            // Nothing when no line took the number, as with a serial number that no line counts.
            // The price typed behind it then has no place either.
            const Line line = lineWith(number);
            // Part of the price was lost, so what the line shows may be wrong. isAccepted() asks
            // about it before the entry is saved.
            if (line && scan.price->hasLostKeys()) line->unpriced = number;
            if (scan.price->arrives() && line) {
                foldBut(line);
                line->askPrice(number);
            }
            rebuild();
        }
    }

    // A number may be in a line already because a slow gun has typed it there, before its last key told that it was a
    // scan.
    bool reopenKnown(const QString& number) {
        // sortScans() notes a number in sorted_ after this check. A number that the gun has typed
        // itself is therefore not reported at its first scan, while a second scan is.
        const Line line = lineWith(number);
        if (!line) return false;
        reopen(line);
        if (!line->model() && scannedDeviceNumber(line->scanned.text()) == number) {
            line->scanned.setText({});  // the model is asked for again: the line may have been down
            line->scanned.setText(number);
        } else if (sorted_.contains(number))
            showToast(context(), {.title = "Déjà scanné", .description = number, .isFailure = true});
        return true;
    }

    Line lineWith(const QString& number) const {
        return lastWhere([&](const Line& line) { return line->numbers().contains(number); });
    }
    // Searches from the back, so the newest of several fitting lines wins. Gives a null line when
    // none fits.
    Line lastWhere(const auto& isMeant) const {
        const auto found = std::find_if(lines_.rbegin(), lines_.rend(), isMeant);
        return found == lines_.rend() ? nullptr : *found;
    }

    // The line that has the focus, or the last open one when none has it.
    Line lineInWork() const {
        const Line typedInto = lastWhere([](const Line& line) { return line->isTypedInto(); });
        return typedInto ? typedInto : lastWhere([](const Line& line) { return !line->isCollapsed; });
    }

    static void addNumberTo(const Line& line, const QString& number) {
        line->isCollapsed = false;
        // The first number goes through the scan field because a text set there is what has the
        // model looked up.
        line->wantsFirstNumber() ? line->scanned.setText(number) : line->addNumber(number);
    }

    // Gives the number to a line that is known to fit, without asking the service for the model.
    bool giveToLine(const QString& number) {
        const Line inWork = lineInWork();
        // A serial number counts as dealt with even if no line took it, so that recognise() never
        // asks for the model behind one.
        if (!isValidImei(number)) return giveSerialNumber(inWork, number), true;
        const auto isAlike = [&](const Line& line) { return line->isOfSameModel(number); };
        const Line alike = inWork && isAlike(inWork) ? inWork : lastWhere(isAlike);
        // The focus comes to the first number by itself, which says nothing of the phone.
        const bool isChosen = inWork && inWork->isTypedInto() && !inWork->numbers().isEmpty();
        // The line in work gets the number in three cases: the user is typing in it and it has
        // numbers already, it still lacks its first number, or it wants more and has the same name
        // as a line that is known to fit. Otherwise the line that fits gets it, and without one
        // the caller asks the service.
        const bool isMeantHere = inWork && (isChosen || inWork->wantsFirstNumber() ||
                                            (alike && inWork->wantsNumber() && inWork->isOfSameName(*alike)));
        if (!isMeantHere && !alike) return false;
        addNumberTo(isMeantHere ? inWork : alike, number);
        return true;
    }

    // A phone's box tells its serial number, too.
    void giveSerialNumber(const Line& inWork, const QString& number) {
        const auto takesThem = [](const Line& line) { return line->countsSerialNumbers(); };
        // The line in work comes first, then the newest that counts serial numbers. If there is
        // none, the number is dropped and the user is told what to scan instead.
        const Line line = inWork && takesThem(inWork) ? inWork : lastWhere(takesThem);
        if (line) return addNumberTo(line, number);
        showToast(context(), {.title = "C’est un numéro de série : scannez l’IMEI, sur la même boîte.",
                              .description = "Pour une tablette sans IMEI, ajoutez d’abord un autre modèle.",
                              .isFailure = true});
    }

    // Asks the service for the model. When no line fits it, the number gets a line of its own.
    Task<void> recognise(QString number) {
        const auto known = co_await modelBehind(providers(), number);  // the next scans wait for this one
        if (!isShown()) co_return;
        // Read after the wait, because the user may have gone to another line meanwhile.
        const Line inWork = lineInWork();
        // For a recognised model only a line of that model will do. An unknown one goes to the
        // line in work if that still wants a number; in all other cases the number gets a new
        // line.
        const Line line = known ? lineOf(*known, inWork) : inWork && inWork->wantsNumber() ? inWork : nullptr;
        if (line) co_return addNumberTo(line, number);
        // With a single variant the new line starts with its model chosen. With two or more it
        // starts without one, and the user has to choose.
        const bool isSettled = known && known->variantes.size() == 1;
        addNumberTo(addIntakeLine(isSettled ? std::optional{known->variantes.front()} : std::nullopt), number);
    }

    Line lineOf(const TacRecognition& known, const Line& inWork) const {
        const auto isMeant = [&](const Line& line) {
            // Relies on isTracked() being true only for a line that has a model, since the model
            // is read right after it.
            return line->isTracked() && known.includes(line->model()->id, line->model()->nom);
        };
        return inWork && isMeant(inWork) ? inWork : lastWhere(isMeant);
    }

    // --- what is wrong

    QString nameOf(const Line& line) const {
        const auto index = std::ranges::find(lines_, line) - lines_.begin();
        return line->label(QString{"Modèle %1"}.arg(index + 1));
    }

    QString formatIntakeError(const Line& line, const QString& message) const {
        // A single line needs no name unless others were recorded before it. If two of three
        // models are recorded and the third fails, one line is left, yet the message names it and
        // lists the two that are done.
        const bool isOneOfMany = lines_.size() > 1 || !recorded_.isEmpty();
        const QString done = recorded_.isEmpty() ? ""
                                                 : QString{"\nDéjà enregistré%1 : %2."}.arg(
                                                       recorded_.size() > 1 ? "s" : "", recorded_.join(", "));
        return (isOneOfMany ? nameOf(line) + " : " : "") + message + done;
    }

    void refuse(const Line& line, const QString& message) {
        line->problem = message;
        reopen(line);
    }

    void refuse(const Line& line, const DeviceRow& row, const QString& message) {
        // isAccepted() passes over the numbers of a line that is saved without them, so the line
        // has to go back to its numbers for this refusal to count.
        if (line->isWithoutNumbers()) line->setWithoutNumbers(false);
        row->saveRefusal = message;
        judgeNumbers();
        const auto index = std::ranges::find(line->rows(), row) - line->rows().begin();
        refuse(line, QString{"Appareil %1 : %2"}.arg(index + 1).arg(message));
        row->number.focus();
    }

    // Finds the place in the form that a failure belongs to. The clauses are tried from the top,
    // so those that know the field or the device must stay above those that have just a message.
    void refuse(const Line& line, const std::exception_ptr& failure) {
        try {
            std::rethrow_exception(failure);
        } catch (const MissingPurchasePriceError& refusal) {
            line->costs.refuse(refusal.message);
            reopen(line);
        } catch (const ImeiRefuse& refusal) {
            refuse(line, line->rowOfDeclared(refusal.index), refusal.message);
        } catch (const ValidationError& refusal) {
            refuse(line, refusal.message);
        } catch (const ApiException& refusal) {
            refuse(line, refusal);
        } catch (...) {
            refuse(line, "L’enregistrement a échoué. Réessayez.");
        }
    }

    void refuse(const Line& line, const ApiException& refusal) {
        DeviceRow refused;
        // The service names its errors by the position of the device among those declared: the
        // first is "imeis.0.numero". Each declared row is written, also with an empty text, which
        // clears what an earlier attempt left; the loop ends where no declared row is left.
        for (int i = 0; const DeviceRow row = line->rowOfDeclared(i); ++i) {
            row->saveRefusal = refusal.fieldError(QString{"imeis.%1.numero"}.arg(i));
            if (!refused && !row->saveRefusal.isEmpty()) refused = row;
        }
        if (refused && line->isWithoutNumbers()) line->setWithoutNumbers(false);
        line->form.refuse(std::make_exception_ptr(refusal));
        judgeNumbers();
        refuse(line, refusal.message);
        // Last, when the line is open again and has its numbers back.
        if (refused) refused->number.focus();
    }

    // --- saving

    StockLine typed(const Line& line) const {
        // Reason, supplier and client are asked once for the whole form, and copied here into each
        // line that is checked or sent.
        StockLine typed = line->typed();
        typed.reason = reason_.text();
        typed.supplier = supplier_.text();
        if (*client_) typed.clientId = client_->id;
        return typed;
    }

    bool isAccepted() {
        // What the last attempt refused is dropped before the numbers are judged again, since a
        // save refusal outranks all others in judgeNumbers().
        for (const Line& line : lines_) line->forgetRefusals();
        judgeNumbers();
        for (const Line& line : lines_) {
            for (const DeviceRow& row : line->rows()) {
                // An empty price is allowed here. A text that gives no number is refused as too
                // large.
                const bool isPriced = row->price.text().isEmpty() || typedNumber(row->price.text());
                const QString refusal = isPriced ? row->refusal : "Le prix est trop grand.";
                if (!refusal.isEmpty() && !line->isWithoutNumbers()) return refuse(line, row, refusal), false;
            }
        }
        bool areFilled = true;
        for (const Line& line : lines_ | std::views::reverse) {  // the first that lacks something gets the focus last
            const QString noModel = line->model() ? "" : "Choisissez le modèle concerné.",
                          noCount = line->quantity.text().isEmpty() ? "Combien y en a-t-il ?" : "";
            // Taken out as it is read, so a lost price holds the entry up once. Saving again
            // passes, with the price or without it.
            const QString unpriced = std::exchange(line->unpriced, {});
            const QString noPrice = unpriced.isEmpty()  ? ""
                                    : line->unitPrice() ? "Vérifiez le prix de chaque téléphone, puis enregistrez."
                                                        : "Indiquez le prix, ou enregistrez sans lui.";
            if (line->form.accepts(
                    {{line->chosenModel, noModel}, {line->quantity, noCount}, {line->purchasePrice, noPrice}}))
                continue;
            areFilled = false;
            reopen(line);
            if (!unpriced.isEmpty()) line->askPrice(unpriced);  // it may not be on the screen yet
        }
        // The fields of the whole form are judged only when no line lacks anything, so that the
        // focus stays with the line.
        if (!areFilled ||
            !form_.accepts({{supplier_, misplacedNumber(supplier_)}, {reason_, misplacedNumber(reason_)}}))
            return false;
        for (const Line& line : lines_) {
            if (line->isTracked() && !line->form.accepts(line->condition.refusals())) return reopen(line), false;
            // Every line goes through the full check before any is sent. Otherwise a faulty third
            // line would show up only after two were recorded.
            if (const std::exception_ptr refusal = refusalOf(line)) return refuse(line, refusal), false;
        }
        return true;
    }

    // The last price leads on to these fields, also whoever types one number after the other.
    static QString misplacedNumber(const FormText& text) {
        // Fifteen digits in a row anywhere in the text are refused; a phone number of ten digits
        // passes.
        static const QRegularExpression deviceNumber{"\\d{15}"};
        return text.text().contains(deviceNumber) ? "C’est le numéro d’un appareil : ajoutez-le par « Un autre »." : "";
    }

    // A trial run of the check that send() makes again for its result. The refusal is returned as
    // an exception so that refuse() can treat it like a failure while sending.
    std::exception_ptr refusalOf(const Line& line) const {
        try {
            checkStockLine(kind(), typed(line));
            return nullptr;
        } catch (const ValidationError&) {
            return std::current_exception();
        }
    }

    // Enter passes no missing price by, though its line may be folded away.
    void submit() {
        // With one folded line that has no price, the first Enter opens it and asks, and the next
        // one saves, since the line is no longer folded. The button calls save() directly and
        // skips this.
        const auto isUnpriced = [](const Line& line) { return line->isCollapsed && !line->unitPrice(); };
        const auto unpriced = std::ranges::find_if(lines_, isUnpriced);
        if (!isEntry() || unpriced == lines_.end()) return start(save());
        const Line line = *unpriced;
        foldBut(line);
        line->askPrice();
    }

    Task<void> save() {
        // The scans that are still being sorted belong to the entry, and so do models that are being recognised.
        const auto postpones = [this](FormState& form) { return form.postpones(context(), [this] { start(save()); }); };
        if (postpones(form_)) co_return;
        for (const Line& line : lines_)
            if (postpones(line->form)) co_return;
        // The order matters: a save that is running is left alone before isAccepted() resets any
        // refusal, and the user is asked about quantities only when all else is in order.
        if (form_.isSaving() || lines_.empty() || !isAccepted() || !co_await areQuantitiesMeant()) co_return;
        const bool isSaved = co_await form_.save([this] { return sendLines(); });
        if (!isSaved || !isShown()) co_return;
        if (!isScanWaiting()) co_return closeOverlay(context(), waiting_);
        // Otherwise an error in the next entry would list these models as just recorded. waiting_
        // is kept, since fillIn() wants the total at closing.
        recorded_.clear();  // whoever has scanned on meanwhile enters the next ones here
        showToast(context(), {.title = "Stock mis à jour.", .description = "La suite est à enregistrer."});
    }

    Task<bool> areQuantitiesMeant() {
        // Goes through a copy, because the form lives on while the user answers and lines_ may
        // change.
        for (const Line& line : std::vector{lines_})
            if (!co_await isQuantityMeant(context(), line->quantity)) co_return reopen(line), false;
        if (kind() != SensMouvement::ajuster || counts_.empty()) co_return true;
        const Line line = lines_.front();
        // Two layers of nothing: without the outer value the look itself did not come through, and
        // the save stops. Without the inner one the service gave no stock, and the count is
        // recorded without a comparison.
        const auto now = co_await form_.look([this, line] { return inStock(*line->model()); });
        if (!now || !isShown()) co_return false;
        if (!*now) co_return true;
        // Copied before the new figure is added, so that the question compares it with the earlier
        // ones. With 5 at the beginning, 4 now and 6 typed, known is {5} while counts_ grows to
        // {5, 4}, and to {5, 4, 6} once the user agrees.
        const std::vector<qint64> known = counts_;
        counts_.push_back(**now);
        if (!co_await mayReplaceCount(context(), known, **now, line->quantity)) co_return false;
        counts_.push_back(line->quantity.number().value_or(0));
        co_return true;
    }

    // Each line leaves the form as soon as it is recorded, so that it is never sent again.
    Task<void> sendLines() {
        // If the second of three lines fails, the first is gone and the other two stay, so saving
        // again begins with the second.
        while (!lines_.empty() && isShown()) {
            const Line line = lines_.front();
            std::exception_ptr failure;
            try {
                co_await send(line);
            } catch (...) {
                failure = std::current_exception();
            }
            if (failure) {
                refuse(line, failure);
                // Thrown on after the line has been marked, so that form_ learns of the failure
                // and save() does not close the sheet.
                std::rethrow_exception(failure);
            }
            lines_.erase(lines_.begin());
            rebuild();
        }
    }

    Task<void> send(Line line) {
        StockLine complete = typed(line);
        // The photo goes first because the movement carries the name that the upload gives. If the
        // upload fails, nothing of this line has been recorded.
        if (!line->condition.photo->isEmpty()) complete.condition.photo = co_await uploadPhoto(line);
        const NewMovement movement{
            .kind = kind(),
            .stockId = view().begin.stockId,
            .movement = checkStockLine(kind(), complete),
            .begun = form_.begun(),
        };
        const qint64 count = movement.movement.quantite;
        const QString label = line->label() + " · " + formatCountOf(count, "appareil");
        // Only an entry can be kept on the computer for later, which makes this false. For the
        // other kinds a failure is thrown and the line stays in the form.
        bool isSent = true;
        if (isEntry())
            isSent = co_await enterOrKeep(providers(), movement, label);
        else
            co_await recordStockMovement(providers(), movement);
        waiting_ += !isSent;
        recorded_ += line->label() + (isSent ? "" : " (gardé sur l’ordinateur)");
    }

    Task<QString> uploadPhoto(Line line) {
        // Carries the reason out of the handler, so that the message can say that it was the photo
        // that failed and that the entry can go without it.
        QString refusal;
        try {
            const QStringList photos = co_await uploadAdded(line->condition.photo, [this](const FormPart& photo) {
                return uploadStockPhoto(providers(), view().begin.stockId, photo);
            });
            co_return photos.front();
        } catch (const ApiException& failure) {
            refusal = failure.message;
        }
        throw ApiException{"La photo n’a pas pu partir. " + refusal +
                           " Vous pouvez aussi la retirer, et l’ajouter plus tard."};
    }

    // --- look

    // Also tells the refusals of fields that are out of sight.
    QString problem() const {
        for (const Line& line : lines_)
            if (!line->problem.isEmpty()) return formatIntakeError(line, line->problem);
        for (const Line& line : lines_)
            if (!line->form.error().isEmpty()) return formatIntakeError(line, line->form.error());
        return form_.error();
    }

    // A model lookup in any line counts as busy and disables the button. Enter still works then:
    // save() postpones itself until the lookup is done.
    bool isBusy() const {
        return form_.isBusy() || std::ranges::any_of(lines_, [](const Line& line) { return line->form.isWaiting(); });
    }

    View build(Context& context) override {
        const std::function<void()> save = [this] { start(this->save()); };
        const auto& product = view().begin.product;
        std::vector<View> fields;
        // The key ties each view to its line, so that removing the first line does not pass its
        // fields on to the second.
        for (const Line& line : lines_) fields.push_back(keyed(line->key, shown(line)));
        // A line that comes while somebody types here leaves the field alone.
        const Column rest{.gap = gap24, .children = {isEntry() ? another() : View{}, party(), reason()}};
        fields.push_back(keyed("rest", rest));
        const View form =
            FormSheet{.title = textsOf(kind()).title,
                      .subtitle = joinKnown({product ? formatProductLabel(*product) : "", depotNote(context)}),
                      .fields = fields,
                      .error = problem(),
                      .isSaving = isBusy(),
                      .onSave = actionIf(!lines_.empty(), [this] { submit(); }),
                      .actions = {{.label = isBusy() ? "Enregistrement…" : intakeSubmitLabel(),
                                   .isBusy = isBusy(),
                                   .onTap = actionIf(!lines_.empty() && !isBusy(), save)}}};
        if (!isEntry()) return form;
        return ScanListener{
            .onScan = [this](const QString& code) { takeScan(code); }, .child = form, .takesLateScans = true};
    }

    QString intakeSubmitLabel() const {
        if (lines_.size() > 1) return QString{"Enregistrer %1 modèles"}.arg(lines_.size());
        const bool isWithoutNumbers =
            !lines_.empty() && lines_.front()->isWithoutNumbers() && !lines_.front()->rows().empty();
        return isWithoutNumbers ? "Enregistrer sans IMEI" : textsOf(kind()).save;
    }

    View shown(const Line& line) {
        // Holds the line itself: the parameter refers to an element of lines_, which may have
        // moved by the time of the tap.
        const auto remove = [this, line] { this->remove(line); };
        if (line->isCollapsed)
            return IntakeLineSummary{.line = line, .onReopen = [this, line] { reopen(line); }, .onRemove = remove};
        const int index = int(std::ranges::find(lines_, line) - lines_.begin());
        return Column{.gap = gap12,
                      .children = {lines_.size() > 1 ? View{IntakeLineHeader{index + 1, remove}} : View{},
                                   StockIntakeLineEditor{line, line->revision()}}};
    }

    View another() {
        const View add = AppButton{.label = "Autre modèle",
                                   .look = ButtonLook::Outline,
                                   .icon = "plus",
                                   .onTap = actionIf(!form_.isSaving(), [this] { addByHand(); })};
        if (scans_.empty()) return Row{.children = {add}};
        const QColor& ink = themeOf(context()).mutedText;
        return Row{.gap = gap12, .children = {add, Spinner{16, ink}, Text{"Recherche du modèle…", {.color = ink}}}};
    }

    View party() {
        if (isEntry()) return SupplierNameField{.name = supplier_};
        // A recount has no other party. A withdrawal offers the clients only to a user who may
        // choose them.
        if (kind() == SensMouvement::ajuster || !mayChooseClients(providers())) return {};
        const View picker =
            ClientPickerField{.client = client_, .placeholder = "Aucun client (facultatif)", .isOptional = true};
        const View add =
            AppButton{.label = "Nouveau client", .look = ButtonLook::Outline, .icon = "user-plus", .onTap = [this] {
                          start(addClient());
                      }};
        return Column{.gap = gap8, .children = {picker, Row{.children = {add}}}};
    }

    Task<void> addClient() {
        const auto client = co_await showClientForm(context());
        // Leaving the client form without a result keeps the client that was chosen before.
        if (!client || !isShown()) co_return;
        noteEntry(context());
        client_.choose(client);
    }

    View reason() {
        return LabelledTextField{.label = "Motif", .control = reason_, .hint = textsOf(kind()).reasonHint};
    }

    struct Scan {
        QString number;
        // Makes save() wait for as long as the scan exists, which is until its number has found
        // its line.
        PendingInput entry;
        std::shared_ptr<Awaited> price;  // which is typed behind the scan, and has its place once the line is known
    };
    std::vector<Line> lines_;
    std::deque<Scan> scans_;      // that have no line yet
    QStringList sorted_;          // scanned numbers that were given to a line
    QStringList recorded_;        // the models that this form has recorded
    int waiting_ = 0;             // the number of entries that wait for a connection
    qint64 counted_ = 0;          // the model that is counted
    std::vector<qint64> counts_;  // of it: when its count began, as the user was told since, and what was sent
    // Must stay above the fields below: members are built in the order of their declaration, and
    // these take form_ in their constructors.
    FormState form_{[this] { rebuild(); }};
    const FormText reason_{form_, "motif"}, supplier_{form_, "tiers_nom"};
    const FormChoice<std::optional<ClientModel>> client_{form_, "client_id"};
};

// Gives the number of entries that wait for a connection, or nothing when the user has left the form.
Task<std::optional<int>> fillIn(Context from, IntakeStart start) {
    // Nothing when the sheet was left without saving. Comparing that with 0 gives false, so no
    // message appears then.
    const auto waiting = co_await showAdaptiveSheet<int>(from, StockIntakeForm{std::move(start)}, {.dialogWidth = 640});
    if (waiting > 0)  // some of it may have arrived: nobody knows before the line is better
        showToast(from, {.title = "Enregistré sur l’ordinateur",
                         .description = "Tolvi termine l’envoi dès que la connexion le permet."});
    co_return waiting;
}

}  // namespace

// True only when all was recorded by the service: an entry kept on the computer gives 1 or more, a
// form that was left gives nothing, and neither equals 0.
Task<bool> openStockIntakeForm(Context from, IntakeStart start) { co_return co_await fillIn(from, start) == 0; }

Task<bool> openDeviceEntry(Context from, ArrivedDevice device) {
    const std::optional<StockModel> depot = co_await depotInUse(from);
    if (!depot) co_return false;
    const IntakeStart start{
        .stockId = depot->id, .number = device.number, .purchasePrice = device.price, .supplier = device.supplier};
    // Unlike openStockIntakeForm(), this also counts an entry that is kept on the computer as
    // done. False means that there was no depot or that the user left the form.
    co_return (co_await fillIn(from, start)).has_value();
}
