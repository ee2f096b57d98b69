#pragma once

// What nearly every file includes, read once for all of them.

#include <qcoro/qcorotask.h>
#include <algorithm>
#include <chrono>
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
#include "engine/fields.h"
#include "engine/views/layout.h"
#include "engine/views/text.h"
#include "engine/views/view.h"
