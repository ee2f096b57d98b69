/*
 * Gives the French wording for a device's condition code and storage size, and the list of usual
 * defects.
 */
#include "app/kit/device_condition.h"

// Constants of other files are made of these, and may come first.
const std::vector<ConditionChoice>& conditionChoices() {
    static const std::vector<ConditionChoice> choices{
        {"neuf", "Neuf"}, {"comme_neuf", "Comme neuf"}, {"occasion", "Occasion"}, {"reconditionne", "Reconditionné"}};
    return choices;
}

QString conditionLabel(const std::optional<QString>& code) {
    // An absent code equals none of the choices, so it ends like an unknown one, with an empty
    // label.
    const auto choice = std::ranges::find(conditionChoices(), code, &ConditionChoice::code);
    return choice == conditionChoices().end() ? QString{} : choice->label;
}

const QStringList usualDefects{"Écran rayé",          "Écran fissuré",        "Taches écran",      "Écran changé",
                               "Batterie changée",    "Batterie réparée",     "Dos rayé",          "Dos fissuré",
                               "Batterie faible",     "Face ID hors service", "Bouton défectueux", "Châssis cabossé",
                               "Appareil photo rayé", "Haut-parleur faible",  "Déjà réparé"};

// From 1024 up the size is written in whole terabytes whatever `unit` says, so 2048 gives 2 To;
// below it the unit stands, or Go without one. Missing, zero and negative sizes give an empty
// text.
QString storageText(const std::optional<qint64>& storage, const std::optional<QString>& unit) {
    constexpr qint64 terabyte = 1024;
    if (storage.value_or(0) < 1) return {};
    if (*storage >= terabyte) return QString::number(*storage / terabyte) + " To";
    return QString::number(*storage) + ' ' + unit.value_or("Go");
}
