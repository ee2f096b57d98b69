#include "engine/json.h"

#include <cmath>

template class nlohmann::basic_json<nlohmann::ordered_map>;

// Values are copied and compared level by level: a text with ever more brackets would use up the stack.
static bool isTooDeep(const QByteArray& text) {
    constexpr int deepest = 512;
    int depth = 0;
    bool isQuoted = false;
    for (auto c = text.begin(); c != text.end(); ++c) {
        if (*c == '"') isQuoted = !isQuoted;
        if (isQuoted && *c == '\\' && ++c == text.end()) break;
        if (isQuoted) continue;
        if ((*c == '[' || *c == '{') && ++depth > deepest) return true;
        if (*c == ']' || *c == '}') --depth;
    }
    return false;
}

Json parseJson(const QByteArray& text) {
    if (auto value = tryParseJson(text)) return *std::move(value);
    throw JsonFailure{"the text is no JSON"};  // nothing is quoted: it may hold a secret
}

std::optional<Json> tryParseJson(const QByteArray& text) {
    if (isTooDeep(text)) return std::nullopt;
    Json value = Json::parse(text.begin(), text.end(), nullptr, /*allow_exceptions=*/false);
    if (value.is_discarded()) return std::nullopt;
    return value;
}

QByteArray writeJson(const Json& value) {
    return QByteArray::fromStdString(value.dump(-1, ' ', false, Json::error_handler_t::replace));
}

const Json& jsonAt(const Json& object, const char* key) {
    static const Json null;
    if (!object.is_object()) return null;
    const auto found = object.find(key);
    return found == object.end() ? null : *found;
}

QString jsonText(const Json& value) {
    if (value.is_null()) return {};
    if (value.is_string()) return value.get<QString>();
    return QString::fromUtf8(writeJson(value));
}

std::optional<qint64> wholeNumber(const Json& value) {
    if (value.is_number_float()) {
        const double number = value.get<double>();
        return std::abs(number) < 0x1p63 ? std::optional{qint64(number)} : std::nullopt;
    }
    const bool fits = value.is_number_integer() && !(value.is_number_unsigned() && value.get<quint64>() > INT64_MAX);
    return fits ? std::optional{value.get<qint64>()} : std::nullopt;
}
