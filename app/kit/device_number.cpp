/*
 * Cleans what was typed or scanned into a device number, and judges whether it is an IMEI or a
 * serial number. A gun's text goes through readBarcode: keyboard mistakes are undone, the rest is
 * normalised, cut to an IMEI's length where it fits, and tried as an IMEI before a serial number.
 * The checks expect capitals without separators, so raw text has to be normalised before them.
 */
#include "app/kit/device_number.h"

#include <QRegularExpression>

#include "app/kit/input_filters.h"

namespace {

constexpr int imeiLength = 15;

bool isDigit(QChar letter) { return letter >= u'0' && letter <= u'9'; }
bool isCapital(QChar letter) { return letter >= u'A' && letter <= u'Z'; }
bool isDigits(const QString& code) { return std::ranges::all_of(code, isDigit); }

// An O for a 0, say. Serial numbers of that length have more letters.
bool isMistypedImei(const QString& number) {
    return number.size() == imeiLength && std::ranges::count_if(number, isCapital) <= 2;
}

// The letters that a gun types for the digits 0 to 9, and for an M, when it takes the computer's keyboard for another
// country's: first a gun for the United States on a French keyboard, then the other way round.
struct WrongKeyboard {
    // A sign's place in `digits` is the digit it stands for: in the second entry below, ! is at 1
    // and ) at 0.
    QStringView digits, m;
    auto count(const QString& typed) const {
        return std::ranges::count_if(typed, [this](QChar letter) { return digits.contains(letter); });
    }
};
constexpr WrongKeyboard wrongKeyboards[]{{azertyDigitKeys, u",?"}, {u")!@#$%^&*(", u";:"}};

QString withoutKeyboardMistakes(const QString& typed) {
    const WrongKeyboard& keys =
        *std::ranges::max_element(wrongKeyboards, {}, [&](const auto& each) { return each.count(typed); });
    if (std::ranges::any_of(typed, isDigit) || keys.count(typed) == 0) return typed;
    static const QString letters = "AQZW", meant = "QAWZ";
    QString code = typed.toUpper();
    for (QChar& letter : code) {
        // The text is in capitals by now, so each sign is lowered for the lookup in `digits`. The
        // digits come first, then the swaps of A with Q and Z with W, then M.
        if (const auto digit = keys.digits.indexOf(letter.toLower()); digit >= 0)
            letter = QChar(u'0' + int(digit));
        else if (const auto at = letters.indexOf(letter); at >= 0)
            letter = meant[at];
        else if (keys.m.contains(letter))
            letter = u'M';
    }
    return code;
}

}  // namespace

QString normalizeDeviceIdentifier(const QString& typed) {
    QString number = typed.toUpper();
    number.removeIf([](QChar letter) { return !isCodeLetter(letter); });
    return number;
}

QString scannedDeviceNumber(const QString& scanned) {
    const QString number = normalizeDeviceIdentifier(scanned);
    const bool hasVersion = number.size() > imeiLength && number.size() <= imeiLength + 2;  // of the software
    return hasVersion && isDigits(number) ? number.left(imeiLength) : number;
}

QString readBarcode(const QString& typed) {
    const QString code = normalizeDeviceIdentifier(withoutKeyboardMistakes(typed));
    const QString number = scannedDeviceNumber(code);
    if (isValidImei(number)) return number;
    // Such a code could pass as a serial number, so it is turned away before that test.
    const bool isModel = code.startsWith("1P");  // its maker's name for it
    return isModel ? QString{} : cleanSerialNumber(code).value_or(QString{});
}

// A phone ignores `chosen`. For the others, tablets among them, an IMEI as the choice binds to
// nothing: the result is empty, and either number will do.
std::optional<DeviceCode> codeAskedOf(const ProduitModel& model, DeviceCode chosen) {
    const bool isPhone = model.categorie && kindOf(model) == Rayon::telephone && !isTablet(model);
    if (isPhone) return DeviceCode::Imei;
    return chosen == DeviceCode::SerialNumber ? std::optional{chosen} : std::nullopt;
}

QString validateImeiOrSerial(const QString& number, std::optional<DeviceCode> asked) {
    const bool asksSerial = asked == DeviceCode::SerialNumber;
    if (number.isEmpty()) return asksSerial ? "Scannez ou tapez le numéro de série." : "Scannez ou tapez le numéro.";
    const bool hasLetters = std::ranges::any_of(number, isCapital);
    // An IMEI with an O in it gets the message about letters, even when either number will do.
    if (!asksSerial && hasLetters && (asked || isMistypedImei(number)))
        return "Un IMEI compte 15 chiffres, sans lettre.";
    if (asksSerial || hasLetters)
        return isSerialNumber(number) ? "" : "Un numéro de série compte 6 à 20 lettres et chiffres.";
    if (number.size() != imeiLength)
        return QString{"Un IMEI compte 15 chiffres — celui-ci en a %1."}.arg(number.size());
    return isValidImei(number) ? "" : "Ce numéro est mal lu : sa clé de contrôle ne tombe pas juste.";
}

bool isCodeLetter(QChar letter) { return letter.unicode() < 0x80 && letter.isLetterOrNumber(); }

bool isValidImei(const QString& number) {
    if (number.size() != imeiLength || !isDigits(number)) return false;
    int sum = 0;
    for (int i = 0; i < imeiLength; ++i) {
        // Luhn's sum: each second digit is doubled, less 9 if that gives two digits. For
        // 356938035643809 the plain digits add up to 38 and the doubled ones to 32; 70 ends in 0,
        // so the number holds.
        const int digit = number[i].unicode() - u'0', weighted = i % 2 ? 2 * digit : digit;
        sum += weighted > 9 ? weighted - 9 : weighted;
    }
    return sum % 10 == 0;
}

bool isSerialNumber(const QString& number) {
    // The lookahead wants at least one capital, so digits alone are no serial number; \z, unlike
    // $, refuses a line break at the end.
    static const QRegularExpression serial{"^(?=[A-Z0-9]*[A-Z])[A-Z0-9]{6,20}\\z"};
    return serial.match(number).hasMatch() && !isMistypedImei(number);
}

std::optional<QString> cleanSerialNumber(const QString& scanned) {
    QString code = scanned.trimmed().toUpper();
    // The S is dropped at these lengths alone, leaving 10 or 12 characters; at others it belongs
    // to the number.
    const bool hasPrefix = code.startsWith('S') && (code.size() == 11 || code.size() == 13);  // of barcodes
    if (hasPrefix) code.remove(0, 1);
    return isSerialNumber(code) ? std::optional{code} : std::nullopt;
}
