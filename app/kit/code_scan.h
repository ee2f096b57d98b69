#pragma once

#include "app/kit/device_number.h"
#include "engine/views/field.h"

// The codes of devices, mostly read by a scan gun: it types them like a keyboard, very fast, and ends with Enter.

// Asks for one valid code, scanned or typed.
Task<std::optional<QString>> openCodeScanDialog(Context from, DeviceCode kind = DeviceCode::Imei);

// Puts it in place of a field's text, then tells.
Task<void> fillFieldFromScan(Context from, TextControl field, DeviceCode kind,
                             std::function<void(const QString& code)> onScanned);

// Hears a scan gun wherever the keyboard is within it. What a person types is left alone; a field that the scan was
// typed into gets back what it held.
struct ScanListener {
    std::function<void(const QString& code)> onScan;
    View child;
    class State;
    static OpenedPart open();
};
