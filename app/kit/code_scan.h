#pragma once

#include "app/kit/device_number.h"
#include "engine/views/field.h"

// The numbers of devices, mostly read by a scan gun: it types them like a keyboard, very fast, and ends with Enter.

// Asks for one valid code, scanned or typed. Without a kind either will do.
Task<std::optional<QString>> openCodeScanDialog(Context from, std::optional<DeviceCode> kind = {});

// The same, for a field: the code replaces its text.
Task<void> fillFieldFromScan(Context from, TextControl field, std::optional<DeviceCode> kind,
                             std::function<void(const QString& code)> onScanned);

// --- the gun

// Around the whole program: recognises a device's number that is typed faster than by any hand, with Enter or Tab
// behind it. The fields that it was typed into have their text back, and the number goes to a ScanListener. A box's
// other barcodes are refused, and taken out of the fields, too. All else is typing.
struct ScanGun {
    View child;
    class State;
    static OpenedPart open();
};

// Gets the numbers that are scanned, if it is the uppermost on the screen. Of several within one another the outermost
// gets them: a form knows better than its fields. Where none is waiting, the one with the focus gets them.
struct ScanListener {
    std::function<void(const QString& number)> onScan;  // a valid one
    View child;
    std::function<bool()> isWaiting = {};  // always without it
    bool takesLateScans = false;           // also those behind something that didn't come
    static OpenedPart open();
};

// For a letter that does something else than to stand in a field: how it was before, should a gun have typed it.
void undoIfScanned(std::function<void()> wayBack);
