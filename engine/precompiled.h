#pragma once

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
