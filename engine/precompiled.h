#pragma once

// Headers that nearly every file includes, read once for all of them.

#include <algorithm>
#include <chrono>
#include <coroutine>
#include <functional>
#include <map>
#include <memory>
#include <nlohmann/json.hpp>
#include <optional>
#include <QtCore>
#include <QtGui>
#include <QtWidgets>
#include <string>
#include <variant>
#include <vector>

#include "engine/clock.h"
#include "engine/record_fields.h"
#include "engine/views/box.h"
#include "engine/views/close_guard.h"
#include "engine/views/field.h"
#include "engine/views/icon.h"
#include "engine/views/layout.h"
#include "engine/views/motion.h"
#include "engine/views/notice.h"
#include "engine/views/overlay.h"
#include "engine/views/scroll.h"
#include "engine/views/tap.h"
#include "engine/views/text.h"
#include "engine/views/tooltip.h"
#include "engine/views/view.h"

// Templates that a function uses here are made here, too, instead of in every file.
inline void useJson() {
    Json value = Json::object(), copy = value;
    value["key"] = copy;
    value = {{"text", QString{}}, {"number", qint64{}}, {"truth", true}};
}
