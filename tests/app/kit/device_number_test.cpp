/*
 * Checks the plain functions behind the device fields, without a screen. They differ in how strict
 * they are: one only tidies a number, one trims the extra digits of a scan, one picks a device
 * number out of whatever barcode was read, and the others judge an IMEI or a serial number and
 * refuse it or say why. Each test is a table of inputs and results.
 */
#include "app/kit/device_number.h"

#include <gtest/gtest.h>

// Letters are made capital and everything but letters and digits is dropped, so a lone dash leaves
// nothing.
TEST(DeviceNumber, IsOneWhateverStandsInIt) {
    const struct {
        const char *typed, *number;
    } cases[] = {
        {"490154-203237 518", "490154203237518"}, {"f17xk-9q2", "F17XK9Q2"}, {" — ", ""}, {"imei: 4901", "IMEI4901"}};
    for (const auto& [typed, number] : cases) EXPECT_EQ(normalizeDeviceIdentifier(typed), number);

    // With 16 or 17 digits the first 15 are kept. Eighteen digits, or sixteen characters with
    // letters among them, aren't cut.
    EXPECT_EQ(scannedDeviceNumber("4901542032375180"), "490154203237518");
    EXPECT_EQ(scannedDeviceNumber("49015420323751802"), "490154203237518");
    EXPECT_EQ(scannedDeviceNumber("490154203237518021").size(), 18);
    EXPECT_EQ(scannedDeviceNumber("F17XK9Q2F17XK9Q2").size(), 16);
}

// A wrong keyboard is undone sign by sign: on a French one "ç" stands for 9, "&" for 1 and Q for
// A, so "FçFXK&QBCD&é" is F9FXK1ABCD12; on an American one with Shift, "$" is 4 and "(" is 9. The
// leading S of a scanned serial number is dropped. An IMEI whose check digit is wrong counts as
// some other code, and the result is empty.
TEST(DeviceNumber, IsFoundAmongTheBarcodesOfABox) {
    const struct {
        const char *typed, *number;  // none in other codes
    } cases[] = {
        {"490154203237518", "490154203237518"},
        {"49015420323751802", "490154203237518"},
        {"'çà&('éà\"é\"è(&_", "490154203237518"},  // a gun for another keyboard than the computer's
        {"$()!%$@)#@#&%!*", "490154203237518"},
        {"SF9FXK1ABCD12", "F9FXK1ABCD12"},
        {"FçFXK&QBCD&é", "F9FXK1ABCD12"},
        {"490154203237519", ""},
        {"3760123456789", ""},
        {"195949036545", ""},
        {"1PMLPF3ZD/A", ""},
        {"89049032007108882600123456789012", ""},
    };
    for (const auto& [typed, number] : cases) EXPECT_EQ(readBarcode(typed), number) << typed;
}

// An empty text gets a request instead of a complaint. Serial numbers have 6 to 20 characters, so
// AB123 is too short and the one with 21 too long, and fifteen digits alone aren't one either.
// "35O938035643809" is taken for a misread IMEI when no kind is asked for, but for a bad serial
// number when one is.
TEST(DeviceNumber, IsCheckedInOneWay) {
    const QString misread = "Ce numéro est mal lu : sa clé de contrôle ne tombe pas juste.";
    const QString noLetters = "Un IMEI compte 15 chiffres, sans lettre.";
    const QString notSerial = "Un numéro de série compte 6 à 20 lettres et chiffres.";
    const struct {
        const char* number;
        std::optional<DeviceCode> asked;
        QString refusal;
    } cases[] = {
        {"490154203237518", DeviceCode::Imei, ""},
        {"490154203237519", DeviceCode::Imei, misread},
        {"49015420323751", DeviceCode::Imei, "Un IMEI compte 15 chiffres — celui-ci en a 14."},
        {"", DeviceCode::Imei, "Scannez ou tapez le numéro."},
        {"ABC123", {}, ""},
        {"AB123", {}, notSerial},
        {"ABC123", DeviceCode::Imei, noLetters},
        {"35O938035643809", {}, noLetters},
        {"35O938035643809", DeviceCode::SerialNumber, notSerial},
        {"", DeviceCode::SerialNumber, "Scannez ou tapez le numéro de série."},
        {"490154203237518", DeviceCode::SerialNumber, notSerial},
        {"ABCDEFGHIJKLMNOPQRST1", DeviceCode::SerialNumber, notSerial},
    };
    for (const auto& [number, asked, refusal] : cases) EXPECT_EQ(validateImeiOrSerial(number, asked), refusal);
}

// The S goes only if a serial number is left: "S12345678" keeps it, since digits alone would be
// refused. Outer spaces are cut, but a hyphen makes the number invalid here, whereas
// normalizeDeviceIdentifier drops it.
TEST(DeviceNumber, ScannedSerialNumbersLoseTheirPrefix) {
    const struct {
        const char *scanned, *expected;  // null: refused
    } cases[] = {{"s1abcdefgh2", "1ABCDEFGH2"}, {"S12345678", "S12345678"}, {" f2lx1234 ", "F2LX1234"},
                 {"123456789", nullptr},        {"AB12", nullptr},          {"ABC-1234", nullptr}};
    for (const auto& [scanned, expected] : cases)
        EXPECT_EQ(cleanSerialNumber(scanned), expected ? std::optional{QString{expected}} : std::nullopt) << scanned;
}
