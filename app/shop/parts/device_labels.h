#pragma once

#include "app/kit/device_condition.h"
#include "app/records/stock.h"

// Devices in words.

QString formatImeiGroups(const std::optional<QString>& number);  // 35 693803 564380 9

QString simLabel(const std::optional<QString>& code);
QString describeDeviceCondition(const AppareilModel& device);  // empty when nothing is known
QString modelWithBrand(const std::optional<QString>& brand, const std::optional<QString>& model);  // Oriva 12
QString deviceStateText(const std::optional<QString>& state);  // its state alone; also one that no form offers
QString deviceStatusLabel(const QString& code);                // where it is: "En réparation"
