/*
 * Asks for what is still missing about a device already in stock: its condition or its number.
 * Both sheets follow the same path: the form checks the typed values, a service saves them, and
 * the sheet closes with the device that comes back; without one it stays open.
 * openDeviceConditions() leads up to the condition sheet, finding the depot first and letting the
 * user choose when there are several devices.
 */
#include "app/shop/stock/device_sheets.h"

#include "app/core/openers.h"
#include "app/kit/code_scan.h"
#include "app/kit/device_number_field.h"
#include "app/kit/form_sheet.h"
#include "app/kit/screen.h"
#include "app/shop/parts/device_labels.h"
#include "app/shop/services/stock_edits.h"
#include "app/shop/stock/condition_editor.h"
#include "app/shop/stock/device_card.h"
#include "app/shop/stock/stock_actions.h"

namespace {

// --- its state

struct DeviceConditionSheet {
    qint64 stockId, productId;
    AppareilModel device;
    class State;
};

class DeviceConditionSheet::State final : public ViewState<DeviceConditionSheet> {
    // Done once on opening and not in build(), which runs again on each redraw and would overwrite
    // what has been typed.
    void opened() override { typed_.fill(view().device); }

    View build(Context&) override {
        return FormSheet{.title = "Préciser l’état",
                         .subtitle = "Tout est facultatif : dites ce que vous savez.",
                         .fields = {DeviceConditionEditor{&typed_, true}},
                         .form = &form_,
                         .onSave = [this] { start(save()); }};
    }

    Task<void> save() {
        if (!form_.accepts(typed_.refusals())) co_return;
        const PickedPhotos& photo = *typed_.photo;
        const bool hadPhoto = !view().device.photo.value_or(QString{}).isEmpty();
        // The first part is a newly picked photo, if there is one. The second marks a photo taken
        // away, and needs both an earlier photo and an empty picker: a device that never had one
        // must not ask for a removal. When the old photo is simply kept, both parts say that
        // nothing changes.
        const DevicePhotoChange change{photo.added.empty() ? std::nullopt : std::optional{photo.added.front()},
                                       hadPhoto && photo.isEmpty()};
        // The condition is read now and captured by value, so typing during the save can't alter
        // what is sent.
        const auto device = co_await form_.save([this, change, condition = typed_.condition()] {
            return updateDeviceCondition(providers(), view().stockId, view().productId, view().device, condition,
                                         change);
        });
        if (device && isShown()) closeOverlay(context(), *device);
    }

    // Has to stay above typed_, which is built from it: members are initialised in the order of
    // their declaration.
    FormState form_{[this] { rebuild(); }};
    TypedCondition typed_{form_};
};

// --- its number

struct DeviceNumberSheet {
    qint64 stockId;
    ProduitModel product;
    AppareilModel device;
    class State;
};

class DeviceNumberSheet::State final : public ViewState<DeviceNumberSheet> {
    View build(Context& context) override {
        const AppareilModel& device = view().device;
        // The product, the day of entry and, for those who may see it, the cost help to tell which
        // device is meant, as it has no number to go by.
        QString known = formatProductLabel(view().product) + " — entré le " + formatDateDayMonthYear(device.dateEntree);
        if (seesMargins(context.watch(sessionProvider))) known += " à " + formatMoney(device.prixAchat);
        // The leading :: is needed because the new variable already hides the function of the same
        // name in its own initialiser.
        const bool isTablet = ::isTablet(view().product);
        const View kind = TabletCodeChoice{code_, [this](DeviceCode kind) { choose(kind); }};
        const View number = ImeiSerialField{.label = "Numéro de l’appareil",
                                            .control = number_,
                                            .kind = code(),
                                            .takesFocus = true,
                                            .onScanned = [this](const QString&) { start(save()); }};
        const FormSheet sheet{.title = isTablet ? "Renseigner le numéro" : "Renseigner l’IMEI",
                              .subtitle = known,
                              .fields = {isTablet ? kind : View{}, number},
                              .form = &form_,
                              .saveLabel = "Enregistrer le numéro",
                              .onSave = [this] { start(save()); }};
        return ScanListener{[this](const QString& code) { takeScan(code); }, sheet};
    }

    // Both the field and the check in save() take the kind from here, so what is asked for and
    // what is accepted can't drift apart.
    std::optional<DeviceCode> code() const { return codeAskedOf(view().product, code_); }

    // A scan replaces what was typed and is saved at once, without a tap. If the number is
    // refused, it stays in the field with the reason.
    void takeScan(const QString& code) {
        number_.setText(scannedDeviceNumber(code));
        start(save());
    }

    void choose(DeviceCode kind) {
        // std::exchange stores the new kind and gives the old one. Choosing the same kind again
        // leaves the typed number alone; a different kind empties the field, since the number was
        // typed for the other.
        if (std::exchange(code_, kind) == kind) return;
        number_.setText({});
        rebuild();
    }

    Task<void> save() {
        // The normalised number is both what is checked and what is sent, so the service gets
        // exactly the text that passed.
        const QString number = normalizeDeviceIdentifier(number_.text());
        if (!form_.accepts({{number_, validateImeiOrSerial(number, code())}})) co_return;
        const auto device = co_await form_.save([this, number] {
            return updateDeviceNumber(providers(), view().stockId, view().product.id, view().device, number);
        });
        if (device && isShown()) closeOverlay(context(), *device);
    }

    DeviceCode code_ = DeviceCode::Imei;
    FormState form_{[this] { rebuild(); }};
    const FormText number_{form_, "numero_imei"};
};

// --- which one

struct DeviceConditionChooser {
    std::vector<AppareilModel> devices;

    View build(Context& context) const {
        std::vector<View> tiles;
        for (const AppareilModel& device : devices) {
            const QString condition = describeDeviceCondition(device);
            // The tile's handler copies the device and the context, as the tap comes long after
            // this loop. The tapped device becomes the result of the sheet, which
            // openDeviceConditions() waits for.
            tiles.push_back(ActionTile{.icon = "smartphone",
                                       .title = formatImeiGroups(device.numeroImei),
                                       .subtitle = condition.isEmpty() ? "État non précisé" : condition,
                                       .hasChevron = true,
                                       .onTap = [context, device] { closeOverlay(context, device); }});
        }
        return FormSheet{
            .title = "Préciser l’état", .subtitle = "Lequel ?", .fields = {TileGroup{.tiles = std::move(tiles)}}};
    }
};

}  // namespace

Task<std::optional<AppareilModel>> openDeviceConditionSheet(Context from, qint64 stockId, qint64 product,
                                                            AppareilModel device) {
    return showAdaptiveSheet<AppareilModel>(from, DeviceConditionSheet{stockId, product, std::move(device)},
                                            {.dialogWidth = 480});
}

Task<std::optional<AppareilModel>> openDeviceNumberSheet(Context from, qint64 stockId, ProduitModel product,
                                                         AppareilModel device) {
    return showAdaptiveSheet<AppareilModel>(from, DeviceNumberSheet{stockId, std::move(product), std::move(device)});
}

// Needs at least one device, since the first is taken without a test. A single device goes
// straight to its condition sheet.
Task<void> openDeviceConditions(Context from, ProduitModel product, std::vector<AppareilModel> devices) {
    const std::optional<StockModel> stock = co_await depotInUse(from);
    if (!stock) co_return;
    // Copied before the list is moved into the chooser. When the chooser runs, its result replaces
    // this one, so leaving it without a choice gives an empty value and stops below.
    std::optional<AppareilModel> device = devices.front();
    if (devices.size() > 1)
        device = co_await showAdaptiveSheet<AppareilModel>(from, DeviceConditionChooser{std::move(devices)},
                                                           {.guardsInput = false});
    // The page may have gone while the chooser was open, and the next sheet needs it as its
    // starting point.
    if (!device || !from.isShown()) co_return;
    const auto told = co_await openDeviceConditionSheet(from, stock->id, product.id, *device);
    if (told && from.isShown()) showToast(from, {"État enregistré."});
}
