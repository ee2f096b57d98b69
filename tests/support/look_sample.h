#pragma once

#include "engine/views/view.h"

// A view to look at by its name, with ./look. A file in tests/samples declares one:
//     const Sample buttons{"buttons", [] { return View{Row{...}}; }};
struct Sample {
    Sample(const char* name, View (*view)());
    static const std::map<QString, View (*)()>& all();
};
