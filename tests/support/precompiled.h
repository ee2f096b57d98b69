#pragma once

// Headers that nearly every test includes, compiled once for all of them. It also makes all tests print texts as texts.

#include <gmock/gmock.h>
#include <QTest>

#include "engine/precompiled.h"

inline void PrintTo(const QString& text, std::ostream* out) { *out << '"' << text.toStdString() << '"'; }

inline void compareJson() { EXPECT_EQ(Json{}, 0); }
