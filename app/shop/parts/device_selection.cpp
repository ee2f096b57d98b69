/*
 * Shows the devices of one product in a sheet and returns those that the user marks for sale. Taps
 * and scans both change one set of ids, and each change rebuilds the tiles and the count on the
 * button. Confirming turns the ids back into whole device records and closes the sheet with them.
 */
#include "app/shop/parts/device_selection.h"

#include <QSet>

#include "app/kit/code_scan.h"
#include "app/kit/form_sheet.h"
#include "app/kit/screen.h"
#include "app/shop/parts/device_labels.h"

namespace {

struct DeviceSelectionSheet {
    QString product;
    std::vector<AppareilModel> devices;
    class State;
};

class DeviceSelectionSheet::State final : public ViewState<DeviceSelectionSheet> {
    // remove() tells whether the id was there, so a single call both tests and unticks. A tap also
    // clears the message of an earlier failed scan.
    void toggle(qint64 id) {
        if (!ticked_.remove(id)) ticked_.insert(id);
        error_.clear();
        rebuild();
    }

    // A scan only ever ticks: scanning the same device twice leaves it ticked, where a second tap
    // would untick it. A number that isn't in the list changes no tick and is named in the error.
    void tickScanned(const QString& code) {
        const QString number = scannedDeviceNumber(code);
        const auto device = std::ranges::find(view().devices, number, &AppareilModel::numeroImei);
        if (device != view().devices.end())
            ticked_.insert(device->id), error_.clear();
        else
            error_ = formatImeiGroups(number) + " n’est pas dans cette liste.";
        rebuild();
    }

    // The devices leave in the order of the list, not in the order of ticking, which the set
    // doesn't keep.
    void confirm() {
        std::vector<AppareilModel> leaving;
        std::ranges::copy_if(view().devices, std::back_inserter(leaving),
                             [this](const AppareilModel& device) { return ticked_.contains(device.id); });
        closeOverlay(context(), leaving);
    }

    View build(Context&) override {
        TileGroup devices;
        for (const AppareilModel& device : view().devices) devices.tiles.push_back(tile(device));
        // The same action serves the form's save and its button, so neither can confirm while
        // nothing is ticked.
        const std::function<void()> sell = actionIf(!ticked_.isEmpty(), [this] { confirm(); });
        const QString count = ticked_.isEmpty() ? "" : QString{" (%1)"}.arg(ticked_.size());
        return ScanListener{[this](const QString& code) { tickScanned(code); },
                            FormSheet{.title = "Vendre",
                                      .subtitle = view().product,
                                      .fields = {devices},
                                      .error = error_,
                                      .onSave = sell,
                                      .actions = {{.label = "Vendre" + count, .onTap = sell}}}};
    }

    // The tap handler keeps the id and not the reference, which belongs to the sheet's list and
    // needn't live as long as the tile. A device without a price shows an empty value.
    View tile(const AppareilModel& device) {
        return ActionTile{.title = formatImeiGroups(device.numeroImei),
                          .subtitle = joinKnown({device.couleur, simLabel(device.typeSim)}),
                          .value = device.prixVente ? formatMoney(*device.prixVente) : "",
                          .isChecked = ticked_.contains(device.id),
                          .onTap = [this, id = device.id] { toggle(id); }};
    }

    // Ids of the ticked devices. A set, so that a repeated scan can't sell one twice.
    QSet<qint64> ticked_;
    QString error_;
};

}  // namespace

// The optional is empty when the sheet is closed without "Vendre". The caller can so tell leaving
// from a choice.
Task<std::optional<std::vector<AppareilModel>>> openDevicePicker(Context from, QString product,
                                                                 std::vector<AppareilModel> free) {
    return showAdaptiveSheet<std::vector<AppareilModel>>(from, DeviceSelectionSheet{product, std::move(free)},
                                                         {.guardsInput = false});
}
