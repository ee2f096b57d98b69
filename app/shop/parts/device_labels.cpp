/*
 * Turns the codes and optional values of a device record into short French texts for lists and
 * forms. The functions keep no state that changes and can be called in any order. A missing value
 * gives either an empty text or a fixed phrase, depending on the function.
 */
#include "app/shop/parts/device_labels.h"

#include "app/kit/text_format.h"

// Only the length is checked: 15 characters are cut into 2, 6, 6 and 1. Any other length, such as
// a serial number, comes back unchanged.
QString formatImeiGroups(const std::optional<QString>& number) {
    if (!number || number->isEmpty()) return "Sans IMEI";
    if (number->size() != 15) return *number;
    return QStringList{number->left(2), number->mid(2, 6), number->mid(8, 6), number->right(1)}.join(' ');
}

// An empty optional equals neither code, so it gives an empty text just as an unknown code does.
QString simLabel(const std::optional<QString>& code) { return code == u"sim" ? "SIM" : code == u"esim" ? "eSIM" : ""; }

QString describeDeviceCondition(const AppareilModel& device) {
    QStringList known{conditionLabel(device.etat)};
    if (device.batterie) known += QString{"batterie %1 %"}.arg(*device.batterie);
    known += device.defauts;
    return joinKnown(known);
}

// The brand isn't repeated when the model already begins with it: "Oriva" with "Oriva 12" gives
// "Oriva 12", and so does "Oriva" with "12". Without a brand the model stands alone, because every
// name starts with the empty string. Without a model, trimming removes the space left after the
// brand.
QString modelWithBrand(const std::optional<QString>& brand, const std::optional<QString>& model) {
    const QString maker = brand.value_or(QString{}), name = model.value_or(QString{});
    return name.startsWith(maker, Qt::CaseInsensitive) ? name : (maker + ' ' + name).trimmed();
}

// A code without a label is shown as it is, so that an unexpected state stays visible.
QString deviceStateText(const std::optional<QString>& state) {
    const QString code = state.value_or(QString{}), label = conditionLabel(code);
    if (code.isEmpty()) return "Non précisé";
    if (code == u"defectueux") return "Défectueux";
    return label.isEmpty() ? code : label;
}

// The table is built once, on the first call. A code that isn't in it is returned unchanged rather
// than as a blank.
QString deviceStatusLabel(const QString& code) {
    static const std::map<QString, QString> labels{{"en_stock", "En stock"},
                                                   {"reserve", "Réservé"},
                                                   {"vendu", "Vendu"},
                                                   {"transfere", "Cédé à un confrère"},
                                                   {"retourne", "Rendu par un client"},
                                                   {"perdu", "Déclaré perdu"},
                                                   {"sav", "En réparation"}};
    const auto label = labels.find(code);
    return label == labels.end() ? code : label->second;
}
