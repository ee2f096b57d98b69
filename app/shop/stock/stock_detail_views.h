#pragma once

#include "app/records/stock.h"
#include "engine/views/view.h"

// The common parts of the pages of the stock, of a reference and of a device.

struct StockKindEntry {
    QString title, description;
    bool isByDevice = false;  // each has a number of its own
};
StockKindEntry entryOf(Rayon kind);
Task<std::optional<Rayon>> openKindChooser(Context from);  // "Que voulez-vous entrer ?"

// A movement by its type, as the service names it.
struct MovementLook {
    QString label, icon;
    QColor color = {};  // none: nothing of its own
};
MovementLook lookOfMovement(const QString& type, const Context& context);

// Devices that came in together.
struct LotSummary {
    LotModel lot;
    std::function<void(const AppareilModel& device)> onDevice;
    View build(Context& context) const;
};

struct StockDeviceTile {
    AppareilModel device;
    std::function<void()> onTap;
    View build(Context& context) const;
};

// A device's number, to read out or to copy.
struct ImeiCopyBlock {
    QString number;
    View build(Context& context) const;
};

struct DetailValueRow {
    QString label, value;
    bool isBold = false;
    bool operator==(const DetailValueRow&) const = default;
    View build(Context& context) const;
};
