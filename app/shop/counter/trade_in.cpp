#include "app/shop/counter/trade_in.h"

#include "app/kit/adaptive_sheet.h"
#include "app/kit/buttons.h"
#include "app/kit/choice_field.h"
#include "app/kit/code_scan.h"
#include "app/kit/device_number_field.h"
#include "app/kit/form_sheet.h"
#include "app/kit/text_format.h"
#include "app/kit/theme.h"
#include "app/kit/tiles.h"
#include "app/shop/parts/device_labels.h"
#include "app/shop/parts/model_fields.h"
#include "app/shop/services/stock_movements.h"
#include "engine/views/layout.h"

// --- What the client hands over

namespace {

struct TradeInEditor {
    qint64 total;
    std::optional<TradeInDeal> deal;
    class State;
};

class TradeInEditor::State final : public ViewState<TradeInEditor> {
    void opened() override {
        if (!view().deal) return;
        phones_ = view().deal->phones;
        for (TradeInPhone& phone : phones_) phone.value = 0;  // the sale works the value out
        complement_.setNumber(view().deal->complement);
    }

    // --- one phone

    QString number() const { return scannedDeviceNumber(number_.text()); }
    bool isPhoneBegun() const { return *model_ || !number().isEmpty(); }

    QString numberRefusal() const {
        const QString imei = number();
        if (imei.isEmpty()) return {};
        if (std::ranges::any_of(phones_, [&](const TradeInPhone& phone) { return phone.imei == imei; }))
            return "Ce téléphone est déjà dans l’échange.";
        return isValidImei(imei) ? "" : "Ce numéro est mal lu : vérifiez chaque chiffre.";
    }

    quint64 nextKey() const {
        quint64 last = 0;
        for (const TradeInPhone& phone : phones_) last = std::max(last, phone.key);
        return last + 1;
    }

    bool addPhone() {
        if (!form_.accepts({{model_, *model_ ? "" : "Choisissez le modèle du téléphone."}, {number_, numberRefusal()}}))
            return false;
        const QString imei = number();
        phones_.push_back({.product = **model_,
                           .imei = imei.isEmpty() ? std::nullopt : std::optional{imei},
                           .condition = *condition_,
                           .defects = defects_,
                           .key = nextKey()});
        model_.set({});
        number_.setText({});
        condition_.set(usualCondition);
        defects_.clear();
        return true;
    }

    // Of a phone that was recognised by its number only the amount is left to type.
    void goOn() {
        if (*model_ && !number().isEmpty()) complement_.focus();
    }

    // The scan of another number adds the present phone and begins the next one.
    void takeScan(const QString& code) {
        const bool isNext = number() != scannedDeviceNumber(code);
        if (isNext && form_.postpones(context(), [this, code] { takeScan(code); })) return;
        if (*model_ && !number().isEmpty() && isNext && !addPhone()) return;
        number_.setText(scannedDeviceNumber(code));
    }

    // --- the whole

    std::optional<qint64> complement() const { return complement_.number(); }

    void submit() {
        if (form_.postpones(context(), [this] { submit(); })) return;
        if (isPhoneBegun() && !addPhone()) return;
        if (!form_.accepts({{listed_, phones_.empty() ? "Ajoutez au moins un téléphone du client." : ""},
                            {complement_, complement() ? "" : "Combien le client ajoute ? 0 s’il n’ajoute rien."}}))
            return;
        closeOverlay(context(), TradeInDeal{phones_, *complement()});
    }

    QString complementHelp() const {
        if (!complement()) return "La valeur de ses téléphones se calcule toute seule.";
        if (*complement() > view().total) return "C’est plus que le prix de vente (" + formatMoney(view().total) + ").";
        return "Seul ce que le client ajoute est demandé.";
    }

    // --- look

    View build(Context&) override {
        const View complement = AmountInputField{.label = "Le client ajoute",
                                                 .control = complement_,
                                                 .hint = "60000",
                                                 .help = complementHelp(),
                                                 .onChanged = [this](const QString&) { rebuild(); }};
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
        for (const TradeInPhone& phone : phones_) tiles.tiles.push_back(keyed(phone.key, row(phone)));
        return phones_.empty() ? View{} : tiles;
    }
    View row(const TradeInPhone& phone) {
        QStringList known{phone.imei ? formatImeiGroups(phone.imei) : "", conditionLabel(phone.condition)};
        known += phone.defects;
        const auto remove = [this, key = phone.key] {
            std::erase_if(phones_, [key](const TradeInPhone& each) { return each.key == key; });
            rebuild();
        };
        const QString label = formatProductLabel(phone.product);
        return ActionTile{.icon = "smartphone",
                          .title = label,
                          .subtitle = joinKnown(known),
                          .trailing = IconOnlyButton{.icon = "trash-2", .label = "Retirer " + label, .onTap = remove}};
    }

    // The phone of a sale that is corrected has come into stock since. The sale doesn't tell which one it was.
    bool isRepeated() const { return view().deal && view().deal->phones.empty(); }

    View phone() {
        const QString heading = phones_.empty() ? "Son téléphone" : "Un autre téléphone ?";
        const View entry = ItemPickerField{.number = number_,
                                           .model = model_,
                                           .takesFocus = complement_.error().isEmpty(),
                                           .refusesOwnStock = !isRepeated(),
                                           .onSkipped = [this] { submit(); }};
        const View number = ImeiSerialField{.label = "IMEI (facultatif)", .control = number_, .kind = DeviceCode::Imei};
        const View conditions = ChoiceField<QString>{.label = "État", .choice = condition_, .options = states()};
        const View add =
            AppButton{.label = "Ajouter ce téléphone", .look = ButtonLook::Outline, .icon = "plus", .onTap = [this] {
                          addPhone();
                      }};
        const Theme& theme = themeOf(context());
        const View title =
            FieldWithError{.field = Text{heading, {.size = theme.text.large, .weight = 600}}, .entry = listed_};
        Column asked{.gap = gap24,
                     .across = Across::Stretch,
                     .children = {*model_ ? View{} : entry, ModelPickerField{.model = model_}}};
        if (*model_) asked.children.insert(asked.children.end(), {number, conditions, defects(), add});
        return Column{.gap = gap16, .across = Across::Stretch, .children = {title, asked}};
    }

    static std::vector<ChoiceField<QString>::Option> states() {
        std::vector<ChoiceField<QString>::Option> states;
        for (const auto& [code, label] : conditionChoices) states.push_back({code, label});
        return states;
    }

    View defects() {
        Wrap choices{.gap = gap8, .rowGap = gap8};
        for (const QString& defect : usualDefects)
            choices.children.push_back(
                ChoicePill{.label = defect, .isChecked = defects_.contains(defect), .onTap = [this, defect] {
                               if (!defects_.removeOne(defect)) defects_ += defect;
                               rebuild();
                           }});
        return FieldWithError{.label = "Défauts", .field = choices};
    }

    static constexpr const char* usualCondition = "occasion";
    std::vector<TradeInPhone> phones_;
    QStringList defects_;
    FormState form_{[this] { rebuild(); }};
    const FormField listed_{form_, "telephones"};
    const FormChoice<std::optional<ProduitModel>> model_{form_, "modele", {}, [this](const auto&) { goOn(); }};
    const FormText number_{form_, "imei"};
    const FormChoice<QString> condition_{form_, "etat", usualCondition};
    const FormNumber complement_{form_, "complement"};
};

}  // namespace

Task<std::optional<TradeInDeal>> openTradeInEditor(Context from, qint64 total, std::optional<TradeInDeal> deal) {
    return showAdaptiveSheet<TradeInDeal>(from, TradeInEditor{total, std::move(deal)}, {.dialogWidth = 520});
}

// --- Into stock

namespace {

struct TradeInStockEntry {
    TradeInPhone phone;
    class State;
};

class TradeInStockEntry::State final : public ViewState<TradeInStockEntry> {
    Task<void> save() {
        const qint64 price = price_.number().value_or(0);
        if (!form_.accepts({{price_, price < 1 ? "Indiquez son prix d’achat." : ""}})) co_return;
        const bool isSaved = co_await form_.save(
            [this, price] { return stockInTradedPhone(providers(), view().phone, price, form_.begun()); });
        if (isSaved && isShown()) closeOverlay(context(), true);
    }

    View build(Context& context) override {
        const std::function<void()> save = [this] { start(this->save()); };
        const std::function<void()> leave = [context] { closeOverlay(context, false); };
        const QString& imei = view().phone.imei.value_or(QString{});
        return FormSheet{
            .title = "Entrer son téléphone en stock ?",
            .subtitle = formatProductLabel(view().phone.product) + (imei.isEmpty() ? "" : " · IMEI " + imei),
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
    co_return (co_await showAdaptiveSheet<bool>(from, TradeInStockEntry{std::move(phone)})).value_or(false);
}
