#pragma once

#include <functional>
#include <memory>
#include <QStringList>
#include <vector>

#include "engine/date_time.h"

// Records are plain structs read from JSON. Each has one table that says what key fills what member; reader, writer,
// text form, equality and hash all follow it. A key that is absent or null leaves the member's first value.
//
//     struct LigneAchat {
//         qint64 id = 0, quantite = 1;
//         std::optional<ProduitAchat> produit;
//         Fields fields() const;
//     };
//
//     Fields LigneAchat::fields() const { return FIELDS(LigneAchat, required(id), quantite, produit); }
//
// The key of `prixUnitaire` is then "prix_unitaire". A member that has another key, or is read in its own way, says so:
//     return {"LigneAchat", {{"id", id, required}, {"qte", quantite, looseWholeNumber}, {"produit", produit}}};
//
// A member is a qint64, double, bool, QString, DateTime or Json (a raw object), another record, or a std::optional,
// std::vector or QStringList of these. A std::shared_ptr to a record is equal only to itself.

class Fields;

template <class T>
concept Record = requires(const T& record) {
    { record.fields() } -> std::same_as<Fields>;
};

// Fails with JsonFailure, whose text names the record and the key but never the value.
template <Record T>
T readRecord(const Json& object);

// One value of an object, as strictly as a record's member; nothing when it is absent or null.
template <class T>
std::optional<T> readValue(const Json& object, const char* key);

template <Record T>
Json writeRecord(const T& record);  // all keys in the table's order, null for what is absent

template <Record T>
QString textOf(const T& record);  // LigneAchat(id: 1, quantite: 2, produit: null)

template <Record T>
bool operator==(const T& a, const T& b);

template <Record T>
size_t hashOf(const T& record);

// Options of a table's entry, after the member. A function T(const Json&) reads the value in its own way; one that
// gives an empty std::optional leaves the member's first value.
inline constexpr struct Required {
    template <class T>
    struct Member {
        const T& member;
    };
    template <class T>
    constexpr Member<T> operator()(const T& member) const {
        return {member};
    }
} required;  // reading fails without it
inline constexpr struct Secret {
} secret;  // left out of the text form
inline constexpr struct Unwritten {
} unwritten;
struct named {
    const char* name;  // in the text form, instead of the key in camel case
};

// The functions for a member's type.
struct MemberType {
    void (*read)(const Json& json, void* member);
    Json (*write)(const void* member);
    QString (*text)(const void* member);
    bool (*same)(const void* a, const void* b);
};
template <class T>
const MemberType& memberType();

class RecordField {
public:
    // The key may be a path: "soldes.creances" lies in the object "soldes".
    template <class T, class... Options>
    RecordField(const char* key, const T& member, const Options&... options)
        : RecordField{memberType<T>(), key, &member} {
        (set<T>(options), ...);
    }

    // Named by the table.
    template <class T>
    RecordField(const T& member) : RecordField{"", member} {}
    template <class T>
    RecordField(const Required::Member<T>& needed) : RecordField{"", needed.member, required} {}

private:
    friend Fields;
    RecordField(const MemberType& type, const QString& key, const void* member);
    void setKey(const QString& key);

    template <class T>
    void set(Required) {
        isRequired_ = true;
    }
    template <class T>
    void set(Secret) {
        isSecret_ = true;
    }
    template <class T>
    void set(Unwritten) {
        isWritten_ = false;
    }
    template <class T>
    void set(named option) {
        name_ = option.name;
    }
    template <class T, class Value>
    void set(Value (*read)(const Json&)) {
        read_ = [read](const Json& json, void* member) {
            if constexpr (std::is_assignable_v<T&, Value>)
                *static_cast<T*>(member) = read(json);
            else if (const auto value = read(json))
                *static_cast<T*>(member) = *value;
        };
    }

    const Json& findIn(const Json& object) const;
    Json& makeIn(Json& object) const;
    void* memberOf(void* record) const { return static_cast<char*>(record) + offset_; }
    const void* memberOf(const void* record) const { return static_cast<const char*>(record) + offset_; }

    std::vector<std::string> path_;
    QString name_;
    const char* member_;  // in the record that gave the table
    ptrdiff_t offset_ = 0;
    const MemberType& type_;
    std::function<void(const Json&, void*)> read_;
    bool isRequired_ = false, isSecret_ = false, isWritten_ = true;
};

class Fields {
public:
    Fields(QString name, std::vector<RecordField> fields) : name_{std::move(name)}, fields_{std::move(fields)} {}
    Fields(QString name, std::vector<RecordField> fields, const QString& members);  // their names, for FIELDS
    Fields with(const std::vector<RecordField>& more) &&;                           // the same and these

    // The table of a record type, made once.
    template <Record T>
    static const Fields& of();

    const QString& name() const { return name_; }

    void read(const Json& object, void* record) const;
    Json write(const void* record) const;
    QString text(const void* record) const;
    bool same(const void* a, const void* b) const;
    size_t hash(const void* record) const;

private:
    Fields measuredFrom(const void* sample) &&;

    QString name_;
    std::vector<RecordField> fields_;
};

#define FIELDS(record, ...) \
    Fields { #record, {__VA_ARGS__}, #__VA_ARGS__ }

#include "engine/record_fields_impl.h"
