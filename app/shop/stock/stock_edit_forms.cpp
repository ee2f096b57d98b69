#include "app/shop/stock/stock_edit_forms.h"

#include "app/kit/adaptive_sheet.h"
#include "app/kit/device_number_field.h"
#include "app/kit/form_sheet.h"
#include "app/kit/input_filters.h"
#include "app/kit/photo_picker.h"
#include "app/kit/screen_state.h"
#include "app/kit/text_fields.h"
#include "app/kit/text_format.h"
#include "app/kit/theme.h"
#include "app/shop/parts/model_fields.h"
#include "app/shop/services/stock_edits.h"
#include "app/shop/services/stock_movements.h"
#include "engine/views/layout.h"

namespace {

QString typedForm(const std::optional<qint64>& number) {
    return number ? groupDigitsWithDots(QString::number(*number)) : QString{};
}

View sideBySide(const View& left, const View& right) {
    return Row{.gap = gap12, .across = Across::Start, .children = {Expanded{left}, Expanded{right}}};
}

// A field of a form that tells the service's refusals.
template <class Field>
View refusable(Field field, OldFormState& form, const QString& key) {
    field.error = form.errorOf(key);
    field.onChanged = [&form, key](const QString&) { form.forget(key); };
    return field;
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
        cost_.setText(typedForm(device.prixAchat));
        price_.setText(typedForm(device.prixVente));
        number_.setText(device.numeroImei.value_or(QString{}));
        colour_.setText(device.couleur.value_or(QString{}));
        model_ = view().product;
    }

    View build(Context&) override {
        const ModelPickerField model{.model = model_,
                                     .error = form_.errorOf("produit_id"),
                                     .onChanged =
                                         [this](const ProduitModel& chosen) {
                                             model_ = chosen;
                                             form_.forget("produit_id");
                                             rebuild();
                                         },
                                     .offersOnlyTracked = true};
        return FormSheet{
            .title = "Modifier l’appareil",
            .subtitle = formatProductLabel(view().product),
            .fields = {sideBySide(
                           refusable(AmountInputField{.label = "Prix d’achat", .control = cost_}, form_, "prix_achat"),
                           refusable(AmountInputField{.label = "Prix de vente", .control = price_}, form_,
                                     "prix_vente")),
                       refusable(ImeiSerialField{.label = "IMEI", .control = number_}, form_, "numero_imei"),
                       refusable(LabelledTextField{.label = "Couleur", .control = colour_, .hint = "Noir"}, form_,
                                 "couleur"),
                       model},
            .error = form_.error(),
            .isSaving = form_.isSaving(),
            .onSave = [this] { start(save()); }};
    }

    // Only what differs: an emptied field takes nothing away.
    DeviceChanges changes() const {
        const AppareilModel& device = view().device;
        DeviceChanges changes{.prixAchat = typedNumber(cost_.text()), .prixVente = typedNumber(price_.text())};
        const QString number = normalizeDeviceIdentifier(number_.text()), colour = colour_.text().trimmed();
        if (!number.isEmpty() && number != device.numeroImei) changes.numeroImei = number;
        if (!colour.isEmpty() && colour != device.couleur) changes.couleur = colour;
        if (model_.id != view().product.id) changes.produitId = model_.id;
        return changes;
    }

    Task<void> save() {
        const DeviceChanges wanted = changes();
        const auto& number = wanted.numeroImei;
        if (!form_.accepts({{"numero_imei", number ? validateImeiOrSerial(*number) : ""}})) co_return;
        const auto device = co_await form_.save(
            [this, wanted] { return updateDevice(providers(), view().stock, view().device.id, wanted); });
        if (device && isShown()) closeOverlay(context(), *device);
    }

    TextControl cost_, price_, number_, colour_;
    ProduitModel model_;
    OldFormState form_{
        [this] { rebuild(); },
        {{"prix_achat", cost_}, {"prix_vente", price_}, {"numero_imei", number_}, {"couleur", colour_}, "produit_id"}};
};

// --- What a repair has cost is part of what the device has cost

struct RepairCostForm {
    qint64 stock = 0;
    ProduitModel product;
    AppareilModel device;
    class State;
};

class RepairCostForm::State : public ViewState<RepairCostForm> {
    qint64 costSoFar() const { return view().device.prixAchat.value_or(0); }
    qint64 repair() const { return typedNumber(repair_.text()).value_or(0); }

    View build(Context& context) override {
        const AmountInputField field{.label = inCurrency("Coût de la réparation"),
                                     .control = repair_,
                                     .hint = "5.000",
                                     .error = form_.errorOf("prix_achat"),
                                     .takesFocus = true,
                                     .onChanged = [this](const QString&) {
                                         form_.forget("prix_achat");
                                         rebuild();
                                     }};
        return FormSheet{.title = "Réparation",
                         .subtitle = formatProductLabel(view().product),
                         .fields = {field, outcome(themeOf(context))},
                         .error = form_.error(),
                         .isSaving = form_.isSaving(),
                         .onSave = [this] { start(save()); }};
    }

    // As high before as after an amount is typed.
    View outcome(const Theme& theme) const {
        const TextStyle second{.size = theme.text.small, .color = theme.mutedText};
        const QString sum = formatMoney(costSoFar()) + " + " + formatMoney(repair()) + " = ";
        if (repair() > 0)
            return Column{.children = {Text{sum + formatMoney(costSoFar() + repair()), {.weight = 600}},
                                       Text{"Nouveau prix de revient", second}}};
        return Column{.children = {Text{"Il s'ajoute au prix d'achat (" + formatMoney(costSoFar()) + ").",
                                        {.color = theme.mutedText}},
                                   Text{" ", second}}};
    }

    Task<void> save() {
        if (!form_.accepts({{"prix_achat", repair() > 0 ? "" : "Tapez ce que la réparation a coûté."}})) co_return;
        const DeviceChanges changes{.prixAchat = costSoFar() + repair()};
        const auto device = co_await form_.save(
            [this, changes] { return updateDevice(providers(), view().stock, view().device.id, changes); });
        if (device && isShown()) closeOverlay(context(), *device);
    }

    TextControl repair_;
    OldFormState form_{[this] { rebuild(); }, {{"prix_achat", repair_}}};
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
        quantity_.setText(QString::number(article().quantite));
        cost_.setText(typedForm(article().coutMoyen));
        price_.setText(typedForm(article().prixVente));
        photos_.kept = article().photos;
    }

    View build(Context&) override {
        const PhotoPicker photos{.photos = photos_,
                                 .most = 5,
                                 .label = "Photos",
                                 .error = form_.errorOf("photos"),
                                 .onChanged = [this](PickedPhotos picked) {
                                     photos_ = std::move(picked);
                                     form_.forget("photos");
                                     rebuild();
                                 }};
        return FormSheet{
            .title = "Modifier l’article",
            .subtitle = stockArticleLabel(article()),
            .fields = {refusable(LabelledTextField{.label = "Nom", .control = name_}, form_, "nom"),
                       sideBySide(refusable(
                                      LabelledTextField{
                                          .label = "Quantité", .control = quantity_, .formatters = {keepDigits()}},
                                      form_, "quantite"),
                                  refusable(AmountInputField{.label = "Prix d’achat (unité)", .control = cost_}, form_,
                                            "prix_achat")),
                       refusable(AmountInputField{.label = "Prix de vente", .control = price_}, form_, "prix_vente"),
                       photos},
            .error = form_.error(),
            .isSaving = form_.isSaving(),
            .onSave = [this] { start(save()); }};
    }

    Task<void> save() {
        const QString name = name_.text().trimmed();
        const std::optional<qint64> quantity = typedNumber(quantity_.text());
        if (!form_.accepts({{"nom", name.size() < 2 ? "Donnez un nom à l’article." : ""},
                            {"quantite", quantity ? "" : "Combien en avez-vous ?"}}))
            co_return;
        ArticleChanges changes{.prixAchat = typedNumber(cost_.text()), .prixVente = typedNumber(price_.text())};
        if (name != knownName()) changes.nom = name;
        if (quantity != article().quantite) changes.quantite = quantity;
        const bool isSaved = co_await form_.save([this, changes] { return send(changes); });
        if (isSaved && isShown()) closeOverlay(context(), true);
    }

    // A photo that has arrived is kept, should the rest fail.
    Task<void> send(ArticleChanges changes) {
        while (!photos_.added.empty()) {
            photos_.kept += co_await uploadStockPhoto(providers(), article().stockId, photos_.added.front());
            photos_.added.erase(photos_.added.begin());
        }
        changes.photos = photos_.kept;
        co_await updateStockArticle(providers(), article().stockId, article().produitId, changes);
    }

    TextControl name_, quantity_, cost_, price_;
    PickedPhotos photos_;
    OldFormState form_{
        [this] { rebuild(); },
        {{"nom", name_}, {"quantite", quantity_}, {"prix_achat", cost_}, {"prix_vente", price_}, "photos"}};
};

// --- When to warn

struct AlertThresholdForm {
    ArticleStockModel article;
    class State;
};

class AlertThresholdForm::State : public ViewState<AlertThresholdForm> {
    void opened() override { quantity_.setText(QString::number(view().article.quantiteMinimale)); }

    View build(Context&) override {
        LabelledTextField quantity{.label = "Quantité minimale",
                                   .control = quantity_,
                                   .help = "0 : pas d’alerte pour cette référence.",
                                   .formatters = {keepDigits()},
                                   .takesFocus = true};
        return FormSheet{.title = "Seuil d’alerte",
                         .subtitle = "En dessous de cette quantité, Tolvi vous prévient le matin.",
                         .fields = {refusable(quantity, form_, "quantite_minimale")},
                         .error = form_.error(),
                         .isSaving = form_.isSaving(),
                         .onSave = [this] { start(save()); }};
    }

    Task<void> save() {
        const std::optional<qint64> quantity = typedNumber(quantity_.text());
        if (!form_.accepts({{"quantite_minimale", quantity ? "" : "Saisissez une quantité."}})) co_return;
        const bool isSaved = co_await form_.save(
            [this, quantity = *quantity] { return setStockThreshold(providers(), view().article, quantity); });
        if (isSaved && isShown()) closeOverlay(context(), true);
    }

    TextControl quantity_;
    OldFormState form_{[this] { rebuild(); }, {{"quantite_minimale", quantity_}}};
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

Task<bool> openArticleEditForm(Context from, ArticleStockModel article) {
    co_return co_await showAdaptiveSheet<bool>(from, ArticleEditForm{std::move(article)}) == true;
}

Task<bool> openThresholdSheet(Context from, ArticleStockModel article) {
    co_return co_await showAdaptiveSheet<bool>(from, AlertThresholdForm{std::move(article)}) == true;
}
