#pragma once

// The template bodies of fields.h.

const Json& listIn(const Json& json);  // fails when it is no list

// A whole number, real number, truth value, text, date or raw object.
template <class T>
struct MemberOf {
    static void read(const Json& json, T& value);
    static Json write(const T& value);
    static QString text(const T& value);
    static bool same(const T& a, const T& b);
};

template <Record T>
struct MemberOf<T> {
    static void read(const Json& json, T& record) { Fields::of<T>().read(json, &record); }
    static Json write(const T& record) { return writeRecord(record); }
    static QString text(const T& record) { return textOf(record); }
    static bool same(const T& a, const T& b) { return a == b; }
};

template <class T>
struct MemberOf<std::optional<T>> {
    static void read(const Json& json, std::optional<T>& value) { memberType<T>().read(json, &value.emplace()); }
    static Json write(const std::optional<T>& value) { return value ? memberType<T>().write(&*value) : Json{}; }
    static QString text(const std::optional<T>& value) { return value ? memberType<T>().text(&*value) : "null"; }
    static bool same(const std::optional<T>& a, const std::optional<T>& b) {
        return a && b ? memberType<T>().same(&*a, &*b) : !a && !b;
    }
};

template <class T>
struct MemberOf<std::shared_ptr<const T>> {
    static void read(const Json& json, std::shared_ptr<const T>& value) {
        value = std::make_shared<const T>(readRecord<T>(json));
    }
    static Json write(const std::shared_ptr<const T>& value) { return value ? writeRecord(*value) : Json{}; }
    static QString text(const std::shared_ptr<const T>& value) { return value ? textOf(*value) : "null"; }
    static bool same(const std::shared_ptr<const T>& a, const std::shared_ptr<const T>& b) { return a == b; }
};

template <class List>
    requires std::same_as<List, std::vector<typename List::value_type>> || std::same_as<List, QStringList>
struct MemberOf<List> {
    using Item = typename List::value_type;

    static void read(const Json& json, List& list) {
        list.clear();
        for (const Json& item : listIn(json)) memberType<Item>().read(item, &list.emplace_back());
    }
    static Json write(const List& list) {
        Json items = Json::array();
        for (const Item& item : list) items.push_back(memberType<Item>().write(&item));
        return items;
    }
    static QString text(const List& list) {
        QStringList texts;
        for (const Item& item : list) texts.append(memberType<Item>().text(&item));
        return "[" + texts.join(", ") + "]";
    }
    static bool same(const List& a, const List& b) {
        return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                          [](const Item& a, const Item& b) { return memberType<Item>().same(&a, &b); });
    }
};

template <class T>
const MemberType& memberType() {
    static constexpr MemberType type{
        [](const Json& json, void* member) { MemberOf<T>::read(json, *static_cast<T*>(member)); },
        [](const void* member) { return MemberOf<T>::write(*static_cast<const T*>(member)); },
        [](const void* member) { return MemberOf<T>::text(*static_cast<const T*>(member)); },
        [](const void* a, const void* b) {
            return MemberOf<T>::same(*static_cast<const T*>(a), *static_cast<const T*>(b));
        }};
    return type;
}

template <Record T>
const Fields& Fields::of() {
    static const T sample{};
    static const Fields fields = sample.fields().measuredFrom(&sample);
    return fields;
}

template <Record T>
T readRecord(const Json& object) {
    T record{};
    Fields::of<T>().read(object, &record);
    return record;
}

template <class T>
std::optional<T> readValue(const Json& object, const char* key) {
    const Json& json = jsonAt(object, key);
    std::optional<T> value;
    if (!json.is_null()) memberType<T>().read(json, &value.emplace());
    return value;
}

template <Record T>
Json writeRecord(const T& record) {
    return Fields::of<T>().write(&record);
}

template <Record T>
QString textOf(const T& record) {
    return Fields::of<T>().text(&record);
}

template <Record T>
bool operator==(const T& a, const T& b) {
    return Fields::of<T>().same(&a, &b);
}

template <Record T>
size_t hashOf(const T& record) {
    return Fields::of<T>().hash(&record);
}
