/*
 * Reads loosely typed JSON into optional values and into lists of texts or objects, and strips
 * empty entries from JSON. In the number readers a JSON number goes straight to wholeNumber, while
 * other values become text first and are then parsed. A single value that cannot be read gives
 * nullopt, and the list filters skip entries of the wrong kind, so callers have to expect absence
 * as a normal result.
 */
#include "app/records/value.h"

std::optional<qint64> looseWholeNumber(const Json& value) {
    if (value.is_number()) return wholeNumber(value);
    bool isNumber = false;
    const double number = jsonText(value).toDouble(&isNumber);
    return isNumber ? wholeNumber(number) : std::nullopt;
}

// The text "12.7" gives nothing here, because toLongLong rejects it, while looseWholeNumber reads
// it as 12. JSON numbers are treated alike by both.
std::optional<qint64> looseInteger(const Json& value) {
    if (value.is_number()) return looseWholeNumber(value);
    bool isNumber = false;
    const qint64 number = jsonText(value).toLongLong(&isNumber);
    return isNumber ? std::optional{number} : std::nullopt;
}

std::optional<DateTime> looseDate(const Json& value) { return DateTime::parse(jsonText(value)); }

std::optional<DateTime> looseLocalDate(const Json& value) {
    const auto date = looseDate(value);
    return date ? std::optional{date->toLocal()} : std::nullopt;
}

std::optional<QString> looseText(const Json& value) {
    return value.is_string() ? std::optional{value.get<QString>()} : std::nullopt;
}

bool isTrue(const Json& value) { return value == true; }

QStringList textsOf(const Json& list) {
    QStringList texts;
    for (const Json& item : listIn(list)) texts.append(jsonText(item));
    return texts;
}

std::optional<QString> nameIn(const Json& someone) {
    const Json& name = jsonAt(someone, "nom");
    return name.is_null() ? std::nullopt : std::optional{jsonText(name)};
}

QStringList textsIn(const Json& list) {
    QStringList texts;
    if (!list.is_array()) return texts;
    for (const Json& item : list)
        if (item.is_string()) texts.append(item.get<QString>());
    return texts;
}

std::vector<Json> objectsIn(const Json& list) {
    std::vector<Json> objects;
    if (list.is_array())
        std::copy_if(list.begin(), list.end(), std::back_inserter(objects),
                     [](const Json& item) { return item.is_object(); });
    return objects;
}

std::optional<DateTime> dateIn(const std::optional<QString>& text) {
    return text ? DateTime::parse(*text) : std::nullopt;
}

Json withoutNulls(const Json& object) {
    Json told = Json::object();
    for (const auto& [key, value] : object.items())
        if (!value.is_null()) told[key] = value;
    return told;
}

Json withoutEmpty(const Json& value) {
    if (!value.is_structured()) return value;
    Json filled = value.is_object() ? Json::object() : Json::array();
    // Emptiness is tested before the recursion, so {"a": {"b": ""}} becomes {"a": {}}: an object
    // stays even if nothing is left in it. The comparison with "" is needed because empty() is
    // false for a JSON text of any length, though true for null. Array elements are all kept,
    // since dropping one would shift those after it.
    for (const auto& [key, item] : value.items()) {
        if (value.is_array())
            filled.push_back(withoutEmpty(item));
        else if (item != "" && (item.is_object() || !item.empty()))
            filled[key] = withoutEmpty(item);
    }
    return filled;
}
