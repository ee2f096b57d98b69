#include "engine/json.h"

Json parseJson(const QByteArray& text) {
    if (auto value = tryParseJson(text)) return *std::move(value);
    throw JsonFailure{"the text is no JSON"};  // nothing is quoted: it may hold a secret
}

std::optional<Json> tryParseJson(const QByteArray& text) {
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
