#pragma once

#include "app/records/value.h"

// One page of a list that the service gives page by page.
template <Record T>
struct PageModel {
    std::vector<T> elements;
    qint64 pageCourante = 1, dernierePage = 1, total = 0;

    bool isEmpty() const { return elements.empty(); }  // whatever the total says

    // Other elements under the same numbers, after filtering or converting.
    template <Record Other>
    PageModel<Other> with(std::vector<Other> others) const {
        return {std::move(others), pageCourante, dernierePage, total};
    }

    Fields fields() const;
};

// Reads {"data": […], "meta": {"current_page": 1, "last_page": 4, "total": 57}}; fails with JsonFailure when the
// answer has another shape.
template <Record T>
PageModel<T> parsePaginatedPage(const Json& answer, T (*readElement)(const Json&) = readRecord<T>);

// Some lists come one level down under "data", alone or beside sums, or with the page numbers beside the elements. This
// gives each of them the shape above.
Json pageEnvelope(Json answer);

// Lists that come all at once: whatever isn't an object is left out.
template <Record T>
std::vector<T> recordsIn(const Json& list) {
    std::vector<T> records;
    for (const Json& each : objectsIn(list)) records.push_back(readRecord<T>(each));
    return records;
}

// The content of an answer, which stands under "data": a record, a vector, or one page of a list. Where it holds
// nothing, there are none, and a record has its first values.
template <class T>
T dataIn(const Json& answer);

// ---

struct PageShape {
    const Json& elements;
    qint64 current, last, total;
};
PageShape pageShape(const Json& answer);

template <Record T>
PageModel<T> parsePaginatedPage(const Json& answer, T (*readElement)(const Json&)) {
    const PageShape shape = pageShape(answer);
    PageModel<T> page{{}, shape.current, shape.last, shape.total};
    for (const Json& element : shape.elements) page.elements.push_back(readElement(element));
    return page;
}

template <Record T>
Fields PageModel<T>::fields() const {
    return {"PageModel<" + Fields::of<T>().name() + ">",
            {{"elements", elements}, {"pageCourante", pageCourante}, {"dernierePage", dernierePage}, {"total", total}}};
}

template <class T>
struct DataIn {
    static T read(const Json& answer) { return readValue<T>(answer, "data").value_or(T{}); }
};
template <Record T>
struct DataIn<T> {
    static T read(const Json& answer) {
        const Json& data = jsonAt(answer, "data");
        return readRecord<T>(data.is_null() ? Json::object() : data);
    }
};
template <Record T>
struct DataIn<std::vector<T>> {
    static std::vector<T> read(const Json& answer) {
        const Json& data = jsonAt(answer, "data");
        return data.is_null() ? std::vector<T>{} : recordsIn<T>(listIn(data));
    }
};
template <Record T>
struct DataIn<PageModel<T>> {
    static PageModel<T> read(const Json& answer) { return parsePaginatedPage<T>(pageEnvelope(answer)); }
};

template <class T>
T dataIn(const Json& answer) {
    return DataIn<T>::read(answer);
}
