#pragma once

#include <optional>
#include <QStringList>

// The condition of a device, in stock as on offer.

struct ConditionChoice {
    QString code, label;
};
const std::vector<ConditionChoice>& conditionChoices();
QString conditionLabel(const std::optional<QString>& code);  // empty for one that isn't among them
extern const QStringList usualDefects;

// 128 Go, 1 To; empty when it isn't known.
QString storageText(const std::optional<qint64>& storage, const std::optional<QString>& unit = {});
