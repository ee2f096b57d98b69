/*
 * Handles the phones a client gives in exchange, in three sheets: the deal itself, the entry of
 * one phone into stock, and its way out when it is given back. The deal editor gathers phones and
 * the amount the client adds, checks each number while the user goes on, and closes with a
 * TradeInDeal; nothing is saved there. The two stock sheets save through their form and close only
 * once that has worked. Users without access to the stock get a StockKeepersTask in their place,
 * and both kinds stand behind answeredOnPurpose.
 */
#include "app/shop/counter/trade_in.h"

#include "app/core/destinations.h"
#include "app/kit/choice_field.h"
#include "app/kit/code_scan.h"
#include "app/kit/device_number_field.h"
#include "app/kit/form_sheet.h"
#include "app/kit/screen.h"
#include "app/shop/parts/device_labels.h"
#include "app/shop/parts/model_fields.h"
#include "app/shop/services/imei.h"
#include "app/shop/services/stock.h"
#include "app/shop/services/stock_movements.h"

// Whoever may open the stock page may also move phones in and out; there is no separate right for
// it here.
bool entersStock(const Providers& providers) { return canAccess("/stock", providers.read(sessionProvider).session); }

// --- What the client hands over

namespace {

struct TradeInEditor {
    TradeInStart start;
    class State;
};

// The phone being entered lives in model_, number_, condition_ and defects_ until addPhone() moves
// it into phones_ and empties them for the next one. Scans, the button and submit() all go through
// addPhone(), so its checks hold for each phone entered here.
class TradeInEditor::State final : public ViewState<TradeInEditor> {
    void opened() override {
        const auto& deal = startedWith().deal;
        if (!deal) return;
        phones_ = deal->phones;
        for (TradeInPhone& phone : phones_) phone.value = 0;  // the sale works the value out
        // After a change of the basket the former amount may no longer fit. It is only quoted in
        // the message and the field stays empty, so submit() can't go through until an amount is
        // typed again.
        if (startedWith().isOpenAgain)
            complement_.refuse("Le panier a changé : combien le client ajoute-t-il maintenant ? (" +
                               formatMoney(deal->complement) + " avant)");
        else
            complement_.setNumber(deal->complement);
    }
    const TradeInStart& startedWith() const { return view().start; }

    // --- one phone

    QString number() const { return scannedDeviceNumber(number_.text()); }
    // The condition doesn't count, since it has a preset value even when nobody has touched the
    // form.
    bool isPhoneBegun() const { return *model_ || !number().isEmpty(); }

    QString numberRefusal() const {
        const QString imei = number();
        // The number is optional, so an empty one passes. The rest is judged at once from what the
        // sheet knows; what the stock says about the number follows in checkPhone().
        if (imei.isEmpty()) return {};
        if (std::ranges::any_of(phones_, [&](const TradeInPhone& phone) { return phone.imei == imei; }))
            return "Ce téléphone est déjà dans l’échange.";
        if (startedWith().numbersInSale.contains(imei)) return "Ce téléphone est dans la vente : il ne se reprend pas.";
        return isValidImei(imei) ? "" : "Ce numéro est mal lu : vérifiez chaque chiffre.";
    }

    // One above the highest key in the list, not the number of phones plus one: once the first of
    // keys 1 and 2 is removed, a count would give 2 again, whereas this gives 3.
    quint64 nextKey() const {
        quint64 last = 0;
        for (const TradeInPhone& phone : phones_) last = std::max(last, phone.key);
        return last + 1;
    }

    bool addPhone() {
        // Both fields are judged together, so both messages can show at once. Past this point the
        // model is set, which the double dereference below relies on.
        if (!form_.accepts({{model_, *model_ ? "" : "Choisissez le modèle du téléphone."}, {number_, numberRefusal()}}))
            return false;
        const QString imei = number();
        phones_.push_back({.product = **model_,
                           .imei = imei.isEmpty() ? std::nullopt : std::optional{imei},
                           .condition = *condition_,
                           .defects = defects_,
                           .key = nextKey()});
        // The phone is already in the list while its check runs. The task takes it by value,
        // because phones_ may move its elements when another one is added.
        if (!imei.isEmpty()) start(checkPhone(phones_.back()));
        model_.set({});
        number_.setText({});
        condition_.set(usualCondition);
        defects_.clear();
        return true;
    }

    // Phones whose model was chosen by hand haven't been looked up yet.
    Task<void> checkPhone(TradeInPhone phone) {
        // Held as a local until the coroutine ends, by whichever return, so that submit() can be
        // put off while the check is under way.
        const PendingInput phones = form_.pendingAddition();
        // During the waits the sheet may close or the phone be removed from the list. It is
        // therefore found by its key each time; an iterator kept from before could have become
        // invalid.
        const auto isWanted = [this, key = phone.key] { return isShown() && find(key) != phones_.end(); };
        const auto& then = startedWith().corrected;
        // Where the deal belongs to a sale being corrected, the phone may have been entered into
        // stock since. Such a phone skips the intake check, which is for phones that are still to
        // come in, and is marked as in stock.
        const bool wasEntered = then && co_await wasEnteredSince(providers(), *phone.imei, *then);
        const QString refusal = wasEntered ? "" : co_await imeiIntakeBlocker(providers(), *phone.imei, isWanted);
        if (!isWanted()) co_return;
        find(phone.key)->isInStock = wasEntered;
        if (refusal.isEmpty()) co_return;
        // A submit() that waited for this check must not go on by itself, or the deal would be
        // closed without the refused phone.
        form_.dropPostponed();
        phones_.erase(find(phone.key));
        // The message stands at the list and names the number, since the number field has been
        // emptied for the next phone by now.
        listed_.refuse(*phone.imei + " : " + refusal);
    }
    std::vector<TradeInPhone>::iterator find(quint64 key) {
        return std::ranges::find(phones_, key, &TradeInPhone::key);
    }

    // Of a phone that was recognised by its number only the amount is left to type.
    void goOn() {
        // Without a number the focus stays where it is, as the user may still want to type one.
        if (!number().isEmpty()) askAnew(complement_);
    }

    // The scan of another number adds the present phone and begins the next one.
    void takeScan(const QString& code) {
        // The normalised numbers are compared, so scanning the same phone twice doesn't begin a
        // new one. With a model and number A in the form, a scan of B adds A, empties the fields
        // and puts B in.
        const bool isNext = number() != scannedDeviceNumber(code);
        if (isNext && form_.postponesScan(context(), [this, code] { takeScan(code); })) return;
        // If the present phone is refused, the scan is dropped and the fields stay as they are. A
        // phone that has a model but no number isn't added here: the scan supplies its number.
        if (*model_ && !number().isEmpty() && isNext && !addPhone()) return;
        // A number without a model can't be added and is overwritten, which the user is told. This
        // must come before setText(), while the field still holds the old number.
        if (!*model_ && isNext) tellReplaced(context(), number_.text());
        number_.setText(scannedDeviceNumber(code));
        askAnew(complement_);
    }

    // --- the whole

    std::optional<qint64> complement() const { return complement_.number(); }

    void submit() {
        // The order matters. A phone with a model is added first, so that its check is among those
        // waited for; when submit() runs again after the wait, the model is empty and the phone
        // isn't added twice.
        if (*model_ && !addPhone()) return;
        if (form_.postpones(context(), [this] { submit(); })) return;
        // What is left is a number for which the wait has brought no model. addPhone() then
        // refuses it and asks for the model, instead of the number being lost silently.
        if (isPhoneBegun() && !addPhone()) return;
        // An amount of 0 is valid, as the optional then holds a value; only an empty or unreadable
        // field is refused.
        if (!form_.accepts({{listed_, phones_.empty() ? "Ajoutez au moins un téléphone du client." : ""},
                            {complement_, complement() ? "" : "Combien le client ajoute ? 0 s’il n’ajoute rien."}}))
            return;
        closeOverlay(context(), TradeInDeal{phones_, *complement()});
    }

    // This is only advice: with a total of 150000, an amount of 160000 changes the text, but
    // submit() accepts it.
    QString complementHelp() const {
        if (!complement()) return "La valeur de ses téléphones se calcule toute seule.";
        const qint64 total = startedWith().total;
        if (*complement() > total) return "C’est plus que le prix de vente (" + formatMoney(total) + ").";
        return "Seul ce que le client ajoute est demandé.";
    }

    // --- look

    View build(Context&) override {
        const View complement = AmountInputField{.label = "Le client ajoute",
                                                 .control = complement_,
                                                 .hint = "60000",
                                                 .help = complementHelp(),
                                                 .takesFocus = startedWith().isOpenAgain,
                                                 .onChanged = [this](const QString&) { rebuild(); }};
        // The listener surrounds the whole form, so that a scan goes to takeScan() and is not tied
        // to the number field.
        return ScanListener{[this](const QString& code) { takeScan(code); },
                            FormSheet{.title = "Échange",
                                      .subtitle = "Le client donne son ou ses téléphones + un complément.",
                                      .fields = {listed(), phone(), complement},
                                      .form = &form_,
                                      .saveLabel = "Valider l’échange",
                                      .onSave = [this] { submit(); }}};
    }

    View listed() {
        TileGroup tiles;
        // The keys let each row keep its identity when one above it is removed.
        for (const TradeInPhone& phone : phones_) tiles.tiles.push_back(keyed(phone.key, row(phone)));
        return phones_.empty() ? View{} : tiles;
    }
    View row(const TradeInPhone& phone) {
        QStringList known{phone.imei ? formatImeiGroups(phone.imei) : "", conditionLabel(phone.condition)};
        known += phone.defects;
        // The phone is looked up by key at the time of the tap, since a failed check may have
        // taken it out of the list already.
        const auto remove = [this, key = phone.key] {
            if (const auto found = find(key); found != phones_.end()) phones_.erase(found);
            rebuild();
        };
        const QString label = formatProductLabel(phone.product);
        return ActionTile{.icon = "smartphone",
                          .title = label,
                          .subtitle = joinKnown(known),
                          .trailing = IconOnlyButton{.icon = "trash-2", .label = "Retirer " + label, .onTap = remove}};
    }

    View phone() {
        const QString heading = phones_.empty() ? "Son téléphone" : "Un autre téléphone ?";
        // This entry field is shown until a model is set and the IMEI field after that. Both use
        // number_, so what was typed or scanned carries over. It refuses phones of the own stock
        // only outside a correction; there, checkPhone() decides.
        const View entry = ItemPickerField{.number = number_,
                                           .model = model_,
                                           .takesFocus = complement_.error().isEmpty() && !complement_.hasFocus(),
                                           .refusesOwnStock = !startedWith().corrected,
                                           .goOn = [this] { askAnew(complement_); },
                                           .onSkipped = [this] { submit(); }};
        const View number = ImeiSerialField{.label = "IMEI (facultatif)", .control = number_, .kind = DeviceCode::Imei};
        const View conditions = ChoiceField<QString>{.label = "État", .choice = condition_, .options = states()};
        const View add =
            AppButton{.label = "Ajouter ce téléphone", .look = ButtonLook::Outline, .icon = "plus", .onTap = [this] {
                          addPhone();
                      }};
        const Theme& theme = themeOf(context());
        // The heading carries the errors of listed_, so that they have a place even while the list
        // of phones is empty.
        const View title =
            FieldWithError{.field = Text{heading, {.size = theme.text.large, .weight = 600}}, .entry = listed_};
        const Column asked{
            .gap = gap24,
            .children = {*model_ ? View{} : entry, ModelPickerField{.model = model_, .goOn = [this] { goOn(); }},
                         *model_ ? View{number} : View{}, conditions, defects(), add}};
        return Column{.gap = gap24, .children = {title, asked}};
    }

    static std::vector<ChoiceField<QString>::Option> states() {
        std::vector<ChoiceField<QString>::Option> states;
        for (const auto& [code, label] : conditionChoices()) states.push_back({code, label});
        return states;
    }

    View defects() {
        Wrap choices{.gap = gap8, .rowGap = gap8};
        for (const QString& defect : usualDefects)
            choices.children.push_back(
                ChoicePill{.label = defect, .isChecked = defects_.contains(defect), .onTap = [this, defect] {
                               // removeOne() tells whether the defect was there: if so the tap has
                               // unchecked it, otherwise it is added at the end.
                               if (!defects_.removeOne(defect)) defects_ += defect;
                               rebuild();
                           }});
        return FieldWithError{.label = "Défauts", .field = choices};
    }

    static constexpr const char* usualCondition = "occasion";
    std::vector<TradeInPhone> phones_;
    QStringList defects_;
    // form_ must be declared before the fields below, because members are constructed in this
    // order and each field is given the form.
    FormState form_{[this] { rebuild(); }};
    const FormField listed_{form_, "telephones"};
    const FormChoice<std::optional<ProduitModel>> model_{form_, "modele"};
    const FormText number_{form_, "imei"};
    const FormChoice<QString> condition_{form_, "etat", usualCondition};
    const FormNumber complement_{form_, "complement"};
};

}  // namespace

// The result is empty when the sheet is closed without a deal, so the caller can tell that from a
// deal with an amount of 0.
Task<std::optional<TradeInDeal>> openTradeInEditor(Context from, TradeInStart start) {
    return showAdaptiveSheet<TradeInDeal>(from, TradeInEditor{std::move(start)}, {.dialogWidth = 520});
}

// --- Into stock

namespace {

// These questions open by themselves after a sale, under a hand that may still click: a click beside them isn't an
// answer, or the phone would be forgotten.
View answeredOnPurpose(View question) {
    // Both functions share this flag, and it outlives the call because each holds the pointer.
    const auto isLeft = std::make_shared<bool>(false);
    return CloseGuard{.holds = [isLeft] { return !*isLeft; },
                      .onRefused =
                          [isLeft](CloseBy how, const std::function<void()>& again) {
                              // A click outside is simply dropped. Any other way of closing sets
                              // the flag first and then tries again; in the other order the guard
                              // would still hold and refuse the second try too.
                              if (how == CloseBy::ClickOutside) return;
                              *isLeft = true;
                              again();
                          },
                      .child = std::move(question)};
}

QString described(const TradeInPhone& phone) {
    const QString imei = phone.imei.value_or(QString{});
    return formatProductLabel(phone.product) + (imei.isEmpty() ? "" : " · IMEI " + imei);
}

// Tells a seller who has no access to the stock to hand the phone on.
struct StockKeepersTask {
    QString title, subtitle, text;

    View build(Context& context) const {
        return FormSheet{.title = title,
                         .subtitle = subtitle,
                         .fields = {Text{text}},
                         .actions = {{.label = "Compris", .onTap = [context] { closeOverlay(context, false); }}}};
    }
};

struct TradeInStockEntry {
    TradeInPhone phone;
    class State;
};

class TradeInStockEntry::State final : public ViewState<TradeInStockEntry> {
    Task<void> save() {
        // A missing price counts as 0, so one test refuses both an empty field and a typed 0.
        const qint64 price = price_.number().value_or(0);
        if (!form_.accepts({{price_, price < 1 ? "Indiquez son prix d’achat." : ""}})) co_return;
        const bool isSaved = co_await form_.save(
            [this, price] { return stockInTradedPhone(providers(), view().phone, price, form_.begun()); });
        // The sheet may have gone during the wait, hence the second test. After a failed save it
        // stays open with the price still in it.
        if (isSaved && isShown()) closeOverlay(context(), true);
    }

    View build(Context& context) override {
        const std::function<void()> save = [this] { start(this->save()); };
        // The context is captured by value, as the tap comes after build() has returned. The
        // button that uses this has no action while a save is running.
        const std::function<void()> leave = [context] { closeOverlay(context, false); };
        return FormSheet{
            .title = "Entrer son téléphone en stock ?",
            .subtitle = joinKnown({described(view().phone), depotNote(context)}),
            .fields = {AmountInputField{.label = "Son prix d’achat",
                                        .control = price_,
                                        .hint = "70000",
                                        .help = "Le prix auquel vous le comptez dans votre stock."}},
            .form = &form_,
            .onSave = save,
            .actions = {
                {.label = "Pas maintenant", .look = ButtonLook::Outline, .onTap = actionIf(!form_.isBusy(), leave)},
                {.label = "Entrer en stock", .isBusy = form_.isBusy(), .onTap = save}}};
    }

    FormState form_{[this] { rebuild(); }};
    const FormNumber price_{form_, "prix"};
};

}  // namespace

Task<bool> openTradeInStockEntry(Context from, TradeInPhone phone) {
    const StockKeepersTask task{.title = "Son téléphone reste à entrer en stock",
                                .subtitle = described(phone),
                                .text = "Remettez-le à la personne qui s’occupe du stock. Il est noté dans la vente."};
    const View sheet = entersStock(from) ? View{TradeInStockEntry{phone}} : task;
    // Only a successful entry closes with true. “Pas maintenant”, “Compris” and a sheet closed
    // without a value all give false.
    co_return (co_await showAdaptiveSheet<bool>(from, answeredOnPurpose(sheet))).value_or(false);
}

// --- Out again

namespace {

struct TradeInReturn {
    class State;
};

class TradeInReturn::State final : public ViewState<TradeInReturn> {
    Task<void> save() {
        // The number goes through three steps, each of which can end the task: the look-up, the
        // user's confirmation and the save. The same normalised number is used in all of them,
        // even if the field changes meanwhile.
        const QString number = scannedDeviceNumber(number_.text());
        if (!form_.accepts({{number_, validateImeiOrSerial(number)}})) co_return;
        const auto phone = co_await form_.look([this, number] { return findPhoneForSale(providers(), number); });
        if (!phone || !isShown()) co_return;
        // The phone may be found and yet not be in stock. The test also has to precede the
        // question, which reads the product from inStock.
        if (!phone->inStock) co_return number_.refuse("Ce téléphone n’est pas dans votre stock.");
        // Any phone in stock may have been scanned by mistake.
        const Question question{
            .title = "Est-ce bien le téléphone du client ?",
            .message = formatProductLabel(phone->inStock->produit) + " · " + number + " sortira de votre stock.",
            .confirmLabel = "Oui, le rendre",
            .isDestructive = true};
        // The dialog is awaited first and the sheet tested after it, because it may have been
        // closed while the question was open.
        if (!co_await showConfirmDialog(context(), question) || !isShown()) co_return;
        const bool isOut = co_await form_.save(
            [=, this] { return returnTradedPhone(providers(), phone->inStock->produit.id, number); });
        if (isOut && isShown()) closeOverlay(context());
    }

    View build(Context& context) override {
        // Scanning, the enter key and the button share this one path, so a scan alone can't take a
        // phone out: the question still comes in between.
        const std::function<void()> save = [this] { start(this->save()); };
        const std::function<void()> leave = [context] { closeOverlay(context); };
        return FormSheet{
            .title = "Rendre son téléphone au client",
            .subtitle = "Seulement s’il n’est plus repris en échange et se trouve dans votre stock.",
            .fields = {ImeiSerialField{.label = "Numéro du téléphone rendu",
                                       .control = number_,
                                       .takesFocus = true,
                                       .onScanned = [save](const QString&) { save(); },
                                       .onSubmitted = save}},
            .form = &form_,
            .onSave = save,
            .actions = {
                {.label = "Pas maintenant", .look = ButtonLook::Outline, .onTap = actionIf(!form_.isBusy(), leave)},
                {.label = "Sortir du stock", .isBusy = form_.isBusy(), .onTap = save}}};
    }

    FormState form_{[this] { rebuild(); }};
    const FormText number_{form_, "imei"};
};

}  // namespace

Task<void> openTradeInReturn(Context from) {
    const StockKeepersTask task{
        .title = "Rendre son téléphone au client",
        .subtitle = "Seulement s’il n’est plus repris en échange.",
        .text = "S’il est déjà en stock, demandez à la personne qui s’occupe du stock de l’en sortir."};
    const View sheet = entersStock(from) ? View{TradeInReturn{}} : task;
    // The result is dropped: the sheet does the whole return itself, and the caller only learns
    // that it has closed.
    co_await showAdaptiveSheet<bool>(from, answeredOnPurpose(sheet));
}
