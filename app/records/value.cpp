#include "app/records/value.h"

#include <cmath>

std::optional<qint64> looseWholeNumber(const Json& value) {
    if (value.is_number_integer()) return value.get<qint64>();
    bool isNumber = true;
    const double number = value.is_number() ? value.get<double>() : jsonText(value).toDouble(&isNumber);
    if (!isNumber || !(std::abs(number) < 0x1p63)) return std::nullopt;
    return qint64(number);
}

std::optional<DateTime> looseDate(const Json& value) { return DateTime::parse(jsonText(value)); }

std::optional<DateTime> looseLocalDate(const Json& value) {
    const auto date = looseDate(value);
    return date ? std::optional{date->toLocal()} : std::nullopt;
}

bool isTrue(const Json& value) { return value == true; }

std::optional<DateTime> dateIn(const std::optional<QString>& text) {
    return text ? DateTime::parse(*text) : std::nullopt;
}

Json withoutEmpty(Json object) {
    Json filled = Json::object();
    for (auto& [key, value] : object.items()) {
        const bool isEmpty = value == "" || (value.empty() && !value.is_object());
        if (!isEmpty) filled[key] = std::move(value);
    }
    return filled;
}
