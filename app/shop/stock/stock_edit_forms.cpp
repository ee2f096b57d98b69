/*
 * Four sheets change what lies in stock: a numbered device, the cost of its repair, a counted
 * article, and the quantity at which to warn. The State of each form holds its fields, bound to
 * one FormState. Saving checks what was typed with accepts, sends it through form_.save, and
 * closes the sheet with the result if it is still shown. The repair, and the article where its
 * count is at stake, first read the present value, because it may have changed since the sheet was
 * opened.
 */
#include "app/shop/stock/stock_edit_forms.h"

#include "app/kit/device_number_field.h"
#include "app/kit/form_sheet.h"
#include "app/kit/input_filters.h"
#include "app/kit/photo_picker.h"
#include "app/kit/quantity_field.h"
#include "app/kit/screen.h"
#include "app/shop/parts/model_fields.h"
#include "app/shop/services/stock.h"
#include "app/shop/services/stock_edits.h"
#include "app/shop/services/stock_movements.h"
#include "app/shop/stock/stock_actions.h"

namespace {

View sideBySide(const View& left, const View& right) {
    return Row{.gap = gap12, .across = Across::Start, .children = {Expanded{left}, Expanded{right}}};
}

// --- One device

struct DeviceEditForm {
    qint64 stock = 0;
    ProduitModel product;
    AppareilModel device;
    class State;
};

class DeviceEditForm::State : public ViewState<DeviceEditForm> {
    void opened() override {
        const AppareilModel& device = view().device;
        // The cost is filled in even for a user who isn't shown its field, because save sends it
        // with the other values: left blank, it would go out as no cost.
        cost_.setNumber(device.prixAchat);
        price_.setNumber(device.prixVente);
        number_.setText(device.numeroImei.value_or(QString{}));
        colour_.setText(device.couleur.value_or(QString{}));
        model_.set(view().product);
    }

    View build(Context& context) override {
        const View price = AmountInputField{.label = "Prix de vente", .control = price_};
        const View prices = seesMargins(context.watch(sessionProvider))
                                ? sideBySide(AmountInputField{.label = "Prix d’achat", .control = cost_}, price)
                                : price;
        return FormSheet{
            .title = "Modifier l’appareil",
            .subtitle = formatProductLabel(view().product),
            .fields = {prices, ImeiSerialField{.label = "IMEI", .control = number_, .kind = codeAskedOf(**model_)},
                       LabelledTextField{.label = "Couleur", .control = colour_, .hint = "Noir"},
                       ModelPickerField{.model = model_, .offersOnlyTracked = true}},
            .form = &form_,
            .onSave = [this] { start(save()); }};
    }

    Task<void> save() {
        const QString number = normalizeDeviceIdentifier(number_.text());
        // An unchanged number isn't checked again, so a device whose stored number would fail can
        // still get a new price. An emptied field passes too. Only a number that differs from the
        // stored one, after normalizing, has to fit what the chosen model asks for.
        const bool isNumberNew = !number.isEmpty() && number != view().device.numeroImei;
        if (!form_.accepts({{number_, isNumberNew ? validateImeiOrSerial(number, codeAskedOf(**model_)) : ""}}))
            co_return;
        const DeviceEntry typed{cost_.number(), price_.number(), colour_.trimmed(), number, (*model_)->id};
        const auto device = co_await form_.save(
            [this, typed] { return updateDevice(providers(), view().stock, view().product, view().device, typed); });
        if (device && isShown()) closeOverlay(context(), *device);
    }

    // The fields below are built from form_, and members are initialised in the order they are
    // declared, so it has to stay above them.
    FormState form_{[this] { rebuild(); }};
    const FormNumber cost_{form_, "prix_achat"}, price_{form_, "prix_vente"};
    const FormText number_{form_, "numero_imei"}, colour_{form_, "couleur"};
    const FormChoice<std::optional<ProduitModel>> model_{form_, "produit_id"};
};

// --- The cost of a repair, which adds to the device's own

struct RepairCostForm {
    qint64 stock = 0;
    ProduitModel product;
    AppareilModel device;
    class State;
};

class RepairCostForm::State : public ViewState<RepairCostForm> {
    // Before the first attempt this is the cost the sheet was opened with, and a missing one
    // counts as 0. From then on it is the base that addRepair found, so the text on the sheet
    // follows a change made elsewhere.
    qint64 costSoFar() const { return costBefore_.value_or(view().device.prixAchat.value_or(0)); }
    qint64 repair() const { return repair_.number().value_or(0); }

    View build(Context& context) override {
        const AmountInputField field{.label = inCurrency("Coût de la réparation"),
                                     .control = repair_,
                                     .hint = "5.000",
                                     .takesFocus = true,
                                     .onChanged = [this](const QString&) { rebuild(); }};
        return FormSheet{
            .title = "Réparation",
            .subtitle = formatProductLabel(view().product),
            .fields = {field, seesMargins(context.watch(sessionProvider)) ? outcome(themeOf(context)) : View{}},
            .form = &form_,
            .onSave = [this] { start(save()); }};
    }

    // The text has two lines even before an amount is typed, so that nothing moves then.
    View outcome(const Theme& theme) const {
        const TextStyle second{.size = theme.text.small, .color = theme.mutedText};
        const QString sum = formatMoney(costSoFar()) + " + " + formatMoney(repair()) + " = ";
        if (repair() > 0)
            return Column{.children = {Text{sum + formatMoney(costSoFar() + repair()), {.weight = 600}},
                                       Text{"Nouveau prix de revient", second}}};
        return Column{.children = {Text{"Il s’ajoute au prix d’achat (" + formatMoney(costSoFar()) + ").",
                                        {.color = theme.mutedText}},
                                   Text{" ", second}}};
    }

    Task<void> save() {
        if (!form_.accepts({{repair_, repair() > 0 ? "" : "Tapez ce que la réparation a coûté."}})) co_return;
        const auto device = co_await form_.save([this] { return addRepair(); });
        // The cost that was sent matters only while it is in doubt whether it was stored. Once the
        // outcome is known, either way, a next attempt starts afresh from the cost it reads.
        if (!form_.isInDoubt()) costSent_.reset();
        if (device && isShown()) closeOverlay(context(), *device);
    }

    // Adds the repair to the device's present cost. An earlier attempt may have added it already, and a colleague
    // another one.
    Task<AppareilModel> addRepair() {
        // Say the cost is 100000 and the repair 5000, so 105000 goes out and the reply is lost.
        // The next attempt may read 105000, equal to costSent_: the repair is in already and the
        // base stays 100000. Or it reads 100000: nothing was stored. Both send 105000 again, and
        // the repair counts once. Reading 112000 instead means that the cost was changed
        // elsewhere, and the user has to look.
        const AppareilModel now = co_await deviceNow(providers(), view().stock, view().product.id, view().device);
        const std::optional<qint64> cost = now.prixAchat.value_or(0);
        // If the amount was corrected to 7000 between two attempts, a stored 105000 still leads
        // back to 100000, and 107000 is sent.
        const auto before = costSent_ && cost == costSent_ ? costBefore_ : cost;
        const auto known = std::exchange(costBefore_, before);
        if (costSent_ && known != before) {
            // Forgetting the sent cost here lets the user save once more after checking: the next
            // attempt then takes the cost it reads as its base.
            costSent_.reset();
            throw ApiException{"Le prix d’achat vient de changer : il est de " + formatMoney(now.prixAchat) +
                               ". Vérifiez s’il compte déjà cette réparation."};
        }
        // The entry is made from the record just read, not from the one the sheet opened with, so
        // that changes made to its other values in the meantime aren't undone.
        DeviceEntry entry = entryOf(now, view().product.id);
        // costSent_ is set before the request, since a request that fails on the way may still
        // have been carried out.
        entry.prixAchat = costSent_ = *before + repair();
        co_return co_await updateDevice(providers(), view().stock, view().product, now, entry);
    }

    FormState form_{[this] { rebuild(); }};
    const FormNumber repair_{form_, "prix_achat"};
    std::optional<qint64> costBefore_, costSent_;  // without the repair, and with it
};

// --- A reference without numbers

struct ArticleEditForm {
    ArticleStockModel article;
    class State;
};

class ArticleEditForm::State : public ViewState<ArticleEditForm> {
    const ArticleStockModel& article() const { return view().article; }
    QString knownName() const { return article().produit ? article().produit->nom : QString{}; }

    void opened() override {
        name_.setText(knownName());
        quantity_.setNumber(article().quantite);
        // The list starts with the count the user sees. Its length tells save whether a count was
        // looked up or sent since.
        counts_ = {article().quantite};
        cost_.setNumber(article().coutMoyen);
        price_.setNumber(article().prixVente);
        photos_.set({.kept = article().photos});
    }

    View build(Context& context) override {
        const View quantity = QuantityField{.label = "Quantité", .control = quantity_};
        const View counted =
            seesMargins(context.watch(sessionProvider))
                ? sideBySide(quantity, AmountInputField{.label = "Prix d’achat (unité)", .control = cost_})
                : quantity;
        return FormSheet{.title = "Modifier l’article",
                         .subtitle = stockArticleLabel(article()),
                         .fields = {LabelledTextField{.label = "Nom", .control = name_}, counted,
                                    AmountInputField{.label = "Prix de vente", .control = price_},
                                    PhotoPicker{.photos = photos_, .most = 6, .label = "Photos (facultatif)"}},
                         .form = &form_,
                         .onSave = [this] { start(save()); }};
    }

    Task<void> save() {
        const QString name = name_.trimmed();
        const std::optional<qint64> quantity = quantity_.number();
        // A quantity of 0 is accepted, as the test is whether a number was typed. The sale price
        // may stay empty only where the article had none.
        if (!form_.accepts({{name_, name.size() < 2 ? "Donnez un nom à l’article." : ""},
                            {quantity_, quantity ? "" : "Combien en avez-vous ?"},
                            {price_, article().prixVente && !price_.number() ? "Indiquez le prix de vente." : ""}}))
            co_return;
        // A count that was once sent may have been stored although the save failed. With 5 shown,
        // 8 sent and 5 typed again, quantity equals the first value, yet counts_ holds more than
        // one entry and the check runs again.
        const bool isCounted = quantity != article().quantite || counts_.size() > 1;
        if (isCounted && !co_await mayCount()) co_return;
        if (!isShown()) co_return;
        if (isCounted) counts_.push_back(*quantity);
        const ArticleEntry typed{name, quantity, cost_.number(), price_.number()};
        if (co_await form_.save([this, typed] { return send(typed); }) && isShown()) closeOverlay(context(), true);
    }

    Task<bool> mayCount() {
        if (!co_await isQuantityMeant(context(), quantity_)) co_return false;
        const auto now = co_await form_.look([this] { return quantityNow(); });
        if (!now || !isShown()) co_return false;
        // The copy is taken before the new count is added, so that the question can set what the
        // user has known so far against what was found now.
        const std::vector<qint64> known = counts_;
        counts_.push_back(*now);
        co_return co_await mayReplaceCount(context(), known, *now, quantity_);
    }

    Task<qint64> quantityNow() {
        try {
            const auto now = co_await articleInDepot(providers(), article().stockId, *article().produit);
            if (now) co_return now->quantite;
        } catch (const ApiException&) {  // the save that follows tells what there is to tell
        }
        // An article not found in the depot, like a failed look, gives the count the sheet was
        // opened with, so that the check doesn't stop the save.
        co_return article().quantite;
    }

    Task<void> send(ArticleEntry typed) {
        typed.photos = co_await uploadAdded(
            photos_, [this](const FormPart& photo) { return uploadStockPhoto(providers(), article().stockId, photo); });
        co_await updateStockArticle(providers(), article(), typed);
    }

    std::vector<qint64> counts_;  // as it was shown, as the user was told since, and what was sent
    FormState form_{[this] { rebuild(); }};
    const FormText name_{form_, "nom"};
    const FormNumber quantity_{form_, "quantite"}, cost_{form_, "prix_achat"}, price_{form_, "prix_vente"};
    const FormChoice<PickedPhotos> photos_{form_, "photos"};
};

// --- When to warn

struct AlertThresholdForm {
    ArticleStockModel article;
    class State;
};

class AlertThresholdForm::State : public ViewState<AlertThresholdForm> {
    void opened() override { quantity_.setNumber(view().article.quantiteMinimale); }

    View build(Context&) override {
        return FormSheet{.title = "Seuil d’alerte",
                         .subtitle = "À cette quantité ou en dessous, Tolvi vous prévient le matin.",
                         .fields = {LabelledTextField{.label = "Quantité minimale",
                                                      .control = quantity_,
                                                      .help = "0 : pas d’alerte pour cette référence.",
                                                      .formatters = {groupedDigitsFormatter},
                                                      .takesFocus = true}},
                         .form = &form_,
                         .onSave = [this] { start(save()); }};
    }

    Task<void> save() {
        // 0 is a valid threshold, which turns the alert off, so only a missing number is refused.
        const std::optional<qint64> quantity = quantity_.number();
        if (!form_.accepts({{quantity_, quantity ? "" : "Saisissez une quantité."}})) co_return;
        const bool isSaved = co_await form_.save(
            [this, quantity = *quantity] { return setStockThreshold(providers(), view().article, quantity); });
        if (isSaved && isShown()) closeOverlay(context(), true);
    }

    FormState form_{[this] { rebuild(); }};
    const FormNumber quantity_{form_, "quantite_minimale"};
};

}  // namespace

Task<std::optional<AppareilModel>> openDeviceEditForm(Context from, qint64 stockId, ProduitModel product,
                                                      AppareilModel device) {
    return showAdaptiveSheet<AppareilModel>(from, DeviceEditForm{stockId, std::move(product), std::move(device)});
}

Task<std::optional<AppareilModel>> openRepairCostForm(Context from, qint64 stockId, ProduitModel product,
                                                      AppareilModel device) {
    return showAdaptiveSheet<AppareilModel>(from, RepairCostForm{stockId, std::move(product), std::move(device)});
}

// A sheet left without saving gives no value, which isn't equal to true, so the caller gets false.
Task<bool> openArticleEditForm(Context from, ArticleStockModel article) {
    co_return co_await showAdaptiveSheet<bool>(from, ArticleEditForm{std::move(article)}) == true;
}

Task<bool> openThresholdSheet(Context from, ArticleStockModel article) {
    co_return co_await showAdaptiveSheet<bool>(from, AlertThresholdForm{std::move(article)}) == true;
}
