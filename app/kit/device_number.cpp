#include "app/kit/device_number.h"

#include <QRegularExpression>

namespace {

constexpr int imeiLength = 15;

bool isDigit(QChar letter) { return letter >= u'0' && letter <= u'9'; }
bool isCapital(QChar letter) { return letter >= u'A' && letter <= u'Z'; }

}  // namespace

QString normalizeDeviceIdentifier(const QString& typed) {
    QString number = typed.toUpper();
    number.removeIf([](QChar letter) { return !isCodeLetter(letter); });
    return number;
}

QString scannedDeviceNumber(const QString& scanned) {
    const QString number = normalizeDeviceIdentifier(scanned);
    const bool hasVersion = number.size() > imeiLength && number.size() <= imeiLength + 2;  // of the software
    return hasVersion && std::ranges::all_of(number, isDigit) ? number.left(imeiLength) : number;
}

QString validateImeiOrSerial(const QString& number, DeviceCode asked) {
    const bool asksSerial = asked == DeviceCode::SerialNumber;
    if (number.isEmpty()) return asksSerial ? "Scannez ou tapez le numéro de série." : "Scannez ou tapez le numéro.";
    if (asksSerial || std::ranges::any_of(number, isCapital))
        return isSerialNumber(number) ? "" : "Un numéro de série compte 6 à 20 lettres et chiffres.";
    if (number.size() != imeiLength)
        return QString{"Un IMEI compte 15 chiffres — celui-ci en a %1."}.arg(number.size());
    return isValidImei(number) ? "" : "Ce numéro est mal lu : sa clé de contrôle ne tombe pas juste.";
}

bool isCodeLetter(QChar letter) { return letter.unicode() < 0x80 && letter.isLetterOrNumber(); }

bool isValidImei(const QString& number) {
    if (number.size() != imeiLength || !std::ranges::all_of(number, isDigit)) return false;
    int sum = 0;
    for (int i = 0; i < imeiLength; ++i) {
        const int digit = number[i].unicode() - u'0', weighted = i % 2 ? 2 * digit : digit;
        sum += weighted > 9 ? weighted - 9 : weighted;
    }
    return sum % 10 == 0;
}

bool isSerialNumber(const QString& number) {
    static const QRegularExpression serial{"^(?=[A-Z0-9]*[A-Z])[A-Z0-9]{6,20}\\z"};
    return serial.match(number).hasMatch();
}

std::optional<QString> cleanSerialNumber(const QString& scanned) {
    QString code = scanned.trimmed().toUpper();
    const bool hasPrefix = code.startsWith('S') && (code.size() == 11 || code.size() == 13);  // of barcodes
    if (hasPrefix) code.remove(0, 1);
    return isSerialNumber(code) ? std::optional{code} : std::nullopt;
}
