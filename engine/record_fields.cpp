#include "engine/record_fields.h"

namespace {

// "prix_unitaire" gives "prixUnitaire".
QString camelCase(const QString& key) {
    QString name;
    for (const QString& word : key.split('_')) name += name.isEmpty() ? word : word.left(1).toUpper() + word.mid(1);
    return name;
}

// "prixUnitaire" gives "prix_unitaire".
QString snakeCase(QString name) {
    static const QRegularExpression beginning{"([A-Z]|[0-9]+)"};
    return name.replace(beginning, "_\\1").toLower();
}

void needObject(const Json& json) {
    if (!json.is_object()) throw JsonFailure{"an object is needed"};
}

void readPlain(const Json& json, qint64& value) {
    const auto number = wholeNumber(json);
    if (!number) throw JsonFailure{"a whole number is needed"};
    value = *number;
}

void readPlain(const Json& json, double& value) {
    if (!json.is_number()) throw JsonFailure{"a number is needed"};
    value = json.get<double>();
}

void readPlain(const Json& json, bool& value) {
    if (!json.is_boolean()) throw JsonFailure{"true or false is needed"};
    value = json.get<bool>();
}

void readPlain(const Json& json, QString& value) {
    if (!json.is_string()) throw JsonFailure{"a text is needed"};
    value = json.get<QString>();
}

void readPlain(const Json& json, DateTime& value) {
    const auto date = json.is_string() ? DateTime::parse(json.get<QString>()) : std::nullopt;
    if (!date) throw JsonFailure{"a date is needed"};
    value = *date;
}

void readPlain(const Json& json, Json& value) {
    needObject(json);
    value = json;
}

template <class T>
Json toJson(const T& value) {
    return value;
}
Json toJson(const DateTime& value) { return value.iso(); }

QString realText(double value) {
    if (std::isnan(value)) return "NaN";
    if (std::isinf(value)) return value < 0 ? "-Infinity" : "Infinity";
    const QString digits = QString::number(value, 'f', QLocale::FloatingPointShortest);
    return digits.contains('.') ? digits : digits + ".0";
}

QString shownText(const Json& json) {
    if (json.is_null()) return "null";
    if (json.is_number_float()) return realText(json.get<double>());
    if (!json.is_structured()) return jsonText(json);
    QStringList entries;
    for (const auto& [key, value] : json.items())
        entries += (json.is_object() ? QString::fromStdString(key) + ": " : "") + shownText(value);
    return (json.is_object() ? QString{"{%1}"} : QString{"[%1]"}).arg(entries.join(", "));
}

QString shownText(const DateTime& value) { return value.text(); }

template <class T>
bool isSame(const T& a, const T& b) {
    return a == b;
}
bool isSame(double a, double b) { return a == b || (std::isnan(a) && std::isnan(b)); }

// Lists in order, objects whatever the order of their keys.
bool isSame(const Json& a, const Json& b) {
    if (!a.is_structured() || a.type() != b.type()) return a == b;
    if (a.size() != b.size()) return false;
    if (a.is_array()) return std::equal(a.begin(), a.end(), b.begin(), [](auto& a, auto& b) { return isSame(a, b); });
    return std::all_of(a.items().begin(), a.items().end(), [&b](const auto& entry) {
        const auto other = b.find(entry.key());
        return other != b.end() && isSame(entry.value(), *other);
    });
}

size_t hashOfJson(const Json& json) {
    if (json.is_number()) return qHash(json.get<double>());  // 7 equals 7.0
    if (!json.is_structured()) return qHash(jsonText(json));
    size_t hash = json.size();
    for (const auto& [key, value] : json.items())
        hash = json.is_object() ? hash + qHashMulti(0, QString::fromStdString(key), hashOfJson(value))
                                : qHashMulti(hash, hashOfJson(value));
    return hash;
}

}  // namespace

const Json& listIn(const Json& json) {
    if (!json.is_array()) throw JsonFailure{"a list is needed"};
    return json;
}

template <class T>
void MemberOf<T>::read(const Json& json, T& value) {
    readPlain(json, value);
}
template <class T>
Json MemberOf<T>::write(const T& value) {
    return toJson(value);
}
template <class T>
QString MemberOf<T>::text(const T& value) {
    return shownText(value);
}
template <class T>
bool MemberOf<T>::same(const T& a, const T& b) {
    return isSame(a, b);
}
template struct MemberOf<qint64>;
template struct MemberOf<double>;
template struct MemberOf<bool>;
template struct MemberOf<QString>;
template struct MemberOf<DateTime>;
template struct MemberOf<Json>;

Fields::Fields(QString name, std::vector<RecordField> fields, const QString& members)
    : Fields{std::move(name), std::move(fields)} {
    static const QRegularExpression memberName{"\\w+(?=\\)?(,|$))"};
    for (auto each = memberName.globalMatch(members); RecordField & field : fields_)
        field.setKey(snakeCase(each.next().captured()));
}

Fields Fields::with(const std::vector<RecordField>& more) && {
    for (const RecordField& field : more) fields_.push_back(field);
    return std::move(*this);
}

void Fields::read(const Json& object, void* record) const {
    needObject(object);
    for (const RecordField& field : fields_) {
        try {
            const Json& value = field.findIn(object);
            if (!value.is_null())
                field.read_(value, field.memberOf(record));
            else if (field.isRequired_)
                throw JsonFailure{"it is missing"};
        } catch (const std::exception& failure) {
            throw JsonFailure{(name_ + "." + field.name_ + ": " + failure.what()).toStdString()};
        }
    }
}

Json Fields::write(const void* record) const {
    Json object = Json::object();
    for (const RecordField& field : fields_)
        if (field.isWritten_) field.makeIn(object) = field.type_.write(field.memberOf(record));
    return object;
}

QString Fields::text(const void* record) const {
    QStringList entries;
    for (const RecordField& field : fields_)
        if (!field.isSecret_) entries += field.name_ + ": " + field.type_.text(field.memberOf(record));
    return name_ + "(" + entries.join(", ") + ")";
}

bool Fields::same(const void* a, const void* b) const {
    return a == b || std::all_of(fields_.begin(), fields_.end(), [a, b](const RecordField& field) {
               return field.type_.same(field.memberOf(a), field.memberOf(b));
           });
}

size_t Fields::hash(const void* record) const { return qHashMulti(0, name_, hashOfJson(write(record))); }

Fields Fields::measuredFrom(const void* sample) && {
    for (RecordField& field : fields_) field.offset_ = field.member_ - static_cast<const char*>(sample);
    return std::move(*this);
}

RecordField::RecordField(const MemberType& type, const QString& key, const void* member)
    : member_{static_cast<const char*>(member)}, type_{type}, read_{type.read} {
    setKey(key);
}

void RecordField::setKey(const QString& key) {
    path_.clear();
    for (const QString& part : key.split('.')) path_.push_back(part.toStdString());
    name_ = camelCase(key.section('.', -1));
}

// The objects on the way may be absent.
const Json& RecordField::findIn(const Json& object) const {
    const Json* value = &object;
    for (const std::string& key : path_) {
        if (!value->is_null()) needObject(*value);
        value = &jsonAt(*value, key.c_str());
    }
    return *value;
}

Json& RecordField::makeIn(Json& object) const {
    Json* value = &object;
    for (const std::string& key : path_) value = &(*value)[key];
    return *value;
}
