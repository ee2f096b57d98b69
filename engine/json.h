#pragma once

#include <nlohmann/json.hpp>
#include <optional>
#include <QByteArray>
#include <QString>

// JSON that keeps the order of its keys and the kind of its numbers (7 and 7.0 stay apart).
using Json = nlohmann::ordered_json;

// A text that is no JSON, or a value of another kind than the reader needs.
struct JsonFailure : std::runtime_error {
    using std::runtime_error::runtime_error;
};

Json parseJson(const QByteArray& text);  // fails with JsonFailure
std::optional<Json> tryParseJson(const QByteArray& text);
QByteArray writeJson(const Json& value);  // compact

// The value under `key`, or null when `object` is no object or lacks the key. Never fails.
const Json& jsonAt(const Json& object, const char* key);

// A string without its quotes; any other value as its compact text; null as the empty text.
QString jsonText(const Json& value);

// A number, cut toward zero; nothing for any other value, and for a number beyond 64 bits.
std::optional<qint64> wholeNumber(const Json& value);

template <>
struct nlohmann::adl_serializer<QString> {
    template <class AnyJson>
    static void to_json(AnyJson& json, const QString& text) {
        json = text.toStdString();
    }
    template <class AnyJson>
    static void from_json(const AnyJson& json, QString& text) {
        text = QString::fromStdString(json.template get_ref<const std::string&>());
    }
};

// Null when there is none.
template <class T>
struct nlohmann::adl_serializer<std::optional<T>> {
    template <class AnyJson>
    static void to_json(AnyJson& json, const std::optional<T>& value) {
        if (value)
            json = *value;
        else
            json = nullptr;
    }
};

// Bytes are a binary value: for channels, never for JSON text.
template <>
struct nlohmann::adl_serializer<QByteArray> {
    template <class AnyJson>
    static void to_json(AnyJson& json, const QByteArray& bytes) {
        json = AnyJson::binary({bytes.begin(), bytes.end()});
    }
    template <class AnyJson>
    static void from_json(const AnyJson& json, QByteArray& bytes) {
        const auto& binary = json.get_binary();
        bytes = {reinterpret_cast<const char*>(binary.data()), static_cast<qsizetype>(binary.size())};
    }
};

extern template class nlohmann::basic_json<nlohmann::ordered_map>;  // made once instead of in every file
