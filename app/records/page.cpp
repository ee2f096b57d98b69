/*
 * Brings lists to one shape, then checks it. pageEnvelope goes first, lifting a nested list and
 * gathering the page numbers under "meta"; pageShape then gives parsePaginatedPage the elements
 * and numbers.
 */
#include "app/records/page.h"

constexpr auto numberKeys = {"current_page", "last_page", "total"};

// Null takes the fallback, but 2.5 or the text "3" fails.
static qint64 pageNumber(const Json& meta, const char* key, qint64 whenAbsent) {
    const Json& number = jsonAt(meta, key);
    if (number.is_null()) return whenAbsent;
    const auto whole = number.is_number_integer() ? wholeNumber(number) : std::nullopt;
    if (!whole) throw JsonFailure{std::string{"page."} + key + ": a whole number is needed"};
    return *whole;
}

PageShape pageShape(const Json& answer) {
    // Static because PageShape keeps a reference to its elements, which must outlive this call;
    // for the same reason the answer must outlive the shape.
    static const Json none = Json::array();
    const Json& data = jsonAt(answer, "data");
    const Json& meta = jsonAt(answer, "meta");
    if (!answer.is_object() || !(data.is_null() || data.is_array()) || !(meta.is_null() || meta.is_object()))
        throw JsonFailure{"page: a list under \"data\" is needed"};
    return {data.is_null() ? none : data, pageNumber(meta, "current_page", 1), pageNumber(meta, "last_page", 1),
            pageNumber(meta, "total", qint64(data.size()))};
}

Json pageEnvelope(Json answer) {
    if (jsonAt(answer, "data").is_object()) answer = Json(std::move(answer["data"]));
    // {"sums": 5, "sales": {"data": []}} goes on with what "sales" holds.
    if (answer.is_object() && !answer.contains("data"))
        for (auto& [key, beside] : answer.items())
            if (jsonAt(beside, "data").is_array()) return pageEnvelope(Json(std::move(beside)));
    if (!answer.is_object() || jsonAt(answer, "meta").is_object()) return answer;
    Json meta = Json::object();
    for (const char* key : numberKeys) {
        const Json& number = jsonAt(answer, key);
        const auto whole = wholeNumber(number);
        // What can't be read as a whole number is copied as it stands, so that pageShape decides
        // on it.
        meta[key] = whole ? Json(*whole) : number;
    }
    answer["meta"] = std::move(meta);
    return answer;
}
