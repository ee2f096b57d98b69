#include "app/records/edits.h"

namespace {

bool holds(const Json& list, const Json& element) { return std::ranges::find(list, element) != list.end(); }

Json mergedList(const Json& typed, const Json& shown, const Json& now) {
    Json merged = Json::array();
    for (const Json& each : now)
        if (holds(typed, each) || !holds(shown, each)) merged.push_back(each);
    for (const Json& each : typed)
        if (!holds(shown, each) && !holds(now, each)) merged.push_back(each);
    return merged;
}

}  // namespace

Json withOthersChanges(Json typed, const Json& shown, const Json& now) {
    if (typed == shown) return now;
    if (typed.is_array() && shown.is_array() && now.is_array()) return mergedList(typed, shown, now);
    if (typed.is_object())
        for (const auto& [key, value] : typed.items())
            value = withOthersChanges(value, jsonAt(shown, key.c_str()), jsonAt(now, key.c_str()));
    return typed;
}
