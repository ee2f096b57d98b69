#pragma once

#include "app/kit/device_number.h"
#include "app/kit/form.h"

// For the number of one device, typed or scanned. Only what such a number is made of gets in; whether it is right is
// for the form to say, with validateImeiOrSerial.

std::vector<TextFormatter> deviceNumberFormatters(std::optional<DeviceCode> kind = {});  // also for other fields

struct ImeiSerialField {
    QString label;
    FormText control;
    std::optional<DeviceCode> kind = {};
    QString help = "Scannez le code-barres de la boîte, ou tapez le numéro.";
    QString error = {};  // beside what the form refuses
    bool takesFocus = false;
    std::function<void(const QString& code)> onScanned = {};
    std::function<void(const QString& text)> onChanged = {};  // by hand
    std::function<void()> onSubmitted = {};
    std::function<void()> goOn = {};  // leads to what is typed behind a whole IMEI
    View build(Context& context) const;
};

// One of many, in a list of devices: its label is only spoken.
struct CompactImeiSerialField {
    QString label;
    TextControl control;
    std::optional<DeviceCode> kind = {};
    bool hasFailed = false;
    bool takesLists = false;  // of IMEIs that are pasted: a blank stands between them
    std::function<void(const QString& code)> onScanned = {};
    std::function<void(const QString& text)> onChanged = {};  // by hand
    std::function<void()> onSubmitted = {};
    std::function<void()> goOn = {};  // leads to what is typed behind a whole IMEI
    View build(Context& context) const;
};

// Which of its numbers is asked for, where a device may have no IMEI.
struct DeviceCodeChoice {
    QString label, note = {};
    DeviceCode kind = DeviceCode::Imei;
    std::function<void(DeviceCode kind)> onChanged;
    View build(Context& context) const;
};
struct TabletCodeChoice {
    DeviceCode kind;
    std::function<void(DeviceCode kind)> onChanged;
    View build(Context& context) const;
};
