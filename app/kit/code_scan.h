#pragma once

#include "app/kit/device_number.h"
#include "engine/views/field.h"

// The numbers of devices, mostly read by a scan gun: it types them like a keyboard, very fast, and ends with Enter.

// Asks for one valid code, scanned or typed.
Task<std::optional<QString>> openCodeScanDialog(Context from, DeviceCode kind = DeviceCode::Imei);

// Puts it in place of a field's text, then tells.
Task<void> fillFieldFromScan(Context from, TextControl field, DeviceCode kind,
                             std::function<void(const QString& code)> onScanned);

// --- the gun

// Around the whole program: takes a device's number that came faster than by any hand, with Enter or Tab behind it. The
// fields that it was typed into have their text back, and the number goes to the uppermost place that takes one. They
// have it back from a box's other barcodes, too, which nobody takes. All else is typing.
struct ScanGun {
    View child;
    class State;
    static OpenedPart open();
};

// Such a place. Of several within one another the outermost gets the number: a form knows better than its fields. Where
// nobody waits, whoever has the focus gets it.
struct ScanListener {
    std::function<void(const QString& number)> onScan;  // a valid one
    View child;
    std::function<bool()> isWaiting = {};  // always without it
    static OpenedPart open();
};

// The result of a scan may come late, on a slow line. A user who types elsewhere by then keeps the focus.
class TypingMeanwhile {
public:
    void begin();  // the user waits
    bool isElsewhereThan(const TextControl& field) const;

private:
    int before_ = 0;
};
