#pragma once

#include <optional>
#include <QString>

#include "app/records/stock.h"

// The number that tells a device from all others: its IMEI, 15 digits, or the serial number of one that has none.
// Numbers are kept, sent and compared as `normalizeDeviceIdentifier` gives them.

enum class DeviceCode { Imei, SerialNumber };

// The number that identifies a device of the model: a phone's IMEI, any other by either, until the user has chosen the
// serial number.
std::optional<DeviceCode> codeAskedOf(const ProduitModel& model, DeviceCode chosen = DeviceCode::Imei);

QString normalizeDeviceIdentifier(const QString& typed);  // digits alone, or with capital letters
QString scannedDeviceNumber(const QString& scanned);      // the same, without what scanners add to an IMEI

// The device's number in what a scan gun typed, as it is kept. A box has several barcodes: there is none in the others.
QString readBarcode(const QString& typed);

// Why a normalised number is refused; empty for a good one. Where neither is asked for, either will do.
QString validateImeiOrSerial(const QString& number, std::optional<DeviceCode> asked = {});

bool isCodeLetter(QChar letter);  // one that such numbers are made of, also in lower case
bool isValidImei(const QString& number);
bool isSerialNumber(const QString& number);
std::optional<QString> cleanSerialNumber(const QString& scanned);  // without its barcode's prefix; none for other codes
