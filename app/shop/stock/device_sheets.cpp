#include "app/shop/stock/device_sheets.h"

#include "app/kit/adaptive_sheet.h"
#include "app/kit/code_scan.h"
#include "app/kit/device_number_field.h"
#include "app/kit/form_sheet.h"
#include "app/kit/screen_state.h"
#include "app/kit/text_format.h"
#include "app/kit/tiles.h"
#include "app/kit/toast.h"
#include "app/openers/stock.h"
#include "app/shop/parts/device_labels.h"
#include "app/shop/services/stock.h"
#include "app/shop/services/stock_edits.h"
#include "app/shop/stock/condition_editor.h"
#include "app/shop/stock/device_card.h"

namespace {

// --- its state

struct DeviceConditionSheet {
    qint64 stockId;
    AppareilModel device;
    class State;
};

class DeviceConditionSheet::State final : public ViewState<DeviceConditionSheet> {
    void opened() override { *typed_ = TypedCondition::of(view().device); }

    View build(Context&) override {
        return FormSheet{
            .title = "Préciser l'état",
            .subtitle = "Tout est facultatif : dites ce que vous savez.",
            .fields = {DeviceConditionEditor{.typed = typed_,
                                             .onChanged = [this] { form_.accepts({}); },  // it is being put right
                                             .errorOf = [this](const QString& field) { return form_.errorOf(field); },
                                             .hasPhoto = true}},
            .error = form_.error(),
            .isSaving = form_.isSaving(),
            .onSave = [this] { start(save()); }};
    }

    Task<void> save() {
        if (!typed_->batteryError().isEmpty()) co_return typed_->battery.focus();
        const PickedPhotos& photo = typed_->photo;
        const bool hadPhoto = !view().device.photo.value_or(QString{}).isEmpty();
        const DevicePhotoChange change{photo.added.empty() ? std::nullopt : std::optional{photo.added.front()},
                                       hadPhoto && photo.isEmpty()};
        const auto device = co_await form_.save([this, change, condition = typed_->condition()] {
            return updateDeviceCondition(providers(), view().stockId, view().device.id, condition, change);
        });
        if (device && isShown()) closeOverlay(context(), *device);
    }

    // The service names a defect by its place.
    std::vector<OldFormField> fields() {
        std::vector<OldFormField> all{{"etat"}, {"batterie", typed_->battery}, {"photo"}, {"defauts"}};
        for (const char* defect : {"defauts.0", "defauts.1", "defauts.2", "defauts.3", "defauts.4", "defauts.5",
                                   "defauts.6", "defauts.7", "defauts.8", "defauts.9"})
            all.emplace_back(defect);
        return all;
    }

    const std::shared_ptr<TypedCondition> typed_ = std::make_shared<TypedCondition>();
    OldFormState form_{[this] { rebuild(); }, fields()};
};

// --- its number

struct DeviceNumberSheet {
    qint64 stockId;
    ProduitModel product;
    AppareilModel device;
    class State;
};

class DeviceNumberSheet::State final : public ViewState<DeviceNumberSheet> {
    View build(Context&) override {
        const AppareilModel& device = view().device;
        const QString known = formatProductLabel(view().product) + " — entré le " +
                              formatDateDayMonthYear(device.dateEntree) + " à " + formatMoney(device.prixAchat);
        const bool isTablet = ::isTablet(view().product);
        const View kind = TabletCodeChoice{code_, [this](DeviceCode kind) { choose(kind); }};
        const View number = ImeiSerialField{.label = "Numéro de l'appareil",
                                            .control = number_,
                                            .kind = code_,
                                            .error = form_.errorOf("numero_imei"),
                                            .takesFocus = true,
                                            .onScanned = [this](const QString&) { start(save()); },
                                            .onChanged = [this](const QString&) { form_.forget("numero_imei"); }};
        const FormSheet sheet{.title = isTablet ? "Renseigner le numéro" : "Renseigner l'IMEI",
                              .subtitle = known,
                              .fields = {isTablet ? kind : View{}, number},
                              .error = form_.error(),
                              .saveLabel = "Enregistrer le numéro",
                              .isSaving = form_.isSaving(),
                              .onSave = [this] { start(save()); }};
        return ScanListener{[this](const QString& code) { takeScan(code); }, sheet};
    }

    void takeScan(const QString& code) {
        number_.setText(scannedDeviceNumber(code));
        start(save());
    }

    void choose(DeviceCode kind) {
        if (std::exchange(code_, kind) == kind) return;
        number_.setText({});
        form_.forget("numero_imei");
        rebuild();
    }

    Task<void> save() {
        const QString number = normalizeDeviceIdentifier(number_.text());
        if (!form_.accepts({{"numero_imei", validateImeiOrSerial(number, code_)}})) co_return;
        const auto device = co_await form_.save(
            [this, number] { return updateDeviceNumber(providers(), view().stockId, view().device.id, number); });
        if (device && isShown()) closeOverlay(context(), *device);
    }

    TextControl number_;
    DeviceCode code_ = DeviceCode::Imei;
    OldFormState form_{[this] { rebuild(); }, {{"numero_imei", number_}}};
};

// --- which one

struct DeviceConditionChooser {
    std::vector<AppareilModel> devices;

    View build(Context& context) const {
        std::vector<View> tiles;
        for (const AppareilModel& device : devices) {
            const QString condition = describeDeviceCondition(device);
            tiles.push_back(ActionTile{.icon = "smartphone",
                                       .title = formatImeiGroups(device.numeroImei),
                                       .subtitle = condition.isEmpty() ? "État non précisé" : condition,
                                       .hasChevron = true,
                                       .onTap = [context, device] { closeOverlay(context, device); }});
        }
        return FormSheet{
            .title = "Préciser l'état", .subtitle = "Lequel ?", .fields = {TileGroup{.tiles = std::move(tiles)}}};
    }
};

}  // namespace

Task<std::optional<AppareilModel>> openDeviceConditionSheet(Context from, qint64 stockId, AppareilModel device) {
    return showAdaptiveSheet<AppareilModel>(from, DeviceConditionSheet{stockId, std::move(device)},
                                            {.dialogWidth = 480});
}

Task<std::optional<AppareilModel>> openDeviceNumberSheet(Context from, qint64 stockId, ProduitModel product,
                                                         AppareilModel device) {
    return showAdaptiveSheet<AppareilModel>(from, DeviceNumberSheet{stockId, std::move(product), std::move(device)},
                                            {.heightFraction = 0.6});
}

Task<void> openDeviceConditions(Context from, std::vector<AppareilModel> devices) {
    const std::optional<StockModel> stock = co_await from.providers().load(selectedStockProvider);
    if (!stock || !from.isShown()) co_return;
    std::optional<AppareilModel> device = devices.front();
    if (devices.size() > 1)
        device = co_await showAdaptiveSheet<AppareilModel>(from, DeviceConditionChooser{std::move(devices)},
                                                           {.guardsInput = false});
    if (!device || !from.isShown()) co_return;
    const auto told = co_await openDeviceConditionSheet(from, stock->id, *device);
    if (told && from.isShown()) showToast(from, {"État enregistré."});
}
