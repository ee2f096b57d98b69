#pragma once

#include <algorithm>
#include <vector>

#include "engine/json.h"

// Two people may edit one record at once, and the service wants it whole. It gets what was typed here; all else goes
// out as it is `now`, not as it was when the form got it. In a list each element counts for itself. The first of the
// versions is the record as the form got it, the last is meant; those between may have been sent, though nobody knows.
Json withOthersChanges(const std::vector<Json>& versions, const Json& now);

Json differences(const Json& facts,
                 const Json& known);  // the entries of the first object that are others in the second

// The record as a newer list has it, or as it was shown when it is no longer there.
template <class T>
const T& newestOf(const T& shown, const std::vector<T>& list) {
    const auto found = std::ranges::find(list, shown.id, &T::id);
    return found == list.end() ? shown : *found;
}
