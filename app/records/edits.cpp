/*
 * Merges the versions of a record known here with its newest state, and tells which entries of two
 * objects differ. withOthersChanges goes down through objects key by key by calling itself; lists
 * end in mergedList, and other values come whole from the newest state or the last version.
 */
#include "app/records/edits.h"

namespace {

bool holds(const Json& list, const Json& element) { return std::ranges::find(list, element) != list.end(); }

Json mergedList(const std::vector<Json>& versions, const Json& now) {
    const Json& wanted = versions.back();
    // An element is the user's own if some version differs from the first in having it, whether it
    // was added or removed.
    const auto isOwn = [&](const Json& element) {
        return std::ranges::any_of(
            versions, [&](const Json& each) { return holds(each, element) != holds(versions.front(), element); });
    };
    // Versions [a, b] and [a, c] with [a, b, d] now give [a, d, c]: b was removed here, d was
    // added elsewhere, and c goes to the end.
    Json merged = Json::array();
    for (const Json& each : now)
        if (!isOwn(each) || holds(wanted, each)) merged.push_back(each);
    for (const Json& each : wanted)
        if (isOwn(each) && !holds(now, each)) merged.push_back(each);
    return merged;
}

std::vector<Json> entriesOf(const std::vector<Json>& objects, const std::string& key) {
    std::vector<Json> entries;
    for (const Json& object : objects) entries.push_back(jsonAt(object, key.c_str()));
    return entries;
}

}  // namespace

Json withOthersChanges(const std::vector<Json>& versions, const Json& now) {
    // There must be at least one version, since the first and the last are taken unasked.
    const Json& shown = versions.front();
    // All versions are compared, not just the last: a value changed and then put back may have
    // been sent in between, so it still counts as the user's choice.
    if (std::ranges::all_of(versions, [&shown](const Json& each) { return each == shown; })) return now;
    Json wanted = versions.back();
    if (wanted.is_array() && shown.is_array() && now.is_array()) return mergedList(versions, now);
    if (wanted.is_object())
        for (const auto& [key, entry] : wanted.items())
            entry = withOthersChanges(entriesOf(versions, key), jsonAt(now, key.c_str()));
    return wanted;
}

Json differences(const Json& facts, const Json& known) {
    Json others = Json::object();
    // Keys that only the second object has are not reported.
    for (const auto& [key, fact] : facts.items())
        if (fact != jsonAt(known, key.c_str())) others[key] = fact;
    return others;
}
