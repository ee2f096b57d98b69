/*
 * Samples put themselves into one map, made on first use so that static objects can register
 * during start-up.
 */
#include "tests/support/look_sample.h"

namespace {

std::map<QString, View (*)()>& samples() {
    static std::map<QString, View (*)()> all;
    return all;
}

}  // namespace

Sample::Sample(const char* name, View (*view)()) { samples().emplace(name, view); }

const std::map<QString, View (*)()>& Sample::all() { return samples(); }
